/*
 * Turns a requested scheme and a person's look into one finished palette. The theme may first
 * overrule the scheme; then a base palette is taken and layers are spread over it, each later one
 * replacing what it names: accent, then either clean surfaces or night and scene surfaces. The
 * plain look skips the layers and gets the shared base object itself, so callers must not change
 * the result.
 */
import { accentOf, blobsOf, type Colouring, type ThemePreset, themeById } from './appearance'
import { channels, type Palette, palettes, type SceneId, type Scheme, withAlpha } from './tokens'

type Surfaces = Pick<Palette, 'bg' | 'surface' | 'surfaceAlt' | 'elevated' | 'bubbleTheirs'>

const surfaces = (
  bg: string,
  surface: string,
  surfaceAlt: string,
  elevated: string,
  bubbleTheirs: string,
): Surfaces => ({ bg, surface, surfaceAlt, elevated, bubbleTheirs })

const CLEAN: Record<Scheme, Surfaces> = {
  light: surfaces('#FFFFFF', '#FFFFFF', '#F1F2F5', '#FFFFFF', '#EFF0F3'),
  dark: surfaces('#000000', '#000000', '#161618', '#121214', '#1C1C1F'),
}

const BLACK_NIGHT = surfaces('#000000', '#0E0F12', '#1A1B1F', '#121317', '#1E2025')

/**
 * A scene without an entry, such as the stars, adds no surfaces and keeps those of BLACK_NIGHT.
 */
const SCENES: Partial<Record<SceneId, Surfaces>> = {
  halloween: surfaces('#0A0710', '#16101E', '#211830', '#1A1324', '#241A33'),
  newyear: surfaces('#06101F', '#0D1A2E', '#16243B', '#111F35', '#1A2A44'),
  ocean: surfaces('#030A12', '#0A1620', '#11202B', '#0D1A24', '#10222C'),
  sakura: surfaces('#FFFFFF', '#FFFFFF', '#F8EEF2', '#FFFFFF', '#F7EDF1'),
  tangerine: surfaces('#FFFFFF', '#FFFFFF', '#FBF1E6', '#FFFFFF', '#FBF0E4'),
}

/** The scheme that a theme insists on, whatever the mode says. */
export function forcedScheme({ scene, light, clean, dark }: ThemePreset): Scheme | null {
  // The scene is asked about first, so its `light` flag decides even if the theme were also marked
  // clean.
  if (scene) return light ? 'light' : 'dark'
  if (clean) return dark ? 'dark' : 'light'
  return null
}

/**
 * Mixes each channel with white; `weight` is the share of the colour. #C2255C at 0.12 gives 248,
 * 229 and 235, hence #F8E5EB. The colour must be one that channels can read, or only a bare #
 * comes out.
 */
function towardWhite(color: string, weight: number): string {
  const mixed = (channels(color) ?? []).map(channel => Math.round(channel * weight + 255 * (1 - weight)))
  return `#${mixed.map(channel => channel.toString(16).padStart(2, '0')).join('')}`.toUpperCase()
}

function accented(scheme: Scheme, color: string) {
  const soft = scheme === 'dark' ? withAlpha(color, 0.16) : towardWhite(color, 0.12)
  return { brand: color, accent: color, brandSoft: soft, accentSoft: soft }
}

/** The colours of a look. The order of the questions counts: a clean theme stays clean in a black night. */
export function buildPalette(requested: Scheme, look: Colouring): Palette {
  const theme = themeById(look.theme)
  const accent = accentOf(look)
  const scheme = forcedScheme(theme) ?? requested
  const base = palettes[scheme]
  // Judged by the scheme in force, not the requested one: a black night changes nothing by day,
  // while a dark scene gets the black surfaces even if the person never chose them.
  const blackNight = scheme === 'dark' && (look.night === 'black' || theme.scene !== undefined)
  if (accent.id === 'velmo' && theme.id === 'velmo' && !blackNight) return base

  const palette: Palette = {
    ...base,
    ...accented(scheme, accent[scheme]),
    brandGradient: [accent.glow[scheme], accent[scheme]],
    bubbleMine: accent.bubble,
    blobs: blobsOf(look),
  }
  // Returns before the night layer is reached. The accent is applied a second time because clean
  // themes in the light scheme take the bubble colour as their brand.
  if (theme.clean)
    return {
      ...palette,
      ...CLEAN[scheme],
      ...accented(scheme, scheme === 'dark' ? accent.dark : accent.bubble),
      brandGradient: [accent.bubble, accent.bubble],
      clean: true,
    }
  const night = blackNight ? BLACK_NIGHT : {}
  // The scene's surfaces come after the night's, so they win where both exist.
  if (theme.scene) return { ...palette, ...night, ...SCENES[theme.scene], scene: theme.scene }
  return { ...palette, ...night }
}
