import { refuseAnswers } from '@/lib/messenger/account-scope'
import { passTime } from '@/lib/messenger/clock'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import type { DemoState } from './records'
import { seed } from './seed'

const KEY = 'kiv.demo.state.v2'

const LISTS = ['people', 'blocked', 'conversations', 'messages', 'calls'] as const

/** The one state that may be stored; an older one would bring back what was changed or wiped since. */
let current: DemoState | null = null

const isState = (value: unknown): value is DemoState =>
  isPlain(value) &&
  LISTS.every(name => {
    const list = value[name]
    return Array.isArray(list) && (name === 'blocked' || list.every(isPlain))
  })

/** Ids made from now on must not repeat one of these, also when the system's clock was set back. */
function passIdsOf({ conversations, messages, calls }: DemoState) {
  for (const { id } of [...conversations, ...messages, ...calls]) {
    const time = /-(\d{13})(?:-|$)/.exec(id)?.[1]
    if (time) passTime(Number(time))
  }
}

export function openDemo(): DemoState {
  const stored = storage.getJson<unknown>(KEY, null)
  current = isState(stored) ? stored : seed()
  passIdsOf(current)
  return current
}

/** For while nobody is signed in: it begins empty, and nothing of it or of a demo before it is kept. */
export function openEmpty(): DemoState {
  storage.remove(KEY)
  current = null
  return { people: [], blocked: [], conversations: [], messages: [], calls: [] }
}

/** A full storage stops nobody: the state lives on in memory. */
export function saveState(state: DemoState) {
  if (state === current) storage.setJson(KEY, state)
}

/** The next demo account starts afresh. */
export function resetLocalState() {
  storage.remove(KEY)
  current = null
  refuseAnswers()
}
