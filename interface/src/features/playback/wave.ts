import { WAVE_BARS } from '@/ui/chat/metrics'

const LOWEST = 6
const HEIGHTS = 15

/** A recording's bars in pixels, which its message's id decides: nobody has listened to it yet. */
export function waveOf(seed: string): number[] {
  let value = 0
  for (let n = 0; n < seed.length; n++) value = (Math.imul(value, 31) + seed.charCodeAt(n)) >>> 0
  return Array.from({ length: WAVE_BARS }, () => {
    value = (Math.imul(value, 1664525) + 1013904223) >>> 0
    return LOWEST + ((value >>> 16) % HEIGHTS)
  })
}
