/*
 * Holds the user's choice of look, keeps it in storage and works out colours and night hours from
 * it. On import the record is restored field by field into one store, which the hooks and getters
 * read. Changes, resets and records written elsewhere all pass through `change`, so the motion
 * switch and the store stay in step. The preset tables are fixed, and the choice refers to them by
 * id.
 */
import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { createStore, useStore } from '@/lib/store'
import { setAppMotionOff } from './motion'
import type { SceneId, Scheme } from './tokens'

export type Appearance = {
  theme: string
  /** Null: the theme's own. */
  accent: string | null
  /** The dark colours of the plain themes. */
  night: 'navy' | 'black'
  /** Local hours at which the night begins and ends. */
  nightFrom: number
  /**
   * The first hour that is no longer night; it may be smaller than `nightFrom`, and the night then
   * runs past midnight.
   */
  nightTo: number
  /**
   * In pixels or not, a size survives a restart only if it is listed in TEXT_SIZES; the same holds
   * for the radius and BUBBLE_RADII.
   */
  textSize: number
  bubbleRadius: number
  animations: boolean
  gifAutoplay: boolean
  stickerSound: boolean
  /** A tap at the edge of an album's photo turns to the next one. */
  tapFlip: boolean
}

/** What decides about colours. */
export type Colouring = Pick<Appearance, 'theme' | 'accent' | 'night'>

export type AccentPreset = {
  id: string
  light: string
  dark: string
  /** Own bubbles, and the swatch in the picker. */
  bubble: string
  /** Where the brand gradient starts. */
  glow: Record<Scheme, string>
}

/**
 * `accent` is the id of a preset in ACCENTS, used while the user has chosen none; `blobs` always
 * holds three colours.
 */
export type ThemePreset = {
  id: string
  accent: string
  blobs: readonly [string, string, string]
  /** Plain white or, with `dark`, plain black. */
  clean?: true
  dark?: true
  scene?: SceneId
  /** A scene in daylight. */
  light?: true
}

/**
 * A stored size must equal one of these steps. Taking a step out sends those who chose it back to
 * the default of 16.
 */
export const TEXT_SIZES: readonly number[] = [13, 14, 15, 16, 17, 18, 20, 22]
export const BUBBLE_RADII: readonly number[] = [6, 10, 14, 18, 22]

/**
 * Also the fallback for single damaged fields, so the size and radius given here should stay among
 * the steps above.
 */
export const DEFAULT_APPEARANCE: Appearance = {
  theme: 'velmo',
  accent: null,
  night: 'navy',
  nightFrom: 22,
  nightTo: 7,
  textSize: 16,
  bubbleRadius: 18,
  animations: true,
  gifAutoplay: true,
  stickerSound: false,
  tapFlip: false,
}

/**
 * The last two colours are folded into `glow`, so the order of arguments matters: six strings in a
 * row give the type checker nothing to tell them apart by.
 */
const accent = (
  id: string,
  light: string,
  dark: string,
  bubble: string,
  glowLight: string,
  glowDark: string,
): AccentPreset => ({ id, light, dark, bubble, glow: { light: glowLight, dark: glowDark } })

/**
 * The first entry stands in for an unknown id, so it has to stay first. Ids are written to
 * storage: renaming one makes older records lose that accent.
 */
export const ACCENTS: readonly AccentPreset[] = [
  accent('velmo', '#1B6EF3', '#3B85FF', '#2B4EFF', '#2AC4F4', '#31C8F7'),
  accent('sky', '#0870B8', '#2A8FE0', '#0A6FC4', '#35C2F2', '#48C3F5'),
  accent('mint', '#0A7D57', '#16A374', '#0B7A55', '#2FCF96', '#3FD9A2'),
  accent('violet', '#5B3DF0', '#8A74FF', '#5B3DF0', '#A08BFF', '#B3A5FF'),
  accent('rose', '#C2255C', '#E8508A', '#C2255C', '#FF7FAE', '#FF8FB8'),
  accent('sunset', '#C2410C', '#E8672A', '#C8410E', '#FF9A4D', '#FFA25A'),
  accent('graphite', '#3E4C63', '#7A8AA3', '#36445A', '#71819A', '#A9B6C8'),
  accent('stars', '#4B4FD8', '#8C9BFF', '#3A2FA8', '#8C9BFF', '#B9C3FF'),
  accent('pumpkin', '#C2410C', '#EE6A1C', '#C24A0B', '#FFA24C', '#FFB15C'),
  accent('newyear', '#C8102E', '#F0434F', '#B3202C', '#FF8A8A', '#FF9A9A'),
  accent('ocean', '#0B7C76', '#14998F', '#0B7A74', '#4FE3D6', '#5CFFF0'),
  accent('sakura', '#C23C78', '#E35A97', '#C2407C', '#F7A6C8', '#FFB0D2'),
  accent('tangerine', '#D9530B', '#F07A26', '#C64A0A', '#FFB25C', '#FFBE6E'),
]

