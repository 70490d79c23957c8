/*
 * Checks the pure decisions behind a voice message: what an MP4 file says about its sound, what
 * becomes of a finished recording, and when a microphone counts as dead. The files are built box
 * by box in memory, and the samples carry their own times, so no real audio or clock is needed.
 */
import { describe, expect, it, test } from 'vitest'
import { readMp4, voiceVerdict } from './verdict'
import { type MicSample, micStep, watchFrom } from './watch'

/**
 * A string gives one byte per letter, a number four bytes with the highest first: 1000 becomes 0,
 * 0, 3, 232.
 */
const bytes = (...parts: (string | number)[]) =>
  parts.flatMap(part =>
    typeof part === 'string'
      ? [...part].map(letter => letter.charCodeAt(0))
      : [24, 16, 8, 0].map(by => (part >>> by) & 255),
  )
/**
 * The size in front counts its own four bytes and the four of the type, so an empty box says 8.
 */
const box = (type: string, inside: number[] = []) => [...bytes(8 + inside.length, type), ...inside]
/**
 * The three zeros fill version with flags, creation time and modification time. Duration is
 * counted in units of `scale`: 2500 at 1000 per second is 2500 ms.
 */
const header = (scale: number, duration: number) => box('mvhd', bytes(0, 0, 0, scale, duration))
const file = (...boxes: number[][]) => readMp4(new Uint8Array([box('ftyp'), ...boxes].flat()).buffer)

describe('an MP4 file tells how much sound it holds', () => {
  // Three numbers of four bytes make 12 bytes of sound; the fragmented case holds the box twice
  // and expects 24.
  const sound = box('mdat', bytes(1, 2, 3))
  it.each([
    ['whole', file(sound, box('moov', header(1000, 2500))), { audioBytes: 12, durationMs: 2500 }],
    [
      'in fragments',
      file(box('moov', header(1000, 0)), box('moof'), sound, sound),
      { audioBytes: 24, durationMs: null },
    ],
    ['up to its end', file([...bytes(0, 'mdat'), 1, 2]), { audioBytes: 2, durationMs: null }],
    ['with a box that is too small', file(bytes(4, 'free')), null],
    ['of another kind', readMp4(new Uint8Array(sound).buffer), null],
    ['empty', readMp4(new ArrayBuffer(0)), null],
  ])('%s', (_, found, expected) => expect(found).toEqual(expected))
})

/**
 * Each case changes only what it is about. The slip keeps its 10 seconds recorded and 60,000
 * bytes, so the short hold alone must decide.
 */
const whole = { heldMs: 10_000, recordedMs: 10_000, bytes: 60_000 }
test.each([
  ['a slip', { ...whole, heldMs: 600 }, { kind: 'short' }],
  ['silence', { ...whole, bytes: 5000 }, { kind: 'empty' }],
  ['a good one', whole, { kind: 'send', durationMs: 10_000, cut: false }],
  [
    'a microphone pulled out after 3 s',
    { heldMs: 9000, recordedMs: 3000, bytes: 18_000 },
    { kind: 'send', durationMs: 3000, cut: false },
  ],
  [
    'a file that ends early',
    { ...whole, heldMs: 20_000, fileMs: 12_000 },
    { kind: 'send', durationMs: 12_000, cut: true },
  ],
  [
    'one that ends a little early',
    { ...whole, heldMs: 20_000, fileMs: 17_500 },
    { kind: 'send', durationMs: 17_500, cut: false },
  ],
])('what becomes of %s', (_, facts, verdict) => expect(voiceVerdict(facts)).toEqual(verdict))

// Samples come every 250 ms, so 8 make two seconds. After one sound at 250 ms, 23 silent ones
// reach 5750 ms of silence and 24 reach 6000.
test.each<[string, Partial<MicSample>[], string]>([
  ['two seconds of silence', Array(8).fill({ level: -160 }), 'restart'],
  ['a microphone that is gone from the start', Array(8).fill({ live: false }), 'restart'],
  ['silence after sound, for less than six seconds', [{}, ...Array(23).fill({ level: -160 })], 'wait'],
  ['silence after sound, for six seconds', [{}, ...Array(24).fill({ level: -160 })], 'lost'],
  ['a page that slept for ten', [{ level: -160 }, { at: 10_000, level: -160 }], 'wait'],
])('%s', (_, samples, expected) => {
  let watch = watchFrom(0)
  let last = ''
  for (const [n, sample] of samples.entries()) {
    // The sample is spread last, so its own `at` wins: the sleeping page jumps from 250 to 10,000
    // ms.
    const step = micStep(watch, { at: (n + 1) * 250, live: true, level: -20, ...sample })
    watch = step.next
    last = step.action
  }
  expect(last).toBe(expected)
})
