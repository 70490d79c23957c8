import { palettes, spacing } from '@/theme/tokens'

/** Side of a row's icon tile. */
export const TILE = 30
/** What rows, their captions and many screens leave free at both sides. */
export const ROW_PAD = spacing.md
/** Where separators begin, so that they start under the row's text. */
export const ROW_INSET = ROW_PAD + TILE + spacing.sm

/** Width of the box that holds an avatar in a row; its decoration stands around it. */
export const avatarSlot = (size: number, decorated = false) => (decorated ? Math.round(1.3 * size) : size)
export const avatarInset = (width: number) => ROW_PAD + width + spacing.sm

export const TILE_COLOR = {
  red: '#FF3B30',
  orange: '#FF9500',
  yellow: '#FFCC00',
  green: '#34C759',
  teal: '#30B0C7',
  cyan: '#32ADE6',
  blue: '#007AFF',
  indigo: '#5856D6',
  purple: '#AF52DE',
  pink: '#FF2D55',
  gray: '#8E8E93',
} as const

/** Colours of lists over the dark sky, whatever the theme. */
export const SPACE_INK = {
  text: '#FFFFFF',
  muted: 'rgba(255,255,255,0.72)',
  faint: 'rgba(255,255,255,0.72)',
  line: 'rgba(255,255,255,0.12)',
  pressed: 'rgba(255,255,255,0.08)',
  danger: palettes.dark.danger,
  fill: 'rgba(10,14,24,0.82)',
  rim: 'rgba(255,255,255,0.16)',
} as const
