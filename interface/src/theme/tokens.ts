/**
 * Holds the raw design values and the small functions that read colours out of them. The two base
 * palettes, the sizes, fonts, text styles and shadows are plain constants that other modules turn
 * into custom properties or build upon. The colour helpers rest on channels, which understands
 * only hex colours; withAlpha passes other forms through. Avatar and name colours are picked by
 * position, so the order of their lists is part of their meaning.
 */
export type Scheme = 'light' | 'dark'

export type SceneId = 'stars' | 'halloween' | 'newyear' | 'ocean' | 'sakura' | 'tangerine'

/** One look's colours as CSS texts. Views read them, never write them. */
export type Palette = {
  /**
   * Each text field here, this one included, becomes a custom property under its kebab-case name,
   * so renaming a field also renames what style sheets ask for.
   */
  scheme: Scheme
  bg: string
  surface: string
  surfaceAlt: string
  elevated: string
  /**
   * Should be written as `#rrggbb`: paintScrollbars derives the scrollbars and the browser's
   * colour scheme from it and falls back to grey for other forms.
   */
  text: string
  textMuted: string
  textFaint: string
  onAccent: string
  onBrand: string
  /** Text on white paper, whatever the scheme. */
  onPaper: string
  line: string
  lineStrong: string
  brand: string
  brandSoft: string
  /**
   * Tuples become numbered properties that count from 1, here --brand-gradient-1 and
   * --brand-gradient-2.
   */
  brandGradient: readonly [start: string, end: string]
  accent: string
  accentSoft: string
  positive: string
  positiveSoft: string
  danger: string
  dangerSoft: string
  scrim: string
  bubbleMine: string
  bubbleTheirs: string
  skeleton: string
  blobs: readonly [string, string, string]
  /** Plain surfaces without blobs or frost. */
  clean?: boolean
  /** The moving scene behind the screens. */
  scene?: SceneId
}

const light: Palette = {
  scheme: 'light',
  bg: '#F1F5FB',
  surface: '#FFFFFF',
  surfaceAlt: '#EAEFF7',
  elevated: '#FFFFFF',
  text: '#0E1A2B',
  textMuted: '#5B6A82',
  textFaint: '#93A1B6',
  onAccent: '#FFFFFF',
  onBrand: '#FFFFFF',
  onPaper: '#0E1A2B',
  line: 'rgba(14,26,43,0.07)',
  lineStrong: 'rgba(14,26,43,0.14)',
  brand: '#1B6EF3',
  brandSoft: '#E3EDFE',
  brandGradient: ['#2AC4F4', '#1B6EF3'],
  accent: '#1B6EF3',
  accentSoft: '#E3EDFE',
  positive: '#21C36A',
  positiveSoft: '#E1F7EC',
  danger: '#F0475B',
  dangerSoft: '#FDE8EB',
  scrim: 'rgba(8,14,25,0.55)',
  bubbleMine: '#2B4EFF',
  bubbleTheirs: '#E9EDF7',
  skeleton: 'rgba(14,26,43,0.07)',
  blobs: ['#2B4EFF', '#16C79A', '#FFB443'],
}

const dark: Palette = {
  scheme: 'dark',
  bg: '#0A101C',
  surface: '#141C2B',
  surfaceAlt: '#1D2637',
  elevated: '#161F30',
  text: '#EAF0F8',
  textMuted: '#94A3BB',
  textFaint: '#64748E',
  onAccent: '#FFFFFF',
  onBrand: '#FFFFFF',
  onPaper: '#0E1A2B',
  line: 'rgba(255,255,255,0.08)',
  lineStrong: 'rgba(255,255,255,0.18)',
  brand: '#3B85FF',
  brandSoft: 'rgba(59,133,255,0.16)',
  brandGradient: ['#31C8F7', '#2B78F0'],
  accent: '#3B85FF',
  accentSoft: 'rgba(59,133,255,0.16)',
  positive: '#34D07C',
  positiveSoft: 'rgba(52,208,124,0.16)',
  danger: '#FF5E70',
  dangerSoft: 'rgba(255,94,112,0.16)',
  scrim: 'rgba(0,0,0,0.66)',
  bubbleMine: '#2B4EFF',
  bubbleTheirs: '#222D43',
  skeleton: 'rgba(255,255,255,0.07)',
  blobs: ['#2B4EFF', '#16C79A', '#FFB443'],
}

