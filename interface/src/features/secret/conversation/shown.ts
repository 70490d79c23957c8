/*
 * Turns the numbers and file state of a message into what its bubble shows: the tile of a photo, a
 * size, a time.
 */
import type { SecretMessage } from '../engine/records'

const TILE = 220
const between = (least: number, value: number, most: number) => Math.min(most, Math.max(least, value))

/** How a photo stands in its bubble. */
export function tileOf({ width, height }: { width?: number; height?: number }) {
  const ratio = width && height ? width / height : 1
  // A photo of 4000 by 1000 has ratio 4, held to 1.9; 220 / 1.9 is 116, which is raised to 120.
  return { width: TILE, height: Math.round(between(120, TILE / between(0.5, ratio, 1.9), 320)) }
}

const KB = 1024
const MB = KB * KB

export const sizeText = (bytes: number) =>
  bytes > MB ? `${(bytes / MB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / KB))} KB`

const twoDigits = (value: number) => String(value).padStart(2, '0')

export function clockTime(at: number) {
  const time = new Date(at)
  return `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}

/** Its last download failed, and there is no copy. */
export const isMissing = ({ file }: SecretMessage) => Boolean(file?.failed && !file.local)
