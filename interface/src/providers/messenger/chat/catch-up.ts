/*
 * Fills the gaps in an open chat by asking the server again from a little before the moment up to
 * which the list is complete. One run asks for new messages page by page and, at the same time,
 * for edits and deletions, which it hands to the given listener. The room keeps both starting
 * points, complete and changedUpTo, so a later run goes on from there. When a forced run fails, a
 * timer repeats it until one succeeds or the retries are stopped.
 */
import { appActive } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import { chatDiag, diagIds } from '@/lib/messenger/chat-diag'
import { addMessages, isUnsent } from '@/lib/messenger/chat-merge'
import { earlierOf, laterOf, microsOf } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { takeDraft } from '@/lib/messenger/send-queue'
import { momentNow } from '@/lib/server-time'
import { later, passedSince } from '@/lib/timers'
import { noteArrival } from './arrival'
import type { HearChanges } from './changes'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'
import { cover } from './stretch'

const FULL_PAGE = 100
/** Messages of the same moment may reach the server's list one after another. */
const OVERLAP_MS = 10_000
/**
 * Changes are asked for from two minutes before changedUpTo, so the same one may be heard twice.
 */
const EDITS_MS = 120_000
const PATIENCE_MS = 30_000
const RETRY_MS = 2000
const LATE_RETRY_MS = 4000
const SOON_RETRIES = 15

const before = (ms: number, back: number) => new Date(ms - back).toISOString()
/**
 * With complete at 12:00:30 this gives 12:00:20. The division turns microseconds into
 * milliseconds.
 */
const startOf = ({ complete }: Room) => before((microsOf(complete ?? '') ?? 0) / 1000, OVERLAP_MS)

type Messages = readonly MessageView[]

export type CatchUp = ReturnType<typeof createCatchUp>

/** Asks for what the live channel may have dropped unnoticed: new messages, edits and deletions. */
export function createCatchUp(room: Room, reads: ReadMarks, hear: HearChanges) {
  const { chatId, topic } = room
  let running = false
  let began = 0
  let retrying = false
  let failures = 0
  let stopRetry = () => {}

  function retry(force: boolean) {
    began = 0
    chatDiag('catchup:retry', chatId, { fails: failures, force })
    // A failed run that wasn't forced isn't repeated, unless retries are going on already. The
    // timer's own runs are forced, so they keep the chain alive.
    if (!force && !retrying) return
    retrying = true
    stopRetry()
    // The first 15 retries wait 2 seconds each, later ones 4. If the app isn't active when the
    // timer fires, the chain rests, but retrying stays set, so the next failed run takes it up
    // again.
    stopRetry = later(failures < SOON_RETRIES ? RETRY_MS : LATE_RETRY_MS, () => {
      if (appActive.get()) void run(true)
    })
    failures += 1
  }

  async function run(force = false): Promise<void> {
    const { api } = room.around
    const start = Date.now()
    const askedAt = momentNow()
    if (api.placeholder || !room.isOpen()) return
    // An unforced run gives way to one that began less than 30 seconds ago; after that the earlier
    // one no longer holds it back.
    if (!force && running && start - began < PATIENCE_MS) return
    const asked = room.now().messages
    const oldest = asked.find(message => !isUnsent(message))?.createdAt
    room.complete ??= oldest ?? null
    if (!room.complete) return

    const stillMine = accountScope(api)
    running = true
    began = start
    const from = oldest && earlierOf(oldest, room.quotedFrom)
    // A failure here becomes null and doesn't spoil the new messages. changedUpTo then stays where
    // it was, and the next run covers the same time again.
    const changes = from
      ? api.listChanges(chatId, before(room.changedUpTo ?? askedAt(), EDITS_MS), from).catch(() => null)
      : null
    const answer = await Promise.all([takeNews(stillMine), changes]).catch(() => null)
    running = false
    if (!stillMine() || !room.isOpen()) return
    if (!answer) return retry(force)

    const [, changed] = answer
    stop()
    if (!changed) return
    room.changedUpTo = askedAt()
    hear(changed, asked)
  }

  /** Asks for all that is newer than what is complete, page by page. */
  async function takeNews(stillMine: () => boolean) {
    for (let since: string | null = startOf(room); since !== null && !room.now().hasNewer; ) {
      const { stretch } = room
      const { messages: asked } = room.now()
      const page: Messages = await room.around.api.listMessages(chatId, { after: since, topic })
      if (!stillMine() || !room.isOpen()) return
      chatDiag('catchup', chatId, { since, n: page.length, last: diagIds(page) })
      // The list was replaced while this page was on its way, so the page isn't merged into the
      // new one.
      if (room.stretch !== stretch) return
      cover(room, since, page)
      take(page, asked)
      // The list may have been begun anew, further on.
      since = page.length < FULL_PAGE ? null : laterOf(page.at(-1)!.createdAt, startOf(room))
    }
  }

  function take(messages: Messages, asked: Messages) {
    // Taken before the merge, or every message would look known. However many are new, one page is
    // noted once.
    const known = new Set(room.now().messages.map(({ id }) => id))
    room.change((shown, hasOlder) => addMessages(shown, messages, { asked, hasOlder, findDraft: takeDraft }))
    const isNews = ({ id, mine, imported }: MessageView) => !mine && !imported && !known.has(id)
    if (room.now().messages.some(isNews)) noteArrival(room, reads)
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
    age: () => passedSince(began),
  }
}
