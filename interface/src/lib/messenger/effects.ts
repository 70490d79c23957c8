import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { isDraft } from './ids'

export type MessageEffect = { id: string; glyph: string }

/** In the order to show. */
export const EFFECTS: readonly MessageEffect[] = [
  { id: 'heart', glyph: '❤️' },
  { id: 'party', glyph: '🎉' },
  { id: 'fire', glyph: '🔥' },
  { id: 'like', glyph: '👍' },
  { id: 'balloons', glyph: '🎈' },
  { id: 'sparkles', glyph: '✨' },
  { id: 'velmi', glyph: '🪐' },
  { id: 'aurora', glyph: '🌌' },
  { id: 'snow', glyph: '❄️' },
  { id: 'heartburst', glyph: '💖' },
  { id: 'quake', glyph: '💥' },
  { id: 'neon', glyph: '💡' },
  { id: 'money', glyph: '💸' },
  { id: 'laser', glyph: '⚡' },
]

const LONGER = new Map([
  ['aurora', 2500],
  ['snow', 2500],
  ['velmi', 2200],
  ['laser', 1700],
])

/** An effect on an older message no longer plays by itself. */
export const AUTOPLAY_MAX_AGE = 48 * 60 * 60 * 1000

const SEEN_KEY = 'velmo.effects.seen'
const SEEN_LIMIT = 400

const byId = new Map(EFFECTS.map(effect => [effect.id, effect]))

/** The id, when there is such an effect. */
export const validEffect = (id: unknown) => (typeof id === 'string' && byId.has(id) ? id : null)

export const effectGlyph = (id: string) => byId.get(id)?.glyph ?? ''

export const effectMs = (id: string) => LONGER.get(id) ?? 1500

let seen: string[] | undefined
// What plays in one tab plays in no other.
onStoredElsewhere(SEEN_KEY, () => {
  seen = undefined
})

/** Ids of the messages whose effect has played or was passed over, newest first. */
function seenList(): string[] {
  if (!seen) {
    const stored = storage.getJson<unknown>(SEEN_KEY, [])
    seen = Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : []
  }
  return seen
}

export const effectSeen = (messageId: string) => seenList().includes(messageId)

export function markEffectSeen(messageIds: string[]) {
  const fresh = [...new Set(messageIds)].filter(id => id && !isDraft(id) && !effectSeen(id))
  if (!fresh.length) return
  seen = [...fresh, ...seenList()].slice(0, SEEN_LIMIT)
  storage.setJson(SEEN_KEY, seen)
}

/** Of several new effects the newest plays; `mark` names them all, so that the others don't play later. */
export function pickEffect<Message extends { id: string; effect?: string | null; createdAt: string }>(
  messages: readonly Message[],
  now: number,
): { play: Message | null; mark: string[] } {
  const waiting = messages.filter(({ id, effect }) => validEffect(effect) && !isDraft(id) && !effectSeen(id))
  let play: Message | null = null
  let latest = now - AUTOPLAY_MAX_AGE
  for (const message of waiting) {
    const time = Date.parse(message.createdAt)
    if (time > latest) {
      play = message
      latest = time
    }
  }
  return { play, mark: waiting.map(({ id }) => id) }
}
