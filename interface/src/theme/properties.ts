import type { CSSProperties } from 'react'
import type { Appearance } from './appearance'
import {
  fonts,
  type Palette,
  radius,
  type ShadowLevel,
  shadow,
  spacing,
  type TextStyle,
  type,
  withAlpha,
} from './tokens'

/** Fits as an element's `style`. */
type Properties = CSSProperties & Record<`--${string}`, string>

const kebab = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)

/** The interface font may fail to load, and the page must not fall back to a serif. */
const family = (font: keyof typeof fonts) => `${fonts[font]}, system-ui, sans-serif`

/** Sizes, fonts and text styles: the same for every palette. */
export function tokenProperties(): Properties {
  const all: Properties = {}
  for (const [name, size] of Object.entries(spacing)) all[`--space-${name}`] = `${size}px`
  for (const [name, size] of Object.entries(radius)) all[`--radius-${name}`] = `${size}px`
  for (const name of Object.keys(fonts)) all[`--font-${name}`] = family(name as keyof typeof fonts)
  for (const [name, style] of Object.entries<TextStyle>(type)) {
    all[`--type-${kebab(name)}`] = `${style.size}px/${style.lineHeight}px ${family(style.font)}`
    if (style.letterSpacing) all[`--type-${kebab(name)}-spacing`] = `${style.letterSpacing}px`
  }
  return all
}

/** How the person wants messages: their text and their corners. */
export const messageProperties = ({ textSize, bubbleRadius }: Appearance): Properties => ({
  '--type-message': `${textSize}px/${Math.round(1.375 * textSize)}px ${family('regular')}`,
  '--bubble-radius': `${bubbleRadius}px`,
})

function boxShadow(scheme: string, level: ShadowLevel) {
  const { x, y, blur, color, opacity } = shadow(scheme, level)
  return `${x}px ${y}px ${blur}px ${withAlpha(color, opacity)}`
}

/** Frosted panels: their fill, rim, blur and shadows. */
function glassProperties({ scheme, clean, line }: Palette): Properties {
  if (scheme === 'dark')
    return {
      '--glass': 'rgba(22,27,38,0.55)',
      '--glass-strong': 'rgba(22,27,38,0.72)',
      '--glass-rim': 'rgba(255,255,255,0.14)',
      '--glass-blur': '8px',
      '--glass-shadow': '0 10px 24px rgba(0,0,0,0.45)',
      '--glass-shadow-soft': '0 1px 6px rgba(0,0,0,0.3)',
    }
  return {
    '--glass': clean ? 'rgba(241,242,245,0.88)' : 'rgba(255,255,255,0.5)',
    '--glass-strong': clean ? 'rgba(241,242,245,0.94)' : 'rgba(255,255,255,0.68)',
    '--glass-rim': clean ? line : 'rgba(255,255,255,0.85)',
    '--glass-blur': '11px',
    '--glass-shadow': '0 10px 24px rgba(14,26,43,0.12)',
    '--glass-shadow-soft': '0 1px 6px rgba(14,26,43,0.05)',
  }
}

/** A palette for the root element, or as the `style` of any element that shows another one. */
export function paletteProperties(palette: Palette): Properties {
  const { clean = false, scene = 'none', ...colors } = palette
  const all: Properties = { '--clean': String(clean), '--scene': scene, ...glassProperties(palette) }
  for (const [name, value] of Object.entries(colors)) {
    if (typeof value === 'string') all[`--${kebab(name)}`] = value
    else
      value.forEach((color, i) => {
        all[`--${kebab(name)}-${i + 1}`] = color
      })
  }
  for (const level of [1, 2, 3] as const) all[`--shadow-${level}`] = boxShadow(colors.scheme, level)
  return all
}