/**
 * The keys are exactly the values of Scheme, so a scheme can be used as the index.
 */
export const palettes = { light, dark }

export const spacing = { xxs: 4, xs: 8, sm: 12, md: 16, lg: 20, xl: 24, xxl: 32, huge: 44 } as const

/**
 * Pixels. CSS shrinks radii that do not fit, so `full` gives round ends to any box less than 1998
 * px high or wide.
 */
export const radius = { xs: 10, sm: 14, md: 18, lg: 22, xl: 28, xxl: 34, full: 999 } as const

/**
 * The values are font family names, and page-style declares its Arabic faces under the same ones.
 * The keys must match those of arabicFonts there.
 */
export const fonts = {
  regular: 'Onest_400Regular',
  medium: 'Onest_500Medium',
  semibold: 'Onest_600SemiBold',
  bold: 'Onest_700Bold',
  black: 'Onest_800ExtraBold',
} as const

export type TextStyle = {
  font: keyof typeof fonts
  size: number
  lineHeight: number
  /**
   * In pixels; if it is missing or 0, no spacing property is written for the style.
   */
  letterSpacing?: number
}

/**
 * `satisfies` checks each entry without widening it, so the exact names and numbers stay known to
 * the type checker. An entry becomes a CSS font shorthand: bodyStrong starts with 16px/22px under
 * --type-body-strong.
 */
export const type = {
  display: { font: 'black', size: 32, lineHeight: 40, letterSpacing: -0.8 },
  title: { font: 'black', size: 24, lineHeight: 31, letterSpacing: -0.5 },
  headline: { font: 'bold', size: 17, lineHeight: 23, letterSpacing: -0.2 },
  body: { font: 'regular', size: 16, lineHeight: 22 },
  bodyStrong: { font: 'semibold', size: 16, lineHeight: 22 },
  callout: { font: 'regular', size: 14, lineHeight: 20 },
  calloutStrong: { font: 'semibold', size: 14, lineHeight: 20 },
  caption: { font: 'medium', size: 12, lineHeight: 17 },
  overline: { font: 'black', size: 11, lineHeight: 15, letterSpacing: 1.2 },
} as const satisfies Record<string, TextStyle>

/** How far beyond a small control a press still counts. */
export const HIT_SLOP = { top: 8, bottom: 8, left: 8, right: 8 } as const

/** The smallest side of a tap target. */
export const TAP_SIZE = 44

/** The brand's yellow. */
export const PLANET = '#FFB443'

/**
 * colorForId divides by the length of this list, so adding, removing or moving a colour gives
 * existing ids another one.
 */
export const avatarColors = [
  '#1B6EF3',
  '#12B0A0',
  '#E0603C',
  '#8B5CF6',
  '#E5397C',
  '#F0A22E',
  '#2AA5E0',
  '#3BA55C',
] as const

export type ShadowLevel = 1 | 2 | 3
/**
 * The colour must be hex, since withAlpha merges `opacity` only into that form. The CSS shadow
 * uses every field but `elevation`.
 */
export type Shadow = { color: string; opacity: number; blur: number; x: number; y: number; elevation: number }

const lightShadows: Record<ShadowLevel, Shadow> = {
  1: { color: '#0E1A2B', opacity: 0.06, blur: 10, x: 0, y: 3, elevation: 2 },
  2: { color: '#0E1A2B', opacity: 0.1, blur: 20, x: 0, y: 8, elevation: 5 },
  3: { color: '#0E1A2B', opacity: 0.14, blur: 32, x: 0, y: 14, elevation: 10 },
}

