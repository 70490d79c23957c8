// @vitest-environment jsdom
import { pbkdf2Sync } from 'node:crypto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WindowState } from '@/lib/desktop/bridge'
import { hashPasscode, verifyPasscode } from './passcode'

const stops: (() => void)[] = []

/** A page that loads: a tab beside the others, or the only one anew after `closePages`. */
async function openPage() {
  // With the module registry emptied, the imports below evaluate lock.ts, records.ts and moment.ts
  // again, so each page has its own snapshot, records and run. localStorage, window and the fake
  // clock stay shared between pages.
  vi.resetModules()
  const lock = await import('./lock')
  const codes = await import('./codes')
  const { readsBlocked } = await import('@/lib/reads-gate')
  stops.push(lock.startAppLock())
  const settle = async <T>(work: Promise<T>) => {
    // A rejection becomes its message before the timers move, so tests compare answers such as
    // 'wrong' or 'wait' as plain values.
    const done = work.then(
      value => value,
      (error: Error) => error.message,
    )
    await vi.advanceTimersByTimeAsync(0)
    return done
  }
  return {
    ...lock,
    readsBlocked,
    now: () => lock.lockSnapshot.get(),
    set: (code: string, delay?: 0 | 60) => settle(codes.setPasscode(code, delay)),
    check: (code: string, unlock = true) => settle(codes.checkPasscode(code, { unlock })),
  }
}
type Page = Awaited<ReturnType<typeof openPage>>

function closePages() {
  // This must come before the stops, which take the pagehide listener away: noteWait then stores
  // the wait as measured now. `splice(0)` empties the list, so no page is stopped twice.
  window.dispatchEvent(new Event('pagehide'))
  for (const stop of stops.splice(0)) stop()
}

const stored = () => Object.keys(localStorage).filter(key => key.includes('lock')).length

/**
 * A browser sends storage events only to other documents, and here all pages share one, so the
 * test sends them itself. A null key passes the filter in watchRecords, and every open page reads
 * its records again.
 */
const tellTabs = () => window.dispatchEvent(new StorageEvent('storage', { key: null }))

