/*
 * Draws the single pictures that effects are made of. Heart, bill, star and ribbon are inline SVG,
 * while the soft flake, veil, beam, frame and dot are plain elements that get their look from the
 * stylesheet. Where those have colours, `paint` passes them on as custom properties. The ribbon is
 * the only one that computes its outline, from samples of a sine wave.
 */
import { type CSSProperties, useId } from 'react'
import css from './art.module.css'

/**
 * The cast is needed because `CSSProperties` knows no custom properties.
 */
const paint = (color: string, color2?: string) => ({ '--color': color, '--color2': color2 }) as CSSProperties

export const HeartShape = ({ size, color }: { size: number; color: string }) => (
  <svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
    <path
      d="M12 21C8 18 2 13.6 2 8.3 2 5.2 4.3 3.2 7.1 3.2 9.2 3.2 11 4.3 12 6 13 4.3 14.8 3.2 16.9 3.2 19.7 3.2 22 5.2 22 8.3 22 13.6 16 18 12 21Z"
      fill={color}
      stroke="#fff"
      strokeOpacity="0.75"
    />
  </svg>
)

type Box = { width: number; height: number }

const BILL_EDGE = '#2F7D3A'

/**
 * Without a viewBox the units are pixels, so lines keep their thickness at any size. The outer
 * edge is moved in by 0.75, half its stroke, or the svg's border would cut it. Width and height
 * must be above 7, or the inner frame gets a negative size.
 */
export const BillShape = ({ width, height }: Box) => (
  <svg aria-hidden width={width} height={height}>
    <rect
      x="0.75"
      y="0.75"
      width={width - 1.5}
      height={height - 1.5}
      rx="3"
      fill="#69BE6E"
      stroke={BILL_EDGE}
      strokeWidth="1.5"
    />
    <rect
      x="3.5"
      y="3.5"
      width={width - 7}
      height={height - 7}
      rx="2"
      fill="none"
      stroke="#fff"
      strokeOpacity="0.6"
    />
    <circle
      cx={width / 2}
      cy={height / 2}
      r={0.29 * height - 0.6}
      fill="#BCE5B6"
      stroke={BILL_EDGE}
      strokeWidth="1.2"
    />
    {[7.5, width - 7.5].map(x => (
      <circle key={x} cx={x} cy={height / 2} r="2.5" fill={BILL_EDGE} opacity="0.6" />
    ))}
  </svg>
)

/**
 * Each line runs through the middle, so three of them make six arms.
 */
const ARMS = [0, 60, 120]

/** A soft flake, or as a `star` a crystal with six arms. */
export function FlakeShape({ size, star }: { size: number; star: boolean }) {
  if (!star) return <div className={css.flake} />
  // The round ends add half the thickness on each side, which is why the arms are drawn shorter by
  // `thick`: at size 20 a line of 17.4 and two ends of 1.3 fill exactly 20.
  const thick = 0.13 * size
  const arms = (length: number) => {
    const half = length / 2
    return ARMS.map(angle => <line key={angle} x1={-half} x2={half} transform={`rotate(${angle})`} />)
  }
  return (
    <svg
      aria-hidden
      className={css.star}
      width={size}
      height={size}
      viewBox={`${-size / 2} ${-size / 2} ${size} ${size}`}
    >
      <g stroke="#9EC5F0" strokeOpacity="0.35" strokeWidth={thick + 6} strokeLinecap="round">
        {arms(size - thick)}
      </g>
      <g className={css.glow} stroke="#fff" strokeWidth={thick} strokeLinecap="round">
        {arms(size - thick)}
        <circle r={0.16 * size} fill="#fff" stroke="none" />
      </g>
    </svg>
  )
}

const SAMPLES = 10
/** Wide and faint to narrow and bright: width, as a part of the ribbon's height, and opacity. */
const STROKES = [
  [0.7, 0.06],
  [0.52, 0.08],
  [0.36, 0.11],
  [0.22, 0.16],
  [0.1, 0.26],
]

/** One and a half waves across the box. */
function ribbonPath(width: number, height: number, phase: number): string {
  // The wave swings by 0.12 of the height and the widest stroke reaches 0.35 further. Together
  // that is 0.47, less than half the box, so nothing is cut off above or below.
  const points = Array.from({ length: SAMPLES + 1 }, (_, i) => [
    (width * i) / SAMPLES,
    height / 2 + 0.12 * height * Math.sin((i / SAMPLES) * 3 * Math.PI + phase),
  ]) as [number, number][]
  const write = ([x, y]: [number, number]) => `${x.toFixed(1)} ${y.toFixed(1)}`
  // Each inner sample is the control point of a curve that ends halfway to the next one, so
  // neighbouring curves meet without a corner. `i` counts from the slice, hence `i + 2` for the
  // next. At width 100 the first curve bends towards x 10 and ends at 15.
  const curves = points.slice(1, -1).map((point, i) => {
    const [x, y] = points[i + 2]!
    return `Q${write(point)} ${write([(point[0] + x) / 2, (point[1] + y) / 2])}`
  })
  return `M${write(points[0]!)}${curves.join('')}L${write(points.at(-1)!)}`
}

type RibbonProps = Box & { color: string; color2: string; phase: number }

export function RibbonShape({ width, height, color, color2, phase }: RibbonProps) {
  const id = `ribbon${useId().replaceAll(/[^a-z0-9]/gi, '')}`
  const path = ribbonPath(width, height, phase)
  return (
    <svg aria-hidden width={width} height={height}>
      <linearGradient id={id} gradientUnits="userSpaceOnUse" x2={width}>
        <stop stopColor={color} stopOpacity="0" />
        <stop offset="0.25" stopColor={color} stopOpacity="0.9" />
        <stop offset="0.6" stopColor={color2} stopOpacity="0.85" />
        <stop offset="1" stopColor={color2} stopOpacity="0" />
      </linearGradient>
      <g fill="none" stroke={`url(#${id})`} strokeLinecap="round" strokeLinejoin="round">
        {STROKES.map(([part, opacity]) => (
          <path key={part} d={path} strokeWidth={part! * height} opacity={opacity} />
        ))}
      </g>
    </svg>
  )
}

type Colors = { color: string; color2?: string }

export const VeilShape = ({ color, color2 }: Colors) => (
  <div className={css.veil} style={paint(color, color2)} />
)

export const BeamShape = ({ color }: Colors) => <div className={css.beam} style={paint(color)} />

/**
 * With a second colour the attribute is present but empty, for the stylesheet to match; without
 * one React leaves it out.
 */
export const FrameShape = ({ color, color2 }: Colors) => (
  <div className={css.frame} style={paint(color, color2)} data-double={color2 && ''} />
)

export const DotShape = ({ size, color, ring }: { size: number; color: string; ring: boolean }) => (
  <div
    className={`${css.dot} ${ring ? css.ring : ''}`}
    style={{ ...paint(color), '--edge': `${0.08 * size}px` } as CSSProperties}
  />
)