const darkShadows: Record<ShadowLevel, Shadow> = {
  1: { color: '#000', opacity: 0.4, blur: 6, x: 0, y: 2, elevation: 2 },
  2: { color: '#000', opacity: 0.4, blur: 12, x: 0, y: 4, elevation: 6 },
  3: { color: '#000', opacity: 0.4, blur: 18, x: 0, y: 6, elevation: 12 },
}

/**
 * Any scheme other than 'dark' gets the light shadows.
 */
export const shadow = (scheme: string, level: ShadowLevel) =>
  (scheme === 'dark' ? darkShadows : lightShadows)[level]

/** A lasting avatar colour for whoever has chosen none. */
export function colorForId(id: string): string {
  // Adds up the UTF-16 codes, so ids made of the same characters in another order share a colour.
  let sum = 0
  for (let i = 0; i < id.length; i++) sum += id.charCodeAt(i)
  // The sum is never negative, so the remainder is always a valid index, and 0 for an empty id.
  // The `!` only tells the type checker so.
  return avatarColors[sum % avatarColors.length]!
}

/** Red, green and blue of `#abc` or `#aabbcc`; null for any other form. */
export function channels(color: string): [number, number, number] | null {
  // Kept apart from `parts` because it also tells below whether the digits need doubling.
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(color)
  const parts = short ?? /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)
  if (!parts) return null
  // The first part is the whole match and is skipped. `#abc` becomes aa, bb and cc, which is 170,
  // 187 and 204.
  const [, red = '', green = '', blue = ''] = parts.map(part => (short ? part + part : part))
  return [Number.parseInt(red, 16), Number.parseInt(green, 16), Number.parseInt(blue, 16)]
}

/** A `#` colour at an opacity; any other colour comes back as it is. */
export function withAlpha(color: string, alpha: number): string {
  const rgb = channels(color.trim())
  // `alpha` replaces nothing in a colour that is not hex: `rgba(1,2,3,0.4)` at 0.5 stays at 0.4.
  return rgb ? `rgba(${rgb.join(',')},${alpha})` : color.trim()
}

export type NameColor = { light: string; dark: string; onFill: string }

/** People store the index, so the order never changes. */
export const NAME_COLORS: readonly NameColor[] = [
  { light: '#CF3434', dark: '#FF7A70', onFill: '#FFC6C0' },
  { light: '#C2570A', dark: '#FFA157', onFill: '#FFCB94' },
  { light: '#946600', dark: '#F2C14E', onFill: '#FFE58A' },
  { light: '#23853D', dark: '#6FD98A', onFill: '#A8F0BC' },
  { light: '#0B7F75', dark: '#4FD6C6', onFill: '#9FF0E3' },
  { light: '#0679A3', dark: '#5CCBF2', onFill: '#A6E6FF' },
  { light: '#1F64D6', dark: '#7AAEFF', onFill: '#B8D3FF' },
  { light: '#7444D9', dark: '#B394FF', onFill: '#DACCFF' },
  { light: '#C2347C', dark: '#FF7DB8', onFill: '#FFBEDD' },
]

/**
 * Lets through whole numbers from 0 to 8. Texts such as '3' are refused rather than converted, and
 * isInteger also stops NaN and fractions.
 */
export const validNameColor = (value: unknown): number | null =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value < NAME_COLORS.length
    ? value
    : null

export function nameTone(
  index: number | null | undefined,
  scheme: string,
  onFill = false,
): string | undefined {
  // A missing index becomes -1, which no entry has, so it ends like an index out of range:
  // undefined. `??` leaves 0 alone, as that is the first colour.
  const tone = NAME_COLORS[index ?? -1]
  if (!tone) return undefined
  // On a filled background the scheme no longer matters.
  if (onFill) return tone.onFill
  return scheme === 'dark' ? tone.dark : tone.light
}
