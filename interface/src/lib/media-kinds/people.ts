import { serverNow } from '@/lib/server-time'

/** So long somebody who was seen counts as online. */
export const ONLINE_MS = 90_000

/** What an avatar without a picture shows. */
export const initialsOf = (name: string): string =>
  name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    // A code point, so that an emoji stays whole.
    .map(word => [...word][0] ?? '')
    .join('')
    .toUpperCase() || 'V'

/** The same text for any two times of one day here. */
export const dayKey = (time: string | number | Date): string => new Date(time).toDateString()

export const isOnline = (lastSeen?: string | number | null): boolean =>
  lastSeen != null && serverNow() - new Date(lastSeen).getTime() < ONLINE_MS
