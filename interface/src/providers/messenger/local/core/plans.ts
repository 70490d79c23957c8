import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { imageOf } from '@/providers/messenger/local/media'
import { isoOf } from './services'

// What waits in the demo to be sent or published.

const MOST_PHOTOS = 10

/** The time as it is stored; refuses one that is too near, too far or none. */
export function timeAhead(at: string | null | undefined, earliestMs: number, latestMs = Infinity): string {
  const time = Date.parse(at ?? '')
  const ahead = time - Date.now()
  if (!(ahead >= earliestMs && ahead <= latestMs)) throw new Error('VE044')
  return isoOf(time)
}

export function contentOf(text: string, photos: readonly PhotoToSend[] = []) {
  const body = text.trim()
  if (!body && !photos.length) throw new Error('empty_suggestion')
  if (photos.length > (body ? MOST_PHOTOS - 1 : MOST_PHOTOS)) throw new Error('too_many_photos')
  return { body, photos: photos.map(imageOf) }
}

export const isDue = (at: string) => at <= isoOf(Date.now())
