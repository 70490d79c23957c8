import { refuseAnswers } from '@/lib/messenger/account-scope'
import { passTime } from '@/lib/messenger/clock'
import { newUuid } from '@/lib/messenger/ids'
import { isPlain } from '@/lib/messenger/untrusted'
import { hasRoom, onStoredElsewhere, storage } from '@/lib/storage/storage'
import { sweepMedia } from './kept-media'
import type { DemoState } from './records'
import { seed } from './seed'

const KEY = 'kiv.demo.state.v2'
/** Another value with each write. */
const STAMP_KEY = 'kiv.demo.stamp'
/** Left free for what the person writes later, in characters. */
const SPARE = 400_000

const LISTS = ['people', 'blocked', 'conversations', 'messages', 'calls'] as const

/** The one state that may be stored; an older one would bring back what was changed or wiped since. */
let current: DemoState | null = null
/** Of the last write that it holds. */
let stamp: string | null = null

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
  stamp = storage.get(STAMP_KEY)
  const stored = storage.getJson<unknown>(KEY, null)
  current = isState(stored) ? stored : seed()
  passIdsOf(current)
  return current
}

/** Deletes the media of messages that are gone. It asks the stored state: other tabs may have sent something since. */
export function sweepUnsaved() {
  const stored = storage.get(KEY) ?? ''
  void sweepMedia(address => stored.includes(address))
}

export const onOthers = (tell: () => void) => onStoredElsewhere(STAMP_KEY, tell)

/** What another tab has made of the state since; null when it hasn't touched it. */
export function readOthers(state: DemoState): DemoState | null {
  const latest = storage.get(STAMP_KEY)
  if (state !== current || latest === stamp) return null
  stamp = latest
  const stored = storage.getJson<unknown>(KEY, null)
  if (!isState(stored)) {
    // It was wiped there.
    current = null
    return null
  }
  passIdsOf(stored)
  return stored
}

function wipe() {
  if (storage.get(KEY) !== null) void sweepMedia(() => false)
  storage.remove(KEY)
  storage.remove(STAMP_KEY)
  current = null
}

/** Whether the page's storage would take so many characters more. */
export const hasRoomFor = (size: number) => hasRoom(size + SPARE)

/** A full storage stops nobody: the state lives on in memory. */
export function saveState(state: DemoState) {
  if (state !== current || !storage.setJson(KEY, state)) return
  storage.set(STAMP_KEY, newUuid())
  stamp = storage.get(STAMP_KEY)
}

/** The next demo account starts afresh. */
export function resetLocalState() {
  wipe()
  refuseAnswers()
}
