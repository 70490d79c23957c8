/*
 * Keeps the recently used stickers and the place where the sticker panel was left, both in
 * storage. What is read back is checked field by field, so callers get a well-formed place or
 * null.
 */
import { createRecentList } from '@/lib/storage/recent-list'
import { storage } from '@/lib/storage/storage'

const stickers = createRecentList('velmo.stickers.recent')

export const recentStickers = stickers.get
export const useRecentStickers = stickers.use
export const rememberSticker = stickers.remember
export const forgetSticker = stickers.forget

/** A row of stickers in the panel: `index` counts the built-in packs. */
export type PickerTab =
  { kind: 'recent' | 'mine' } | { kind: 'pack'; id: string } | { kind: 'builtin'; index: number }

const MODES = ['emoji', 'stickers', 'gifs'] as const

/** Where the panel was left. */
export type PickerPlace = { mode: (typeof MODES)[number]; tab: PickerTab }

const PLACE_KEY = 'velmo.stickers.place'

/**
 * Copies only the known fields. A pack without a text ID, or an unknown kind, ends as built-in
 * pack 0, and so does an index of 2.5 or -1.
 */
function tabOf(stored: unknown): PickerTab {
  const { kind, id, index } = (stored ?? {}) as Record<string, unknown>
  if (kind === 'recent' || kind === 'mine') return { kind }
  if (kind === 'pack' && typeof id === 'string') return { kind, id }
  const known = kind === 'builtin' && Number.isInteger(index) && (index as number) >= 0
  return { kind: 'builtin', index: known ? (index as number) : 0 }
}

export function pickerPlace(): PickerPlace | null {
  // JSON may also hold a bare number or text, hence the check for an object.
  const stored = storage.getJson<Record<string, unknown> | null>(PLACE_KEY, null)
  if (!stored || typeof stored !== 'object') return null
  return { mode: MODES.find(mode => mode === stored.mode) ?? 'emoji', tab: tabOf(stored.tab) }
}

export const savePickerPlace = (place: PickerPlace) => void storage.setJson(PLACE_KEY, place)
