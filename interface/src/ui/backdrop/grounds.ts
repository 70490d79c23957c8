/*
 * Builds the CSS for a backdrop: the custom properties that scenes measure with, and the
 * background that stands under them. `groundOf` picks a flat colour, the layers of a scene or the
 * blobs of a plain palette, and joins them into one `background` value. The glows refer to the
 * units of `sceneUnits`, so both results must be set where those units apply.
 */
import { type Palette, type SceneId, withAlpha } from '@/theme/tokens'

/**
 * The lengths that a backdrop grows by, each one unit long: `--b` shrinks freely, `--s` stops at a size that
 * can still be seen, and `--z` makes scenes larger in a wide window.
 */
export function sceneUnits(scale: number): Record<string, string> {
  // A preview at 0.28 gets `--b` 0.28px but `--s` and `--z` 0.3px, and a fall of 270px. At full
  // size a window 390px wide gives a `--z` of 1.3px, which stops growing at 520px.
  const s = Math.max(scale, 0.3)
  const full = scale >= 0.9
  return {
    '--b': `${scale}px`,
    '--s': `${s}px`,
    '--z': full ? 'calc(min(100vw, 520px) / 300)' : `${s}px`,
    '--fall': full ? 'calc(100vh + 60px)' : `${900 * s}px`,
  }
}

type Glow = {
  color: string
  alpha: number
  size: number
  left?: number
  right?: number
  top?: number
  bottom?: number
}

/** A soft round light as a background layer. */
function glow(unit: '--b' | '--s' | '--z', { color, alpha, size, left, right, top, bottom }: Glow): string {
  // A side that is left out hands over to its opposite: without `left` the light is placed from
  // the right, and without both it sits at 0. Negative lengths push it partly out of view.
  const length = (units: number) => `calc(${units} * var(${unit}))`
  const x = left === undefined ? `right ${length(right ?? 0)}` : `left ${length(left)}`
  const y = top === undefined ? `bottom ${length(bottom ?? 0)}` : `top ${length(top)}`
  const stops = [withAlpha(color, alpha), `${withAlpha(color, 0.4 * alpha)} 55%`, withAlpha(color, 0)]
  return `radial-gradient(closest-side, ${stops.join(', ')}) ${x} ${y} / ${length(size)} ${length(size)} no-repeat`
}

/**
 * Stops may carry their own position; those of `SKY` have none, so its nine colours spread evenly
 * from top to bottom.
 */
const down = (...stops: string[]) => `linear-gradient(${stops.join(', ')})`

const SKY = [
  '#07101A',
  '#08111B',
  '#09131F',
  '#0B1827',
  '#0F1E30',
  '#122439',
  '#14273F',
  '#4A627E',
  '#4C6381',
]

/** Layers from the top one down. */
const grounds: Record<SceneId, (palette: Palette) => string[]> = {
  // CSS accepts a plain colour only in the last layer, so `#000000` must stay at the end.
  stars: ({ blobs }) => [
    glow('--b', { color: blobs[2], alpha: 0.14, size: 340, top: -120, left: 180 }),
    glow('--b', { color: blobs[0], alpha: 0.22, size: 420, top: 520, left: -160 }),
    '#000000',
  ],
  halloween: () => [
    glow('--s', { color: '#FF7A1A', alpha: 0.14, size: 420, top: 620, left: -160 }),
    glow('--s', { color: '#FFE7B0', alpha: 0.18, size: 360, top: -90, right: -120 }),
    down('#1E1033', '#0F0A1A 45%', '#0A0710'),
  ],
  newyear: () => [down(...SKY)],
  sakura: () => [
    glow('--z', { color: '#FBD9E5', alpha: 0.5, size: 320, right: -150, top: -150 }),
    glow('--z', { color: '#F7C2D6', alpha: 0.55, size: 420, left: -180, bottom: -160 }),
    down('#FFFFFF', '#FFFBFC 70%', '#FDEFF4'),
  ],
  tangerine: () => ['#FFFFFF'],
  ocean: () => [
    glow('--z', { color: '#17E0D0', alpha: 0.18, size: 620, left: -160, bottom: -320 }),
    down('#030812', '#031420 70%', '#021018'),
  ],
}

/**
 * A light scheme gets three quarters of the strength: the top blob falls from 0.34 to 0.255. `bg`
 * comes last, as the colour beneath the lights.
 */
function plain({ scheme, bg, blobs: [first, second, third] }: Palette): string[] {
  const k = scheme === 'dark' ? 1 : 0.75
  return [
    glow('--b', { color: third, alpha: 0.16 * k, size: 300, top: 760, left: 160 }),
    glow('--b', { color: first, alpha: 0.24 * k, size: 380, top: 560, left: -140 }),
    glow('--b', { color: second, alpha: 0.3 * k, size: 360, top: 220, left: 190 }),
    glow('--b', { color: first, alpha: 0.34 * k, size: 420, top: -160, left: -120 }),
    bg,
  ]
}

/** What stands there at once, before a scene has loaded. */
export function groundOf(palette: Palette): string {
  // A clean palette wins over its scene, just as `Backdrop` then draws no scene.
  if (palette.clean) return palette.bg
  return (palette.scene ? grounds[palette.scene](palette) : plain(palette)).join(', ')
}
