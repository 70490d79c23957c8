// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { setPlaybackAudio, setRecordingAudio } from '@/lib/audio/focus'
import { markAutoplayed, wasAutoplayed } from './autoplay'
import { encodeWav, shapeSound } from './make'
import { playingSound, playStickerSound, stickerSoundBusy, stopStickerSound } from './play'

const RATE = 22_050

it('sounds come out equally loud, without amplified silence or clipped peaks', () => {
  // One second of a sine, whose loudness is its peak divided by the square root of two.
  const tone = (loud: number) => Float32Array.from({ length: RATE }, (_, i) => loud * Math.sin(i / 5))
  const rms = (samples: Float32Array) =>
    Math.sqrt(samples.reduce((sum, s) => sum + s * s, 0) / samples.length)
  // Leaves out both ramps, 441 samples at the start and 1,323 at the end, which would lower the
  // measured loudness.
  const middle = (samples: Float32Array) => samples.subarray(2000, -2000)
  // The third tone would need a gain of about 141 and stops at 8; the last one stays silent.
  for (const [loud, expected] of [
    [1, 0.1],
    [0.05, 0.1],
    [0.001, (0.001 * 8) / Math.SQRT2],
    [0, 0],
  ] as const)
    expect(rms(middle(shapeSound(tone(loud), RATE)))).toBeCloseTo(expected, 3)
  // A lone click is so quiet on average that a gain of 8 would be allowed; its peak of 1 holds it
  // at 0.708.
  const click = new Float32Array(RATE)
  click[9000] = 1
  expect(Math.max(...shapeSound(click, RATE))).toBeCloseTo(0.708, 3)
  const short = shapeSound(new Float32Array(100).fill(0.1), RATE)
  expect([short[0], short[99]]).toEqual([0, 0])
  // Each ramp covers 25 samples: 24 and 75 are still slightly lowered, while 25 and 74 have full
  // strength.
  expect([short[24]! < short[25]!, short[25] === short[74], short[75]! < short[74]!]).toEqual([
    true,
    true,
    true,
  ])
})

it('a WAV file holds 16 bits a sample, held within their range', () => {
  const bytes = encodeWav(Float32Array.of(1, -1, 1.5, 0), RATE)
  const file = new DataView(bytes.buffer)
  // Four samples take 8 bytes after the 44 of the header, and the RIFF size leaves out the first 8
  // of those 52.
  expect([bytes.length, file.getUint32(4, true), file.getUint32(24, true), file.getUint32(40, true)]).toEqual(
    [52, 44, RATE, 8],
  )
  expect([0, 1, 2, 3].map(i => file.getInt16(44 + 2 * i, true))).toEqual([32_767, -32_768, 32_767, 0])
})

it('a message’s sound plays by itself once', () => {
  expect([markAutoplayed('m'), markAutoplayed('m')]).toEqual([true, false])
  // With `m` these make 501, one more than are remembered, so the oldest is dropped.
  for (let i = 0; i < 500; i++) markAutoplayed(`other ${i}`)
  expect([wasAutoplayed('m'), wasAutoplayed('other 0')]).toEqual([false, true])
})

afterEach(() => {
  // What plays is kept by the module, so a sound left over would reach into the next test.
  stopStickerSound()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('one sticker sounds at a time, and is silent for whatever else sounds or records', async () => {
  vi.useFakeTimers()
  // jsdom doesn't implement playback, so these three methods are replaced.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockReturnValue()
  expect(await playStickerSound('a.wav')).toBe('played')
  // The first sound is still on, yet this isn't `busy`: the last sticker is ended before the
  // check.
  expect(await playStickerSound('b.wav', { start: 1, length: 2 })).toBe('played')
  expect([playingSound(), stickerSoundBusy()]).toEqual(['b.wav', true])
  vi.advanceTimersByTime(2000)
  expect([playingSound(), stickerSoundBusy()]).toEqual([null, false])

  await playStickerSound('a.wav')
  // Without a length, and with no end reported, the longest time allowed is what stops it.
  vi.advanceTimersByTime(12_500)
  expect(playingSound()).toBe(null)

  await playStickerSound('a.wav')
  // A recorder that starts later silences the sticker at once, not just the next one.
  setRecordingAudio('voice', true)
  expect(playingSound()).toBe(null)
  expect(await playStickerSound('a.wav')).toBe('busy')
  setRecordingAudio('voice', false)
  setPlaybackAudio('voice-1', true)
  expect(await playStickerSound('a.wav')).toBe('busy')
  setPlaybackAudio('voice-1', false)

  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new Error('no'))
  // The entries are evaluated in order, so the last two are read after the failure has been
  // cleaned up.
  expect([await playStickerSound('a.wav'), playingSound(), stickerSoundBusy()]).toEqual([
    'failed',
    null,
    false,
  ])
})
