import { appActive } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import { chatDiag, diagIds } from '@/lib/messenger/chat-diag'
import { addMessages, applyChanges, isUnsent } from '@/lib/messenger/chat-merge'
import { microsOf } from '@/lib/messenger/order'
import type { MessageView } from '@/lib/messenger/records/message'
import { takeDraft } from '@/lib/messenger/send-queue'
import { later } from '@/lib/timers'
import { noteArrival } from './arrival'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'

const OVERLAP_MS = 10_000
const EDITS_MS = 120_000
const PATIENCE_MS = 30_000
const RETRY_MS = 2000
const LATE_RETRY_MS = 4000
const SOON_RETRIES = 15
const BEGINNING = '1970-01-01T00:00:00Z'

const msOf = (time: string) => (microsOf(time) ?? 0) / 1000
const before = (ms: number, back: number) => new Date(ms - back).toISOString()
const isLater = (time: string, other: string | null) => other === null || msOf(time) > msOf(other)

type Messages = readonly MessageView[]

export type CatchUp = ReturnType<typeof createCatchUp>

/** Asks for what the live channel may have dropped unnoticed: new messages, edits and deletions. */
export function createCatchUp(room: Room, reads: ReadMarks) {
  const { chatId, topic } = room
  /** Up to then nothing is missing. Messages that come by themselves don't move it: others before them may be lost. */
  let complete: string | null = null
  let running = false
  let began = 0
  let changesSince: number | null = null
  let retrying = false
  let failures = 0
  let stopRetry = () => {}

  function see(messages: Messages) {
    const newest = messages.findLast(message => !isUnsent(message))?.createdAt
    if (newest && isLater(newest, complete)) complete = newest
  }

  function retry(force: boolean) {
    began = 0
    chatDiag('catchup:retry', chatId, { fails: failures, force })
    if (!force && !retrying) return
    retrying = true
    stopRetry()
    stopRetry = later(failures < SOON_RETRIES ? RETRY_MS : LATE_RETRY_MS, () => {
      if (appActive.get()) void run(true)
    })
    failures += 1
  }

  async function run(force = false): Promise<void> {
    const { api, focusId } = room.around
    const start = Date.now()
    if (api.placeholder || focusId || room.focused || !room.isOpen()) return
    if (!force && running && start - began < PATIENCE_MS) return
    const asked = room.now().messages
    const sent = asked.filter(message => !isUnsent(message))
    const from = complete ?? sent.at(-1)?.createdAt
    if (!from) return

    const stillMine = accountScope(api)
    running = true
    began = start
    const since = before(msOf(from), OVERLAP_MS)
    const news = api.listMessages(chatId, { after: since, topic })
    const changes = sent[0]
      ? api.listChanges(chatId, before(changesSince ?? start, EDITS_MS), sent[0].createdAt).catch(() => null)
      : null
    const answer = await Promise.all([news, changes]).catch(() => null)
    running = false
    if (!stillMine() || !room.isOpen()) return
    if (!answer) return retry(force)

    const [messages, changed] = answer
    if (changed) changesSince = start
    stop()
    room.change(shown => applyChanges(shown, changed ?? [], asked))
    chatDiag('catchup', chatId, { since, n: messages.length, last: diagIds(messages) })
    if (!room.focused) take(messages, asked)
  }

  function take(messages: Messages, asked: Messages) {
    see(messages)
    const known = new Set(room.now().messages.map(({ id }) => id))
    room.change((shown, hasOlder) => addMessages(shown, messages, { asked, hasOlder, findDraft: takeDraft }))
    if (room.now().messages.some(({ id, mine }) => !mine && !known.has(id))) noteArrival(room, reads)
  }

  /** Ends the retries. */
  function stop() {
    stopRetry()
    retrying = false
    failures = 0
  }

  return {
    run,
    stop,
    /** Milliseconds since the last one began. */
    age: () => Date.now() - began,
    /** A page of the newest messages. `anew`: nothing older stands before it, so there can be no gap. */
    seePage(page: Messages, anew: boolean, askedAt: number) {
      const first = page[0]?.createdAt
      changesSince ??= askedAt
      if (anew && !first) complete = BEGINNING
      else if (anew || complete === null || !isLater(first!, complete)) see(page)
    },
  }
}
