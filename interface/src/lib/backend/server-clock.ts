import { appActive } from '@/lib/app-active'
import { serverClock } from '@/lib/server-time'
import { storage } from '@/lib/storage/storage'
import { every } from '@/lib/timers'

// The server's time is learned from its answers and goes on by the time that passes: turning the device's clock doesn't
// turn it.

const AHEAD_KEY = 'velmo.clock.ahead'
/** An answer that took longer says too little. */
const SLOW_MS = 3000
/** The header tells whole seconds. */
const SECOND = 1000
/** What writes it may go by another clock than the database. */
const SLACK_MS = 100
const LOOK_MS = 2000
const JUMP_MS = 1000

/** Changes when somebody turns the device's clock, and where the page's own time rests while the device sleeps. */
const turned = () => Date.now() - performance.now()

/** The server's time when the page's own began, and what `turned` said when that was known last. */
let known = { start: 0, turned: 0 }
let goesBy = 0

function goBy(start: number) {
  if (start === goesBy) return
  goesBy = start
  serverClock.set(() => Math.round(performance.now() + start))
}

function learn(start: number) {
  goBy(start)
  known = { start, turned: turned() }
  const ahead = Math.round((start - known.turned) / SECOND) * SECOND
  if (ahead === Number(storage.get(AHEAD_KEY))) return
  if (ahead) storage.set(AHEAD_KEY, String(ahead))
  else storage.remove(AHEAD_KEY)
}

/** Called as a request goes out; what it gives takes the answer. */
export function timeAnswer(): (answer: Response) => void {
  const [sentAt, turnedThen] = [performance.now(), turned()]
  return ({ headers }) => {
    // A gateway's own page, or that of a network which wants a sign-in: their clocks are anybody's.
    if (headers.get('content-type')?.includes('text/html')) return
    const date = Date.parse(headers.get('date') ?? '')
    const now = performance.now()
    // It may have waited in a device that slept.
    if (Number.isNaN(date) || now - sentAt > SLOW_MS || Math.abs(turned() - turnedThen) > JUMP_MS) return
    const [earliest, latest] = [date - SLACK_MS - now, date + SECOND + SLACK_MS - sentAt]
    const start = Math.min(latest, Math.max(earliest, known.start))
    learn(Math.abs(start - known.start) > SECOND ? (earliest + latest) / 2 : start)
  }
}

/** Goes by the last known difference until the server answers, and has it asked at once when the device's clock jumps. */
export function followServerClock(ask: () => Promise<Response>) {
  known = { start: turned() + (Number(storage.get(AHEAD_KEY)) || 0), turned: turned() }
  goBy(known.start)
  let seen = known.turned

  async function look() {
    const jumped = Math.abs(turned() - seen) > JUMP_MS
    seen = turned()
    if (!jumped) return
    const before = known
    const noteTime = timeAnswer()
    const answer = await ask().catch(() => null)
    if (answer) noteTime(answer)
    if (known !== before) return
    // Without an answer a clock that went forwards counts as sleep: what ended meanwhile must not stay.
    const isHidden = answer && !answer.headers.has('date')
    const since = turned() - known.turned
    goBy(known.start + (isHidden ? since : Math.max(0, since)))
  }
  every(LOOK_MS, look)
  appActive.subscribe(look)
}