async function fail(page: Page, times: number) {
  const answers = []
  for (let n = 0; n < times; n++) {
    // `waitUntil` is on the `performance.now()` clock. Without a wait it is 0, and the `&&` then
    // advances by 0 instead of by a negative time.
    vi.advanceTimersByTime(page.now().waitUntil && page.now().waitUntil - performance.now())
    answers.push(await page.check('9999'))
  }
  return answers
}

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2030, 0, 1) }))
afterEach(() => {
  // Closing may still write the failures to storage, so the clearing comes after it.
  closePages()
  localStorage.clear()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('stores the standard hash of a code, and no damaged one opens', () => {
  const salt = Uint8Array.from({ length: 16 }, (_, n) => n)
  // Node's own PBKDF2 serves as an independent reference. Its 64 bytes give the 128 hexadecimal
  // digits that the stored form demands.
  const hash = pbkdf2Sync('1234', salt, 256, 64, 'sha512').toString('hex')
  const stored = `p1.256.000102030405060708090a0b0c0d0e0f.${hash}`
  expect(hashPasscode('1234', salt)).toBe(stored)
  expect(verifyPasscode('1234', stored)).toBe(true)
  // In turn: another prefix, zero rounds, one round above the limit, capital hexadecimal digits,
  // no salt, and a hash one byte short.
  const damaged = [
    stored.replace('p1', 'p2'),
    stored.replace('.256.', '.0.'),
    stored.replace('.256.', '.1000001.'),
    stored.toUpperCase().replace('P1', 'p1'),
    stored.replace(/\.0001\w+\./, '..'),
    stored.slice(0, -2),
  ]
  for (const text of damaged) expect(verifyPasscode('1234', text), text).toBe(false)
  // Too short, too long, a letter, full-width digits, which are no ASCII digits, and nothing at
  // all.
  for (const code of ['123', '1234567', '12a4', '１２３４', '']) {
    expect(() => hashPasscode(code, salt), code).toThrow('bad passcode')
  }
})

it('opens with its code alone, and is locked again when the page loads', async () => {
  let page = await openPage()
  expect([await page.check('any'), stored()]).toEqual(['ok', 0])
  await page.set('1234')
  expect(page.now()).toMatchObject({ enabled: true, locked: false })
  closePages()
  page = await openPage()
  expect(page.now()).toMatchObject({ locked: true, digits: 4 })
  expect([await page.check('1235'), page.now().locked]).toEqual(['wrong', true])
  // With `unlock` false the code is only verified, and the page stays locked.
  expect([await page.check('1234', false), page.now().locked]).toEqual(['ok', true])
  expect([await page.check('1234'), page.now().locked]).toEqual(['ok', false])
})

it('waits out the rest after a reload with the clock an hour ahead, and so does a tab open all along', async () => {
  let page = await openPage()
  await page.set('1234')
  vi.advanceTimersByTime(600_000)
  // The fifth wrong code starts a wait of 30 s. 10 s pass before the page closes, so the stored
  // record has 20 s left.
  expect(await fail(page, 5)).toEqual(Array(5).fill('wrong'))
  vi.advanceTimersByTime(10_000)
  closePages()
  const old = await openPage()
  // This moves `Date.now()` but not `performance.now()`. The record belongs to the closed run, so
  // its 20 s count in full from when each page takes it over: after 19 s both still wait.
  vi.setSystemTime(Date.now() + 3_600_000)
  page = await openPage()
  vi.advanceTimersByTime(19_000)
  for (const tab of [page, old]) expect(await tab.check('1234')).toBe('wait')
  vi.advanceTimersByTime(1000)
  // The sixth wrong code starts the 60 s step, which the older tab takes over from storage.
  expect(await page.check('9999')).toBe('wrong')
  tellTabs()
  expect(old.now().waitUntil - performance.now()).toBe(60_000)
  expect(await old.check('1234')).toBe('wait')
})

it('counts the wrong codes of all tabs, and takes none after the fifteenth', async () => {
  const tabs = [await openPage(), await openPage()]
  await tabs[0]!.set('1234')
  // The second tab enters the fourth wrong code, so its own snapshot shows 5 - 4 = 1 try left.
  // Eleven more in the first tab make fifteen.
  for (const tab of [0, 1, 0, 1]) expect(await tabs[tab]!.check('9999')).toBe('wrong')
  expect(tabs[1]!.now().triesLeft).toBe(1)
  expect((await fail(tabs[0]!, 11)).at(-1)).toBe('locked-out')
  closePages()
  const page = await openPage()
  // A day is longer than the longest wait of an hour, but the lockout depends on the count alone,
  // so even the right code is refused.
  vi.advanceTimersByTime(86_400_000)
  expect([await page.check('1234'), page.now().lockedOut]).toEqual(['locked-out', true])
  page.resetAppLock()
  expect([page.now().locked, stored()]).toEqual([false, 0])
})

it.each(['velmo.lock.hash', 'velmo.lock.config'])(
  'keeps the old code when %s can’t be written',
  async key => {
    // Taken before the spy replaces it, so that the other keys are still written.
    const write = Storage.prototype.setItem
    const refuse = () =>
      vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, name, text) {
        if (name === key) throw new DOMException('full', 'QuotaExceededError')
        write.call(this, name, text)
      })
    let page = await openPage()
    refuse()
    // No earlier code exists to go back to, so a config that fails after its hash was written
    // makes keepPasscode forget both.
    expect([await page.set('1234'), page.now().enabled, stored()]).toEqual(['storage', false, 0])
    vi.restoreAllMocks()
    await page.set('1234')
    refuse()
    // Now there is an earlier code: if the config fails, the old hash is written back. The reload
    // below proves it from storage, not from the page's memory.
    expect(await page.set('123456')).toBe('storage')
    expect([page.now().digits, await page.check('1234')]).toEqual([4, 'ok'])
    closePages()
    page = await openPage()
    expect([page.now().digits, await page.check('1234')]).toEqual([4, 'ok'])
  },
)

it('stays locked while the code can’t be read, and falls when there is none', async () => {
  await (await openPage()).set('1234')
  closePages()
  const page = await openPage()
  // A failed read is no proof that the code is gone, so the lock holds. Only a read that finds no
  // hash drops it.
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new DOMException('broken', 'SecurityError')
  })
  expect([await page.check('1234'), page.now().locked]).toEqual(['error', true])
  vi.restoreAllMocks()
  localStorage.removeItem('velmo.lock.hash')
  expect([await page.check('9999'), page.now().enabled]).toEqual(['ok', false])
})

