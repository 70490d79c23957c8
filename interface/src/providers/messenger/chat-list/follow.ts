/*
 * Keeps a shown chat list in step with one messenger object. Answers of the refresh run reach
 * onAnswer, which corrects, shows and stores them; failures go to the link watch, which decides
 * what a person sees and when to retry. A change heard from the messenger either moves a chat at
 * once, to be confirmed later, or leads to a refresh if it matters. Timers, the return to the app
 * and the network coming back ask through the same run, which spaces the requests. close ends it
 * all and hands back whoever still waits, for the next follower to take over.
 */
import { appActive, inForeground } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChangeCheck, QuickPreview } from '@/lib/messenger/areas/conversations'
import { withNewMessage } from '@/lib/messenger/local-move'
import { settleMutes } from '@/lib/messenger/mutes'
import { nameNews } from '@/lib/messenger/news'
import { OPEN } from '@/lib/messenger/open-chats'
import { keepReadZero, readHeld } from '@/lib/messenger/read-holds'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { keepSame } from '@/lib/messenger/same-fields'
import { onNetworkBack } from '@/lib/net-wake'
import { type Clock, createAlarms, every, pageClock, passedSince } from '@/lib/timers'
import { watchContactNames } from '@/providers/messenger/contact-names'
import { listsAnswered } from './answered'
import { createLinkWatch } from './link-watch'
import { keepPresence } from './presence'
import { createRefreshRun } from './refresh-run'
import type { ShownList } from './shown-list'

/** The list is painted by then. */
const WARM_AFTER_MS = 200
const WARM_EVERY_MS = 30_000
const MASKED_AGAIN_MS = 1500
const NETWORK_BACK_EVERY_MS = 10_000
const POLL_MS = 60_000
const SWEEP_AFTER_MS = 5000
const SWEEP_EVERY_MS = 60_000
/**
 * A little less than POLL_MS, so a refresh that began just after the last poll doesn't make the
 * next one skip. Begun 3 seconds after it, it is 57 seconds old and the poll asks; begun 10
 * seconds after, it is 50 and the poll waits another minute.
 */
const POLL_AGE_MS = 55_000
const SETTLE_MS = 4000
const SHORT_ABSENCE_MS = 20_000
const UPDATING_AFTER_MS = 2500
const UPDATING_AT_MOST_MS = 15_000

export type Words = {
  loadFailed: string
  /** What the server's content comes in. */
  language: string
}