const VELMO_BLOBS = ['#2B4EFF', '#16C79A', '#FFB443'] as const

/**
 * The first entry is the fallback for unknown ids. Merged themes must stay in this table, because
 * `restore` reads their accent and `blobsOf` their colours.
 */
export const THEMES: readonly ThemePreset[] = [
  { id: 'velmo', accent: 'velmo', blobs: VELMO_BLOBS },
  { id: 'white', accent: 'velmo', blobs: VELMO_BLOBS, clean: true },
  { id: 'black', accent: 'velmo', blobs: VELMO_BLOBS, clean: true, dark: true },
  { id: 'sky', accent: 'sky', blobs: ['#1B8FE8', '#48D1F5', '#A7E3FF'] },
  { id: 'mint', accent: 'mint', blobs: ['#10B981', '#7BE0B8', '#FFD166'] },
  { id: 'violet', accent: 'violet', blobs: ['#6A4CFF', '#FF7EB3', '#9D8CFF'] },
  { id: 'rose', accent: 'rose', blobs: ['#F0508C', '#FFB443', '#C2255C'] },
  { id: 'sunset', accent: 'sunset', blobs: ['#FF7A45', '#FFB443', '#E0457B'] },
  { id: 'graphite', accent: 'graphite', blobs: ['#5B6B82', '#93A1B6', '#2E3A4E'] },
  { id: 'stars', accent: 'stars', blobs: ['#3A2FA8', '#1B3F8F', '#6B4CC8'], scene: 'stars' },
  { id: 'halloween', accent: 'pumpkin', blobs: ['#5B2A86', '#FF7A1A', '#2E1A47'], scene: 'halloween' },
  { id: 'newyear', accent: 'newyear', blobs: ['#1E4E9A', '#F0434F', '#FFD36B'], scene: 'newyear' },
  { id: 'ocean', accent: 'ocean', blobs: ['#17E0D0', '#0B4F7A', '#7FB8FF'], scene: 'ocean' },
  { id: 'sakura', accent: 'sakura', blobs: ['#F7B6CE', '#FFFFFF', '#FBD3E1'], scene: 'sakura', light: true },
  {
    id: 'tangerine',
    accent: 'tangerine',
    blobs: ['#FFB25C', '#FFFFFF', '#FFE2BF'],
    scene: 'tangerine',
    light: true,
  },
]

/** Once themes of their own, now the first theme with an accent: older records still name them. */
export const MERGED_THEMES: readonly string[] = ['sky', 'mint', 'violet', 'rose', 'sunset', 'graphite']

/**
 * Leaves nine of the fifteen themes, in table order.
 */
export const PICKER_THEMES = THEMES.filter(({ id }) => !MERGED_THEMES.includes(id))

export const themeById = (id: string) => THEMES.find(theme => theme.id === id) ?? THEMES[0]!

/**
 * The user's accent wins over the theme's. With theme `halloween` and accent null the id is
 * `pumpkin`; an id that no preset has gives the first one.
 */
export function accentOf(look: Omit<Colouring, 'night'>): AccentPreset {
  const id = look.accent ?? themeById(look.theme).accent
  return ACCENTS.find(preset => preset.id === id) ?? ACCENTS[0]!
}

/**
 * Only the plain `velmo` theme borrows blobs: with accent `mint` it takes those of the merged mint
 * theme. White and black keep their own, and an accent without a merged theme, such as `pumpkin`,
 * leaves the plain ones.
 */
