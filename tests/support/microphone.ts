/*
 * Turns a list of tones into a WAV file and starts Chromium with that file as its microphone. Each
 * call of `hearing` writes a numbered file into one temporary folder and remembers its browser.
 * `closeMicrophones` ends those browsers before it deletes the folder, so `hearing` has nowhere to
 * write after it.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { findChromium } from '../../scripts/ensure.mjs'

const RATE = 48_000

/** A sound file: each part is a pitch in Hz, 0 for silence, and its seconds. */
export function wav(parts: [pitch: number, seconds: number][]): Buffer {
  // Half a second gives 24,000 samples. A pitch of 0 makes each sine 0, and the peak of 12,000
  // fits into 16 signed bits.
  const samples = parts.flatMap(([pitch, seconds]) =>
    Array.from({ length: RATE * seconds }, (_, n) => 12_000 * Math.sin((2 * Math.PI * pitch * n) / RATE)),
  )
  // The header takes 44 bytes and each sample two: one second makes 96,044, of which the size at
  // offset 4 counts all but the first eight, 96,036.
  const file = Buffer.alloc(44 + 2 * samples.length)
  file.write('RIFF')
  file.writeUInt32LE(36 + 2 * samples.length, 4)
  file.write('WAVEfmt ', 8)
  for (const [at, value] of [
    [16, 16],
    [24, RATE],
    [28, 2 * RATE],
    [40, 2 * samples.length],
  ] as const)
    file.writeUInt32LE(value, at)
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 2],
    [34, 16],
  ] as const)
    file.writeUInt16LE(value, at)
  file.write('data', 36)
  for (const [n, sample] of samples.entries()) file.writeInt16LE(Math.round(sample), 44 + 2 * n)
  return file
}

const folder = mkdtempSync(join(tmpdir(), 'velmo-microphone-'))
const browsers: Browser[] = []
let files = 0

/** A browser whose microphone hears this, again and again. */
export async function hearing(parts: Parameters<typeof wav>[0]): Promise<Browser> {
  const file = join(folder, `${files++}.wav`)
  writeFileSync(file, wav(parts))
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${file}`],
  })
  browsers.push(browser)
  return browser
}

/** For `afterAll`. */
export async function closeMicrophones() {
  await Promise.all(browsers.splice(0).map(browser => browser.close()))
  rmSync(folder, { recursive: true, force: true })
}
