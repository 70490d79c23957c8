import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { control } from '../host/control'
import { standIn } from '../host/electron'
import { openShell } from '../test-shell'
import { namesPublisher, updateFeedBase } from './feed'
import { newerVersion, remindManualUpdate, signatureFailed, signatureOk } from './reminders'
import { createRestartQuestion } from './restart-question'
import { setupUpdates } from './updates'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const profile = mkdtempSync(join(tmpdir(), 'velmo-updates-'))
afterAll(() => rmSync(profile, { recursive: true }))

beforeEach(() => {
  // Just these three are faked. Promises and file work go on while the clock stands still.
  vi.useFakeTimers({ now: new Date('2026-03-01'), toFake: ['Date', 'setTimeout', 'setInterval'] })
  standIn.app.setPath('userData', profile)
  Object.assign(control, { dialogs: [], opened: [], inApplicationsFolder: true, answer: later })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * An answer is the index of the pressed button: the restart question has Restart at 0 and Later at
 * 1.
 */
const later = () => 1
const yes = () => 0

test('a downloaded version is asked about once a day, and at once for a newer one', async () => {
  const restart = vi.fn()
  const ask = createRestartQuestion(openShell('win32'), restart)
  const asked = async (version: string, pause = 0) => {
    vi.setSystemTime(Date.now() + pause)
    await ask(version)
    // Counting by `splice` also empties the list, so each call sees its own dialogs alone.
    return control.dialogs.splice(0).length
  }
  expect(await asked('1.1.0')).toBe(1)
  // Four hours later the same version is still within its day.
  expect(await asked('1.1.0', DAY / 6)).toBe(0)
  expect(await asked('1.2.0')).toBe(1)
  // Exactly 24 hours is enough, because the limit holds only while less than that has passed.
  expect(await asked('1.2.0', DAY)).toBe(1)
  expect(restart).not.toHaveBeenCalled()
  control.answer = yes
  await asked('1.3.0')
  expect(restart).toHaveBeenCalledOnce()
})

test('a call puts the question off until five seconds after its end, even when it began behind it', async () => {
  const shell = openShell('win32')
  const restart = vi.fn()
  const ask = createRestartQuestion(shell, restart)
  const hangUp = () => {
    shell.inCall = false
    shell.afterCall!()
  }
  shell.inCall = true
  await ask('1.1.0')
  expect(control.dialogs.length).toBe(0)
  // The person agrees, but a call has begun while the question was open, so the restart has to
  // wait.
  control.answer = () => {
    shell.inCall = true
    return 0
  }
  hangUp()
  // 4900 ms and then 200 more fall on either side of the 5000 ms pause after a call.
  await vi.advanceTimersByTimeAsync(4900)
  expect(control.dialogs.length).toBe(0)
  await vi.advanceTimersByTimeAsync(200)
  expect([control.dialogs.length, restart.mock.calls.length]).toEqual([1, 0])
  control.answer = yes
  hangUp()
  await vi.advanceTimersByTimeAsync(5100)
  // The same version is asked about twice within seconds: agreeing during a call does not use up
  // the day's question.
  expect([control.dialogs.length, restart.mock.calls.length]).toEqual([2, 1])
})

// An address with another host or without TLS gives way to the built-in feed, even if it begins
// like the right one. The closing slash matters: resolving `x.sig` against a base that ends in
// `/test` would drop `test`.
test.each([
  ['url: https://velmo.example/test', 'https://velmo.example/test/'],
  ['provider: generic\nurl: "https://velmo.example/beta/"\n', 'https://velmo.example/beta/'],
  ['url: https://velmo.example.evil.example/', 'https://velmo.example/desktop/'],
  ['url: http://velmo.example/', 'https://velmo.example/desktop/'],
  ['', 'https://velmo.example/desktop/'],
])('with the configuration %j signatures come from %s', (text, base) =>
  expect(updateFeedBase(text)).toBe(base),
)

// The name may stand on the key's line, in brackets or in the list below it. A key with null,
// nothing or just a comment counts as no name.
test.each([
  ['publisherName: Velmo', true],
  ['publisherName:\n  - Velmo\nurl: x', true],
  ['publisherName: [Velmo]', true],
  ['publisherName: null', false],
  ['publisherName:\nurl: x', false],
  ['publisherName: # nobody', false],
  ['url: x', false],
])('with the configuration %j the client checks signatures: %s', (text, checks) =>
  expect(namesPublisher(text)).toBe(checks),
)

test('a copy whose client would skip the signature check tells of new versions instead', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // With the uninstaller beside it the copy counts as installed, so the missing publisher name
  // alone keeps the client from starting.
  writeFileSync(join(profile, 'Uninstall Velmo.exe'), '')
  const shell = openShell('win32')
  const app = { ...shell.host.app, isPackaged: true, getPath: () => join(profile, 'Velmo.exe') }
  setupUpdates({ ...shell, host: { ...shell.host, app } as never })
  expect(log.mock.calls).toEqual([[expect.stringContaining('publisherName')]])
  // One request for the feed within 61 seconds shows that the reminder has taken the client's
  // place.
  const asked = feed('version: 0.0.0')
  await vi.advanceTimersByTimeAsync(MINUTE + 1000)
  expect(asked).toHaveBeenCalledOnce()
})

// Parts are compared as numbers, so 10 beats 9. A missing part equals zero, and a version with a
// part that is no number is never newer.
test.each([
  ['1.10', '1.9', true],
  ['1.2.1', '1.2', true],
  ['1.2', '1.2.0', false],
  ['1.2.x', '1.1', false],
])('%s is newer than %s: %s', (a, b, newer) => expect(newerVersion(a, b)).toBe(newer))

/**
 * A response body can be read once, so each request gets a fresh response.
 */
const feed = (text: string) =>
  vi.spyOn(standIn.net, 'fetch').mockImplementation(async () => new Response(text))

// Rows without a button expect silence.
test.each([
  { platform: 'win32', version: '9.0', button: 'Open velmo.example' },
  { platform: 'darwin', version: '9.0', button: 'Move to Applications' },
  { platform: 'win32', version: '0.0.0' },
  { platform: 'linux', version: '9.0' },
] as const)('a copy on $platform that can’t update itself tells of $version', async given => {
  // A record left by the row before would carry over into this one.
  rmSync(join(profile, 'update-reminder.json'), { force: true })
  feed(`files: []\nversion: ${given.version}\n`)
  control.answer = yes
  const shell = openShell(given.platform)
  remindManualUpdate(shell)
  await vi.advanceTimersByTimeAsync(MINUTE + 1000)
  // The waits below need a running clock: with the faked `setTimeout` the 50 ms pause would never
  // end.
  vi.useRealTimers()
  // A move that fails leads to the web site, and closing the window hides it as before.
  if ('button' in given) await expect.poll(() => control.opened.length, { timeout: 10_000 }).toBe(1)
  else await new Promise(resolve => setTimeout(resolve, 50))
  const told = control.dialogs.map(({ buttons }) => buttons![0])
  expect([told, shell.quitting]).toEqual(['button' in given ? [given.button] : [], false])
})

test('a week of refused signatures is told once a week, and forgotten after a good one', async () => {
  const shell = openShell('win32')
  const refusals = async (...days: number[]) => {
    const told: number[] = []
    const start = Date.now()
    for (const day of days) {
      // Days count from the start of this `refusals` call, not from the day before in the list.
      vi.setSystemTime(start + day * DAY)
      await signatureFailed(shell, new Error('x'.repeat(900)))
      if (control.dialogs.splice(0).length > 0) told.push(day)
    }
    return told
  }
  const file = join(profile, 'update-signature-failure.json')
  // The first refusal starts the week: day 7 is told, and day 14 comes a week after that.
  expect(await refusals(0, 3, 6, 7, 8, 13, 14)).toEqual([7, 14])
  expect(JSON.parse(readFileSync(file, 'utf8')).reason.length).toBe(500)
  await signatureOk(shell)
  expect(existsSync(file)).toBe(false)
  // The good signature wiped the record, so these two are four days into a new week.
  expect(await refusals(1, 5)).toEqual([])
  shell.inCall = true
  // This refusal comes 14 days after the first one of the new record, so the call is what keeps it
  // quiet.
  expect(await refusals(10)).toEqual([])
})
