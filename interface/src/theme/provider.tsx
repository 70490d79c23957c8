/*
 * Decides which scheme is in force and hands the resulting palette to the page in two ways. The
 * mode comes from storage, the look from useAppearance, and useScheme joins them with the system's
 * wish and the hour. The palette built from that is written to the root element as custom
 * properties and also passed down through the context, where useTheme and usePalette read it.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useInsertionEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { appActive } from '@/lib/app-active'
import { onStoredElsewhere, pageKeys, storage } from '@/lib/storage/storage'
import { every } from '@/lib/timers'
import { type Appearance, isNightHour, themeById, useAppearance } from './appearance'
import { paintScrollbars } from './page-style'
import { buildPalette, forcedScheme } from './palette'
import { messageProperties, paletteProperties } from './properties'
import type { Palette, Scheme } from './tokens'

const MODES = ['system', 'light', 'dark', 'schedule'] as const
export type ThemeMode = (typeof MODES)[number]

export type ThemeValue = {
  palette: Palette
  /** The scheme in force. */
  scheme: Scheme
  /** The person's choice. */
  mode: ThemeMode
  setMode(mode: ThemeMode): void
}

const MODE_KEY = 'kiv.theme.mode'
const FIRST_KEY = 'velmo.theme.first'

/** What a new installation may have written before it is asked for its theme. */
const EARLY_KEYS = [MODE_KEY, FIRST_KEY, 'velmo.language', 'velmo.language.chosen', 'kiv.language']

/** New installations start light; older ones keep following the system, as they always did. */
function firstMode(): ThemeMode {
  const known = storedMode()
  if (known) return known
  // Without a list of keys the age of the installation is unknown, so nothing is stored and the
  // question stays open for the next start.
  const keys = pageKeys()
  if (!keys) return 'system'
  // An empty list passes `every` too, so untouched storage counts as new. A single key outside
  // EARLY_KEYS marks an older installation; any key written before this runs must therefore be
  // listed there.
  const mode = keys.every(key => EARLY_KEYS.includes(key)) ? 'light' : 'system'
  storage.set(MODE_KEY, mode)
  storage.set(FIRST_KEY, `${mode} ${new Date().toISOString().slice(0, 10)}`)
  return mode
}

const systemDark = typeof matchMedia === 'undefined' ? null : matchMedia('(prefers-color-scheme: dark)')

function watchSystem(changed: () => void) {
  systemDark?.addEventListener('change', changed)
  return () => systemDark?.removeEventListener('change', changed)
}

/**
 * The hour has no event of its own, so it is looked at each minute and whenever the app's activity
 * changes. A render follows only if the answer of isNightHour flips.
 */
function watchClock(changed: () => void) {
  const stopTimer = every(60_000, changed)
  const stopWatch = appActive.subscribe(changed)
  return () => {
    stopTimer()
    stopWatch()
  }
}

const watchNothing = () => () => {}

function useScheme(mode: ThemeMode, look: Appearance): Scheme {
  const dark = useSyncExternalStore(watchSystem, () => systemDark?.matches ?? false)
  // Both watchers live outside the component: a function made anew in each render would make React
  // subscribe again every time.
  const night = useSyncExternalStore(mode === 'schedule' ? watchClock : watchNothing, () => isNightHour(look))
  const forced = forcedScheme(themeById(look.theme))
  // Comes after the hooks, which must run in the same order in every render.
  if (forced) return forced
  if (mode === 'system') return dark ? 'dark' : 'light'
  if (mode === 'schedule') return night ? 'dark' : 'light'
  return mode
}

/**
 * Stored text that is not one of MODES counts as no choice at all.
 */
const storedMode = () => MODES.find(mode => mode === storage.get(MODE_KEY))

const ThemeContext = createContext<ThemeValue | null>(null)

/** Gives the page its colours: to style sheets as custom properties, to drawn pictures as a palette. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const [mode, keepMode] = useState(firstMode)
  const look = useAppearance()
  const scheme = useScheme(mode, look)
  // The size of the text and the like are custom properties alone: they draw nothing anew.
  const { theme, accent, night } = look
  const palette = useMemo(
    () => buildPalette(scheme, { theme, accent, night }),
    [scheme, theme, accent, night],
  )
  const setMode = useCallback((next: ThemeMode) => {
    keepMode(next)
    storage.set(MODE_KEY, next)
  }, [])

  // Calls keepMode rather than setMode, so a change that came from storage is not written back. If
  // the stored value is gone or unknown, the current mode stays.
  useEffect(() => onStoredElsewhere(MODE_KEY, () => keepMode(mode => storedMode() ?? mode)), [])

  // Insertion effects run before layout effects, so components that measure themselves there
  // already see the new sizes and colours.
  useInsertionEffect(() => {
    const { style } = document.documentElement
    const all = Object.assign(paletteProperties(palette), messageProperties(look))
    for (const [name, value] of Object.entries(all)) style.setProperty(name, value)
  }, [palette, look])
  useInsertionEffect(() => paintScrollbars(palette.text), [palette.text])

  const value = useMemo(() => ({ palette, scheme, mode, setMode }), [palette, scheme, mode, setMode])
  return <ThemeContext value={value}>{children}</ThemeContext>
}

export function useTheme(): ThemeValue {
  const value = useContext(ThemeContext)
  if (!value) throw new Error('useTheme должен вызываться внутри ThemeProvider')
  return value
}

export const usePalette = () => useTheme().palette
