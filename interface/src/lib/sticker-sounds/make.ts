/*
 * Cuts a piece out of a recording or film and makes a small mono WAV file of it. The source is
 * fetched and decoded once and kept in `decoded`, so asking for its length and then for the piece
 * costs one decoding. The piece is rendered offline at `SOUND_RATE`, evened out in loudness, faded
 * at both ends and written as 16-bit samples. What goes wrong on the way is thrown as a
 * `StickerSoundError`, except by `soundDuration`, which answers 0.
 */
import { clampWindow, type TrimWindow } from '@/lib/media/trim'
import type { StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { request } from '@/lib/net/request'

export const SOUND_RATE = 22_050
/**
 * At two bytes a sample, a second takes 44,100 bytes, so just under 14 seconds fit.
 */
const MOST_BYTES = 614_400
const SHORTEST = 0.2

export class StickerSoundError extends Error {
  override name = 'StickerSoundError'
  constructor(readonly reason: 'too_short' | 'too_big' | 'bad_file' | 'no_audio') {
    super(reason)
  }
}

/** The last one, since it is wanted for its length and then for its piece. A song takes hundreds of megabytes. */
let decoded: { uri: string; sound: Promise<AudioBuffer> } | null = null

export function forgetDecoded() {
  decoded = null
}

async function decodeAnew(uri: string): Promise<AudioBuffer> {
  if (typeof OfflineAudioContext === 'undefined') throw new StickerSoundError('bad_file')
  const bytes = await request(uri)
    .then(answer => answer.arrayBuffer())
    .catch(() => {
      throw new StickerSoundError('bad_file')
    })
  // The context renders nothing, hence its single frame; its rate matters, because decoding
  // resamples to it.
  return new OfflineAudioContext(1, 1, SOUND_RATE).decodeAudioData(bytes).catch(() => {
    throw new StickerSoundError('no_audio')
  })
}

function decode(uri: string): Promise<AudioBuffer> {
  if (decoded?.uri === uri) return decoded.sound
  const next = { uri, sound: decodeAnew(uri) }
  // The promise is kept, not its result, so a second call during the decoding joins it.
  decoded = next
  next.sound.catch(() => {
    // A failure isn't kept, so the next call tries again. The comparison spares a newer sound that
    // has taken the place meanwhile.
    if (decoded === next) decoded = null
  })
  return next.sound
}

/** In seconds; 0 when it can't be decoded. */
export const soundDuration = (uri: string): Promise<number> =>
  decode(uri).then(
    ({ duration }) => duration,
    () => 0,
  )

/** A piece of a recording or film, about as loud as all others. */
export async function prepareStickerSound(uri: string, wanted: TrimWindow): Promise<StickerSoundFile> {
  const sound = await decode(uri)
  const { start, length } = clampWindow(wanted, sound.duration)
  if (length < SHORTEST) throw new StickerSoundError('too_short')
  // Rounded up so that the end isn't cut: 1.5 seconds make 33,075 frames.
  const frames = Math.max(1, Math.ceil(length * SOUND_RATE))
  const stage = new OfflineAudioContext(1, frames, SOUND_RATE)
  const source = new AudioBufferSourceNode(stage, { buffer: sound })
  source.connect(stage.destination)
  source.start(0, start, length)
  const samples = (await stage.startRendering()).getChannelData(0)
  const bytes = encodeWav(shapeSound(samples, SOUND_RATE), SOUND_RATE)
  if (bytes.length > MOST_BYTES) throw new StickerSoundError('too_big')
  const mime = 'audio/wav'
  // The address keeps the bytes in memory until it is revoked, which is up to whoever receives it.
  const address = URL.createObjectURL(new Blob([bytes], { type: mime }))
  return { bytes, mime, ms: Math.round(1000 * length), uri: address }
}

const LOUDNESS = 0.1
const PEAK = 10 ** -0.15
const MOST_GAIN = 8

/** Brings it to the common loudness and lets it come and go softly. */
export function shapeSound(samples: Float32Array, rate: number): Float32Array {
  let peak = 0
  let power = 0
  for (const sample of samples) {
    peak = Math.max(peak, Math.abs(sample))
    power += sample * sample
  }
  const loudness = Math.sqrt(power / (samples.length || 1))
  // The smallest of three limits wins. A loudness of 0.035 with a peak of 0.05 allows 8, 2.86 and
  // 14.2, so it is raised 2.86 times. Pure silence keeps a gain of 1, which avoids dividing by
  // zero.
  const gain = loudness > 0 ? Math.min(MOST_GAIN, LOUDNESS / loudness, PEAK / peak) : 1
  const shaped = samples.map(sample => sample * gain)
  // Neither ramp takes more than a quarter, so they can't overlap in a very short sound: 100
  // samples get 25 each instead of 441 and 1,323.
  const quarter = Math.floor(samples.length / 4)
  const rise = Math.min(quarter, Math.round(0.02 * rate))
  const fall = Math.min(quarter, Math.round(0.06 * rate))
  for (let i = 0; i < rise; i++) shaped[i]! *= i / rise
  for (let i = 0; i < fall; i++) shaped[shaped.length - 1 - i]! *= i / fall
  return shaped
}

/** One channel of 16 bits. */
export function encodeWav(samples: Float32Array, rate: number): Uint8Array<ArrayBuffer> {
  const size = 2 * samples.length
  const bytes = new Uint8Array(44 + size)
  const file = new DataView(bytes.buffer)
  const word = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at)
  word(0, 'RIFF')
  // Counts what follows this field, so the 44 bytes of the header less the first 8.
  file.setUint32(4, 36 + size, true)
  word(8, 'WAVEfmt ')
  file.setUint32(16, 16, true)
  file.setUint16(20, 1, true)
  file.setUint16(22, 1, true)
  file.setUint32(24, rate, true)
  file.setUint32(28, 2 * rate, true)
  file.setUint16(32, 2, true)
  file.setUint16(34, 16, true)
  word(36, 'data')
  file.setUint32(40, size, true)
  samples.forEach((sample, i) => {
    // `setInt16` wraps around instead of stopping at its limits: 1.5 would turn into a loud
    // negative value.
    const held = Math.max(-1, Math.min(1, sample))
    file.setInt16(44 + 2 * i, held * (held < 0 ? 32_768 : 32_767), true)
  })
  return bytes
}
