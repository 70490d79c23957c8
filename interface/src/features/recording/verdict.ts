import { EMPTY_BYTES_PER_SEC } from '@/lib/audio/empty'
import { type Box, boxesIn } from '@/lib/media/boxes'

/** What was held for less was a slip. */
export const MIN_VOICE_MS = 700

function durationIn(view: DataView, { start, end }: Box): number | null {
  const long = end > start && view.getUint8(start) === 1
  if (end - start < (long ? 32 : 20)) return null
  const scale = view.getUint32(start + (long ? 20 : 12))
  const duration = long ? Number(view.getBigUint64(start + 24)) : view.getUint32(start + 16)
  return scale && (long || duration !== 0xffffffff) ? (1000 * duration) / scale : null
}

/** How much sound an MP4 file holds, and for how long; null for any other file. */
export function readMp4(bytes: ArrayBuffer): { audioBytes: number; durationMs: number | null } | null {
  const view = new DataView(bytes)
  const boxes = boxesIn(view, 0, bytes.byteLength)
  if (boxes?.[0]?.type !== 'ftyp') return null
  const audioBytes = boxes.reduce(
    (sum, { type, start, end }) => (type === 'mdat' ? sum + end - start : sum),
    0,
  )
  const movie = boxes.find(({ type }) => type === 'moov')
  const inside = (movie && boxesIn(view, movie.start, movie.end)) ?? []
  const header = inside.find(({ type }) => type === 'mvhd')
  // The header of a film in fragments doesn't know how long it became.
  const inFragments = [...boxes, ...inside].some(({ type }) => type === 'moof' || type === 'mvex')
  return { audioBytes, durationMs: header && !inFragments ? durationIn(view, header) : null }
}

export type VoiceVerdict =
  { kind: 'short' } | { kind: 'empty' } | { kind: 'send'; durationMs: number; cut: boolean }

type Facts = {
  heldMs: number
  /** By the recorder's own clock. */
  recordedMs: number
  /** Of sound, in the file. */
  bytes: number
  /** By the file itself. */
  fileMs?: number | null
}

/** Whether a recording is worth sending. */
export function voiceVerdict({ heldMs, recordedMs, bytes, fileMs }: Facts): VoiceVerdict {
  if (heldMs < MIN_VOICE_MS) return { kind: 'short' }
  const durationMs = Math.round(fileMs || recordedMs || heldMs)
  // A microphone that was pulled out has recorded less than was held, and that much is all right.
  if ((bytes * 1000) / Math.max(recordedMs || heldMs, durationMs) < EMPTY_BYTES_PER_SEC)
    return { kind: 'empty' }
  if (durationMs < MIN_VOICE_MS) return { kind: 'short' }
  const span = Math.max(heldMs, recordedMs)
  const cut = Boolean(fileMs) && span - durationMs > 3000 && durationMs < 0.7 * span
  return { kind: 'send', durationMs, cut }
}
