import type { ConversationKind } from './records/conversation'

const MINUTE = 60_000
const MARGIN_MS = 70_000
const SHORTEST_MS = 15_000
const LONGEST_MS = 6 * 60 * MINUTE

export const schedulableKind = (conversation?: { kind: ConversationKind } | null) =>
  conversation?.kind === 'dm' || conversation?.kind === 'group'

/** How long until the message that is due next has surely gone out; null: none is due. */
export function summaryRefreshDelay(next: string | null, now: number): number | null {
  const due = Date.parse(next ?? '')
  return Number.isNaN(due) ? null : Math.min(Math.max(due - now + MARGIN_MS, SHORTEST_MS), LONGEST_MS)
}

export const MINUTE_STEP = 5
const DAYS_SHOWN = 7

/** Forwards to a full five minutes. Counted in time that passes: an hour that the clock shows twice stays itself. */
function roundUp(moment: number): number {
  const date = new Date(moment)
  const over = date.getMinutes() % MINUTE_STEP
  const whole = moment - date.getSeconds() * 1000 - date.getMilliseconds()
  return whole + (over && MINUTE_STEP - over) * MINUTE
}

const clockAt = (now: number, day: number, hour: number) => {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + day, hour).getTime()
}

/** What is offered for one press. */
export function quickMoments(now: number) {
  const tonight = clockAt(now, 0, 19)
  return {
    inHour: roundUp(now + 60 * MINUTE),
    tonight: tonight - now > 5 * MINUTE ? tonight : null,
    tomorrowMorning: clockAt(now, 1, 9),
  }
}

/** Where the picker opens: at `wished` while that still lies ahead. */
export function firstMoment(now: number, wished?: string): number {
  const moment = Date.parse(wished ?? '')
  return moment > now ? moment : roundUp(now + 10 * MINUTE)
}

/** Today and the days after it, each at its beginning. */
export const nextDays = (now: number) => Array.from({ length: DAYS_SHOWN }, (_, day) => clockAt(now, day, 0))

/** The same time of the clock on another day. */
export function onDay(moment: number, day: number): number {
  const clock = new Date(moment)
  return new Date(day).setHours(clock.getHours(), clock.getMinutes(), 0, 0)
}

export const canBePicked = (moment: number, now: number) => moment - now >= MINUTE
