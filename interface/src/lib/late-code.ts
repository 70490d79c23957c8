import { attempt } from '@/lib/attempt'
import { isNetworkError } from '@/lib/errors/errors'
import { request } from '@/lib/net/request'
import { onNetworkBack, pauseOrNetwork } from '@/lib/net-wake'
import { boundedWait, later } from '@/lib/timers'

type Load = () => Promise<unknown>

/** What is neither here yet nor was asked for: what opens where one is, and whole screens. */
const waiting = { sooner: new Set<Load>(), later: new Set<Load>() }
let begun = false
let going = false

/** Remembers code that loads with its first use, so that `fetchAhead` can have it before. */
export function lateCode<T extends Load>(load: T, turn: keyof typeof waiting = 'sooner'): T {
  waiting[turn].add(load)
  if (begun) void goOn()
  return load
}

const PATIENCE_MS = 15_000

/** Somebody has waited long enough. The line may be dead without anybody knowing, or only slow: then it still comes. */
export class SlowCode extends Error {
  constructor(readonly coming: Promise<unknown>) {
    super('The code timed out')
  }
}

/** A file that hangs keeps its `import` waiting for minutes. */
export const patiently = <T>(coming: Promise<T>) =>
  new Promise<T>((done, refuse) => {
    const stop = later(PATIENCE_MS, () => refuse(new SlowCode(coming)))
    coming.then(done, refuse).finally(stop)
  })

const AGAIN_MS = 10_000

/** For what nobody asks for: whoever does would try again by themselves. */
export const untilLoaded = <Module>(load: () => Promise<Module>): Promise<Module> =>
  load().catch(async () => {
    await pauseOrNetwork(AGAIN_MS)
    return untilLoaded(load)
  })

/** For a press that needs more code than a view: without a line the person is told so, and nothing else happens. */
export function lateAct<Module>(load: () => Promise<Module>) {
  lateCode(load)
  return async <T>(act: (module: Module) => T): Promise<Awaited<T> | undefined> => {
    let found: { module: Module } | undefined
    const find = async () => {
      found = { module: await patiently(load()) }
    }
    if (await attempt(find, { title: '', otherwise: '' })) return await act(found!.module)
  }
}

const HANDS = ['pointerdown', 'keydown', 'wheel'] as const
const UNTOUCHED_MS = 700
const AT_MOST_MS = 20_000
/** One piece may wait for something else. */
const LANES = 3
let touchedAt = 0

/** Neither the person nor the page has anything to do. */
async function untilQuiet() {
  for (;;) {
    const left = touchedAt + UNTOUCHED_MS - performance.now()
    await new Promise<unknown>(done => {
      if (left > 0) later(left, () => done(null))
      // Safari has none.
      else if ('requestIdleCallback' in globalThis) requestIdleCallback(done, { timeout: 1000 })
      else later(30, () => done(null))
    })
    if (left <= 0) return
  }
}

const untilLineBack = () =>
  new Promise<void>(done => {
    const stop = onNetworkBack(() => {
      stop()
      done()
    })
  })

async function fetchSome() {
  for (;;) {
    await untilQuiet()
    const turn = waiting.sooner.size ? waiting.sooner : waiting.later
    const [load] = turn
    if (!load) return
    turn.delete(load)
    const came = await boundedWait(
      load().then(() => true),
      AT_MOST_MS,
    )
    if (came) continue
    turn.add(load)
    await untilLineBack()
  }
}

async function goOn() {
  if (going) return
  going = true
  await Promise.all(Array.from({ length: LANES }, fetchSome))
  going = false
}

/** Loads all such code piece by piece while nothing else happens, so that whoever loses the line still has it. */
export function fetchAhead() {
  if (begun) return
  begun = true
  for (const type of HANDS)
    addEventListener(
      type,
      () => {
        touchedAt = performance.now()
      },
      { capture: true, passive: true },
    )
  void goOn()
}

const ANSWER_MS = 3000

/** What kept code from loading: it is broken or gone with a newer build, there was no line, or all is well again. */
export async function whyMissing(error: unknown): Promise<'code' | 'line' | 'nothing'> {
  if (error instanceof SlowCode) return 'line'
  if (!isNetworkError(error)) return 'code'
  // Safari doesn't say which file it was: then the page has to answer.
  const [file = location.href] = /\S*\/assets\/\S+/.exec(String(error)) ?? []
  const answer = await request(file, { method: 'HEAD', cache: 'no-store', timeout: ANSWER_MS }).catch(
    () => null,
  )
  if (!answer || answer.status >= 500) return 'line'
  const isGone = answer.status === 404 || answer.headers.get('Content-Type')?.startsWith('text/html')
  return isGone ? 'code' : 'nothing'
}
