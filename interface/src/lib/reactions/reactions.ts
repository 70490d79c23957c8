/*
 * Keeps three reaction settings in shared storage: the quick list, the sticker last used, and the
 * double tap. Stored text passes through `read`, which turns anything unparsable into an empty
 * object, and then through a check of its own that falls back to a default or null. The setters
 * for the quick list and the double tap ignore invalid input, so the previous value stays.
 */
import { createSetting } from '@/lib/storage/setting'
import { storage } from '@/lib/storage/storage'
import { useStore } from '@/lib/store'

/** Reactions that every picker offers first. */
export const QUICK_COUNT = 6
export const DEFAULT_QUICK: readonly string[] = ['👍', '❤️', '😂', '😮', '😢', '🔥']

/** A sticker that stands for an emoji. */
export type RichReaction = { emoji: string; sticker: string }
type DoubleTapReaction = { on: boolean; emoji: string }

export const DEFAULT_DOUBLE: DoubleTapReaction = { on: true, emoji: '👍' }

const QUICK_KEY = 'velmo.reactions.quick'

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** Whatever was stored: each reader takes of it what is valid. */
function read(text: string | null): Record<string, unknown> {
  try {
    // The text `null` parses without an error, and taking fields from it would throw; hence the
    // empty object.
    return JSON.parse(text ?? '') ?? {}
  } catch {
    return {}
  }
}

function quickList(value: unknown): string[] | null {
  // Duplicates go before the cut: `a,a,b,c,d,e,f` still yields six, whereas cutting first would
  // leave five and lose the list.
  const list = Array.isArray(value) ? [...new Set(value.filter(isText))].slice(0, QUICK_COUNT) : []
  return list.length === QUICK_COUNT ? list : null
}

const quick = createSetting<readonly string[]>(
  QUICK_KEY,
  text => quickList(read(text)) ?? DEFAULT_QUICK,
  JSON.stringify,
  { shared: true },
)

export const quickReactions = quick.get
export const useQuickReactions = () => useStore(quick)

/** A list with fewer than six different ones changes nothing. */
export function setQuickReactions(emoji: readonly string[]) {
  const list = quickList(emoji)
  if (list) quick.set(list)
}

export function resetQuickReactions() {
  // `set` comes first to change the live value; the removal then clears the key, so that no stored
  // list remains.
  quick.set(DEFAULT_QUICK)
  storage.remove(QUICK_KEY)
}

const rich = createSetting<RichReaction | null>(
  'velmo.reactions.rich',
  text => {
    const { emoji, sticker } = read(text)
    // The sticker must not be empty, but an empty emoji passes.
    return typeof emoji === 'string' && isText(sticker) ? { emoji, sticker } : null
  },
  JSON.stringify,
  { shared: true },
)

/** The sticker last used as a reaction. */
export const richReaction = rich.get
export const rememberRichReaction = rich.set
export const useRichReaction = () => useStore(rich)

const double = createSetting<DoubleTapReaction>(
  'velmo.reactions.double',
  text => {
    const { on, emoji } = read(text)
    return { on: on !== false, emoji: isText(emoji) ? emoji : DEFAULT_DOUBLE.emoji }
  },
  JSON.stringify,
  { shared: true },
)

export const doubleTapReaction = double.get
export const useDoubleTapReaction = () => useStore(double)

export function setDoubleTapReaction(change: Partial<DoubleTapReaction>) {
  // The change is merged first and judged whole: `{ on: false, emoji: '' }` alters nothing, not
  // even `on`.
  const next = { ...double.get(), ...change }
  if (next.emoji) double.set(next)
}
