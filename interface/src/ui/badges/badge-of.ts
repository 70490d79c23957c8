/*
 * Keeps the fixed table of badges, each a code with an icon and a colour, and finds one by its
 * code. `as const` keeps the codes as literal types, while `satisfies` still checks the entries
 * against `BadgeDef`.
 */
import type { IconName } from '@/ui/kit/glyphs'

export type BadgeDef = { code: string; icon: IconName; color: string }

/** What a person or a channel can be marked as; a moderator grants it. */
export const BADGES = [
  { code: 'blogger', icon: 'videocam', color: '#E5484D' },
  { code: 'musician', icon: 'musical-notes', color: '#8E4EC6' },
  { code: 'media', icon: 'newspaper', color: '#0091FF' },
  { code: 'artist', icon: 'color-palette', color: '#E93D82' },
  { code: 'developer', icon: 'code-slash', color: '#12A594' },
  { code: 'business', icon: 'briefcase', color: '#AD7F58' },
  { code: 'athlete', icon: 'trophy', color: '#F76B15' },
  { code: 'expert', icon: 'school', color: '#3E63DD' },
  { code: 'writer', icon: 'create', color: '#6E56CF' },
  { code: 'photographer', icon: 'camera', color: '#00A2C7' },
  { code: 'actor', icon: 'film', color: '#D6409F' },
  { code: 'streamer', icon: 'radio', color: '#30A46C' },
] as const satisfies readonly BadgeDef[]

/**
 * Takes a plain string, so a code that the table lacks is legal input and gives null, not
 * undefined.
 */
export const badgeOf = (code: string) => BADGES.find(badge => badge.code === code) ?? null
