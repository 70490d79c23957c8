import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChangeCheck } from '@/lib/messenger/areas/conversations'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { type Clock, createAlarms, passedSince } from '@/lib/timers'

const SPACING_MS = 1000
/** After this long a refresh no longer holds up the next one. */
const OVERDUE_MS = 10_000
const MOST_DOUBTS = 100

type Host = {
  /** A chat as the list has it now. */
  rowOf: Parameters<ChangeCheck>[0]
  /** Only answers that are newer than all before them. */
  onAnswer(rows: ConversationRow[], askedAt: number): void
  onFailure(error: unknown, askedAt: number): void
}

/**
 * Reads the chat list for one API object, one refresh at a time. Refreshes are numbered, so that an answer that was
 * overtaken changes nothing; changes that arrive while one is out are judged by the rows it brings.
 */
export function createRefreshRun(
  api: MessengerApi,
  host: Host,
  { now, later }: Clock,
  waiting: (() => void)[] = [],
) {
  let closed = false
  let latest = 0
  let applied = 0
  let running = false
  let overdue = false
  /** The last refresh failed: the list may be old. */
  let unknown = false
  let owed = false
  let doubts: ChangeCheck[] = []
  let startedAt = Number.NEGATIVE_INFINITY
  /** They wait for what is on its way. */
  const asked = new Set<() => void>()
  const alarms = createAlarms(later)

  const matters = (check: ChangeCheck) => unknown || check(host.rowOf)

  function goOn() {
    if (closed) return
    if (waiting.length) void start()
    else if (owed) request()
  }

  /** What was asked before may still come, and counts until a newer answer does. */
  function giveUpWaiting() {
    running = false
    overdue = true
    owed ||= doubts.length > 0
    doubts = []
    goOn()
  }

  async function start() {
    alarms.stopAll()
    const number = ++latest
    const askedAt = now()
    const stillMine = accountScope(api)
    const resolvers = waiting
    for (const done of resolvers) asked.add(done)
    startedAt = askedAt
    running = true
    overdue = owed = false
    waiting = []
    doubts = []
    alarms.set('overdue', OVERDUE_MS, giveUpWaiting)

    const counts = () => {
      if (closed || number < applied) return false
      if (stillMine()) return true
      unknown = true
      // Only the storage was wiped meanwhile: the list itself is still wanted.
      owed ||= accountScope(api)()
      return false
    }
    try {
      const rows = await api.listConversations()
      if (counts()) {
        applied = number
        unknown = false
        host.onAnswer(rows, askedAt)
      }
    } catch (error) {
      if (counts()) {
        unknown = true
        host.onFailure(error, askedAt)
      }
    }
    if (closed) return
    for (const done of resolvers) {
      asked.delete(done)
      done()
    }
    if (number !== latest) return
    alarms.stop('overdue')
    running = overdue = false
    owed ||= doubts.some(matters)
    doubts = []
    goOn()
  }

  /** Asks for a refresh soon: at most one a second. */
  function request() {
    if (closed) return
    if (running) {
      owed = true
      return
    }
    const passed = passedSince(startedAt, now())
    if (passed >= SPACING_MS) void start()
    else alarms.set('spacing', SPACING_MS - passed, request)
  }

  function doubt(check: ChangeCheck) {
    if (doubts.length < MOST_DOUBTS) doubts.push(check)
    else {
      doubts = []
      request()
    }
  }

  return {
    start,
    request,
    /** Something changed that the list may show. */
    hear(check: ChangeCheck) {
      if (running) {
        if (!owed) doubt(check)
      } else if (matters(check)) request()
      else if (overdue) doubt(check)
    },
    /** Resolves once a refresh has ended that began no earlier than now, whatever became of it. */
    refresh: () =>
      new Promise<void>(done => {
        waiting.push(done)
        if (!running) void start()
      }),
    /** Whether the rows are what the server has, but for changes heard since. */
    settled: () => !closed && !running && !overdue && !unknown,
    running: () => running,
    startedAt: () => startedAt,
    /** Ends it. Whoever still waits for a refresh gets that of the next run. */
    close() {
      closed = true
      alarms.stopAll()
      return [...asked, ...waiting]
    },
  }
}