export function blobsOf(look: Omit<Colouring, 'night'>): ThemePreset['blobs'] {
  const theme = themeById(look.theme)
  if (theme.id !== 'velmo' || look.accent === null) return theme.blobs
  const merged = THEMES.find(({ id, accent }) => MERGED_THEMES.includes(id) && accent === look.accent)
  return merged?.blobs ?? theme.blobs
}

/**
 * From 22 to 7 the range wraps, so either side is enough: 23 passes the first test, 6 the second,
 * 7 neither. From 8 to 20 both must hold. Equal hours take the first branch and never match.
 */
export function isNightHour({ nightFrom, nightTo }: Appearance, time = new Date()): boolean {
  const hour = time.getHours()
  if (nightFrom <= nightTo) return nightFrom <= hour && hour < nightTo
  return hour >= nightFrom || hour < nightTo
}

const KEY = 'velmo.appearance'

/**
 * The fields are unknown because the record may come from an older build or be damaged; each is
 * tested before use.
 */
type Stored = { [field in keyof Appearance]?: unknown }

/**
 * Turns down 24, 7.5 and the text '22' alike.
 */
const isHour = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= 23

/**
 * Compares strictly and returns the step itself, so 19 or '16' gives the fallback.
 */
const oneOf = (steps: readonly number[], value: unknown, fallback: number) =>
  steps.find(step => step === value) ?? fallback

/** Every field falls back on its own, so a damaged record costs no more than what is damaged. */
function restore(): Appearance {
  // A list also passes the next check, but it has none of the fields and so ends up as the
  // defaults.
  const stored = storage.getJson<Stored | null>(KEY, null)
  if (typeof stored !== 'object' || stored === null) return DEFAULT_APPEARANCE
  const theme = THEMES.find(({ id }) => id === stored.theme) ?? THEMES[0]!
  // Searching the table, not looking up a property, keeps an id like `constructor` from matching
  // something inherited.
  const accent = ACCENTS.find(({ id }) => id === stored.accent)?.id ?? null
  // A merged theme becomes `velmo` with an accent: `rose` alone gives accent `rose`, while `rose`
  // with `mint` keeps `mint`, since a chosen accent goes first.
  const merged = MERGED_THEMES.includes(theme.id)
  return {
    theme: merged ? 'velmo' : theme.id,
    accent: merged ? (accent ?? theme.accent) : accent,
    night: stored.night === 'black' ? 'black' : 'navy',
    nightFrom: isHour(stored.nightFrom) ? stored.nightFrom : DEFAULT_APPEARANCE.nightFrom,
    nightTo: isHour(stored.nightTo) ? stored.nightTo : DEFAULT_APPEARANCE.nightTo,
    textSize: oneOf(TEXT_SIZES, stored.textSize, DEFAULT_APPEARANCE.textSize),
    bubbleRadius: oneOf(BUBBLE_RADII, stored.bubbleRadius, DEFAULT_APPEARANCE.bubbleRadius),
    animations: stored.animations !== false,
    gifAutoplay: stored.gifAutoplay !== false,
    stickerSound: stored.stickerSound === true,
    tapFlip: stored.tapFlip === true,
  }
}

/**
 * Runs once on import, so the first draw already has the stored look; the motion switch is set
 * from the same value.
 */
const current = createStore(restore())
setAppMotionOff(!current.get().animations)

/**
 * Motion is switched before the store is set, so whoever the store tells finds it up to date.
 * Nothing is written to storage here.
 */
function change(next: Appearance) {
  setAppMotionOff(!next.animations)
  current.set(next)
}

// The record is read and checked again but not written back, so pages do not answer each other's
// changes.
onStoredElsewhere(KEY, () => change(restore()))

export const getAppearance = () => current.get()
export const useAppearance = () => useStore(current)
/** One thing of it: whoever shows only that is drawn only when it changes. */
export const useLook = <Name extends keyof Appearance>(name: Name) => useStore(current, look => look[name])

/**
 * Fields left out of `part` keep their values, and the whole record is written. Values are checked
 * only on restore: a text size of 19 would hold until the next start and then become 16.
 */
export function setAppearance(part: Partial<Appearance>) {
  const next = { ...current.get(), ...part }
  storage.setJson(KEY, next)
  change(next)
}

/**
 * The record is removed, not overwritten with defaults, so the next start takes whatever defaults
 * the code then has.
 */
export function resetAppearance() {
  storage.remove(KEY)
  change(DEFAULT_APPEARANCE)
}