/** Keeps the list as this messenger has it, until `close`. */
export function followMessenger(
  list: ShownList,
  api: MessengerApi,
  words: () => Words,
  waiting: (() => void)[] = [],
  clock: Clock = pageClock,
) {
  const { now, later, random } = clock
  const alarms = createAlarms(later)
  // Also true after failures that the link watch doesn't count, such as those in the background,
  // so that a return or the network coming back still leads to a refresh.
  let lastFailed = false
  let warmedAt = Number.NEGATIVE_INFINITY
  let networkBackAt = Number.NEGATIVE_INFINITY
  let leftAt: number | null = null
  let returnedAt = Number.NEGATIVE_INFINITY
  let masked: string[] = []

  // The callbacks use link, which is made only after this, so no refresh may start before the end
  // of the setup.
  const run = createRefreshRun(api, { rowOf: list.rowOf, onAnswer, onFailure }, clock, waiting)
  const link = createLinkWatch(
    {
      isActive: appActive.get,
      hasRows: () => list.rows().length > 0,
      fallback: () => words().loadFailed,
      // An error ends the loading state, since there is now something to say in its place.
      // Connecting alone leaves it as it is.
      show: (connecting, error) =>
        list.tell({ connecting, error, ...(error !== null && { loading: false }) }),
      retry: run.request,
    },
    clock,
  )

  function onAnswer(answer: ConversationRow[], askedAt: number) {
    lastFailed = false
    hideUpdating()
    const unmasked = keepReadZero(answer, askedAt)
    masked = unmasked.masked
    if (masked.length) alarms.set('masked', MASKED_AGAIN_MS, readMasked)

    const fresh = keepSame(list.rows(), unmasked.list)
    // keepSame gives back the very same array when no row differs, so comparing the references is
    // enough.
    const changed = fresh !== list.rows()
    if (changed) list.show(fresh)
    settleMutes(askedAt)
    list.tell({ loading: false })
    link.ok()
    if (api.mode === 'online') list.keep()
    listsAnswered.set(listsAnswered.get() + 1)
    // An answer that changed nothing warms the chats again only when the last time was at least 30
    // seconds ago.
    if (!changed && passedSince(warmedAt, now()) < WARM_EVERY_MS) return
    warmedAt = now()
    if (api.mode === 'online') alarms.set('warm', WARM_AFTER_MS, warm)
  }

  const prefetch = () => import('@/providers/messenger/prefetch').catch(() => null)

  async function warm() {
    // Taken before the import is awaited: if the account changes meanwhile, nothing is loaded for
    // the one that was left.
    const stillMine = accountScope(api)
    const { language } = words()
    const loaded = await prefetch()
    if (stillMine()) loaded?.warmChats(api, list.rows(), language)
  }

  /** Also without a line, where no list comes. */
  async function sweep() {
    if (api.mode === 'online') (await prefetch())?.sweepKept()
  }

  function onFailure(error: unknown, askedAt: number) {
    lastFailed = true
    // A request sent before the return to the app ran partly in the background. Asked at 5000 with
    // a return at 8000, its failure doesn't count.
    if (link.failed(error, askedAt, returnedAt <= askedAt)) hideUpdating()
  }

  /** The answer still had the old counts of chats that were being read: once they are read, count anew. */
  function readMasked() {
    if (!masked.length) return
    const held = masked.some(id => readHeld(id, now() - MASKED_AGAIN_MS))
    if (held || run.running()) alarms.set('masked', MASKED_AGAIN_MS, readMasked)
    else run.request()
  }

  /** Shows a new message before any request; a later refresh confirms it. */
  function move(preview: QuickPreview): boolean {
    // Rows that are in doubt, during a refresh or after a failed one, are no base for adding a
    // message. The change then goes on to the run as a check.
    const moved = run.settled() && withNewMessage(list.rows(), preview, OPEN.has(preview.conversationId))
    if (!moved) return false
    list.show(moved)
    alarms.set('settle', SETTLE_MS * (1 + random()), run.request)
    return true
  }

  function onChange(matters?: ChangeCheck, preview?: QuickPreview) {
    if (preview && move(preview)) return
    if (matters) run.hear(matters)
    else run.request()
  }

  function hideUpdating() {
    alarms.stop('updating')
    list.tell({ updating: false })
  }

  function onActive() {
    if (!appActive.get()) {
      leftAt = now()
      return
    }
    returnedAt = now()
    // Ten seconds away need no refresh, thirty do. After a failure even a short absence does.
    if (leftAt !== null && passedSince(leftAt, returnedAt) < SHORT_ABSENCE_MS && !lastFailed) return
    alarms.stop('updating')
    alarms.set('updating', UPDATING_AFTER_MS, () => {
      list.tell({ updating: true })
      alarms.set('updating', UPDATING_AT_MOST_MS, hideUpdating)
    })
    run.request()
  }

  function onBack() {
    // Only after a failure, and at most once in ten seconds, so a network that comes and goes
    // doesn't cause a burst of requests.
    if (!(lastFailed || link.failing()) || passedSince(networkBackAt, now()) < NETWORK_BACK_EVERY_MS) return
    networkBackAt = now()
    link.stopRetry()
    run.request()
  }

  const askIfSeen = () => inForeground() && run.request()

  function poll() {
    if (passedSince(run.startedAt(), now()) >= POLL_AGE_MS) askIfSeen()
  }

  // Comes before the first request, so that rows and errors of an earlier messenger are settled
  // before an answer can arrive.
  list.startOver()
  void run.start()
  alarms.set('sweep', SWEEP_AFTER_MS, sweep)
  const stops = [
    api.watchConversations(onChange),
    watchContactNames(list.layNames),
    nameNews.on(run.request),
    appActive.subscribe(onActive),
    onNetworkBack(onBack),
    every(POLL_MS, poll),
    every(SWEEP_EVERY_MS, sweep),
    keepPresence(list, askIfSeen, clock.later),
    link.close,
    alarms.stopAll,
  ]
  return {
    refresh: run.refresh,
    /** Answers who still waits for a refresh. */
    close() {
      for (const stop of stops) stop()
      return run.close()
    },
  }
}