it('locks a page that began open because the disk had lost the code, whichever tab finds it', async () => {
  await (await openPage()).set('1234')
  closePages()
  const lost = { ...localStorage }
  localStorage.clear()
  let resolve = (_: boolean) => {}
  const restored = new Promise<boolean>(done => {
    resolve = done
  })
  const lastWrites = '@/lib/drafts/last-writes'
  // doMock works on later imports only, so it has to stand before openPage. The test now decides
  // when `restored` settles.
  vi.doMock(lastWrites, async original => ({ ...(await original<object>()), restored }))
  const page = await openPage()
  vi.doUnmock(lastWrites)
  expect(page.now().enabled).toBe(false)
  Object.assign(localStorage, lost)
  resolve(false)
  // lock.ts attached its `then` while it was imported, ahead of this await, so it has already run
  // when the test goes on. It ignores the value.
  await restored
  expect(page.now()).toMatchObject({ enabled: true, locked: true })
})

it('follows what another tab sets, changes and drops', async () => {
  const [here, there] = [await openPage(), await openPage()]
  const seen = []
  // The second change names no delay and keeps the 0 of the first; the reset brings back 4 digits
  // and 60 s.
  for (const change of [() => here.set('1234', 0), () => here.set('123456'), () => here.resetAppLock()]) {
    await change()
    tellTabs()
    const { enabled, digits, autoLock } = there.now()
    seen.push([enabled, digits, autoLock])
  }
  expect(seen).toEqual([
    [true, 4, 0],
    [true, 6, 0],
    [false, 4, 60],
  ])
})

it('opens with all that it holds when the person turns the lock off in another tab', async () => {
  // A locked page whose lock vanishes reloads if cacheOwner() finds nobody; with an owner it
  // simply opens.
  localStorage.setItem('velmo.cache.owner', 'ann')
  const [here, there] = [await openPage(), await openPage()]
  await here.set('1234', 0)
  tellTabs()
  there.handleAppState('background')
  expect(there.now().locked).toBe(true)
  here.resetAppLock()
  tellTabs()
  expect(there.now()).toMatchObject({ enabled: false, locked: false })
})

// The delay is reached at exactly 60,000 ms. In the third row the clock shows 1000 - 2000 = -1000
// ms since leaving, and a return before the departure locks.
it.each([
  { delay: 60, away: 59_999, locked: false },
  { delay: 60, away: 60_000, locked: true },
  { delay: 60, away: 1000, clock: -2000, locked: true },
  { delay: 0, away: 0, locked: true },
] as const)(
  'after $away ms away with a delay of $delay s, locked: $locked',
  async ({ delay, away, locked, clock = 0 }) => {
    let state: WindowState = 'shown'
    let tell = (_: WindowState) => {}
    vi.stubGlobal('velmoDesktop', {
      windowState: () => state,
      onWindowState: (callback: typeof tell) => {
        tell = callback
        return () => {}
      },
    })
    const page = await openPage()
    const go = (next: WindowState) => {
      state = next
      tell(next)
    }
    await page.set('1234', delay)
    const engaged = vi.fn()
    page.onLockEngaged(engaged)
    window.dispatchEvent(new Event('blur'))
    expect(page.now().covered).toBe(false)
    go('background')
    expect(page.now()).toMatchObject({ covered: true, locked: delay === 0 })
    vi.advanceTimersByTime(away)
    vi.setSystemTime(Date.now() + clock)
    // Asked before the return: the snapshot may still be unlocked, but the reads probe works out
    // for itself whether the delay is over.
    expect(page.readsBlocked()).toBe(locked)
    go('hidden')
    go('shown')
    expect(page.now()).toMatchObject({ covered: false, locked })
    // With a delay of 0 the lock engages on leaving, and the return must not announce it again.
    expect(engaged).toHaveBeenCalledTimes(Number(locked))
  },
)

it.each([
  [29_000, false],
  [61_000, true],
])('after %i ms of sleep with the window in front, locked: %s', async (slept, locked) => {
  const page = await openPage()
  // Imported without another reset, so it watches the same lock instance as this page.
  const { watchSleep } = await import('./sleep')
  stops.push(watchSleep())
  await page.set('1234', 60)
  vi.advanceTimersByTime(120_000)
  expect(page.now().locked).toBe(false)
  // The next tick sees the sleep plus its own second. 30,000 ms just counts as an absence but is
  // short of the 60 s delay; 62,000 ms is past it.
  vi.setSystemTime(Date.now() + slept)
  vi.advanceTimersByTime(1000)
  expect(page.now().locked).toBe(locked)
})

it('lets the last call on screen hold it open', async () => {
  const page = await openPage()
  const [first, second] = [page.holdCallOverLock(), page.holdCallOverLock()]
  // The second hold has replaced the first, whose release therefore changes nothing.
  first()
  expect(page.now().call).toBe(true)
  second()
  expect(page.now().call).toBe(false)
})
