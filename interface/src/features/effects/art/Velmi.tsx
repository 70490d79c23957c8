/*
 * Draws the mascot as inline SVG, either still or with a separate arm laid over her. Later
 * elements cover earlier ones, so the order matters: gills at the back, then the body, the head
 * and what is on it. The mood decides which eyes she has and whether there is a body. The arm is
 * an svg of its own, marked `data-arm`, so that the effect layer can find it and turn it apart
 * from the rest.
 */
import { useId } from 'react'
import css from './art.module.css'

/** Where her right eye is, from the middle of the drawing, as parts of its size. The other one lies across. */
export const VELMI_EYES = { dx: 0.09, dy: -0.06 }

/**
 * `wave` alone gives no arm: that hangs on the prop of the same name on `VelmiFly`. `laser`
 * differs from it only in the open eyes.
 */
type Mood = 'face' | 'wave' | 'laser'

type Props = { size: number; mood: Mood }

const SKIN_EDGE = '#EE8DB3'

/** Velmi, the mascot. Of her `face` there is only the head. */
export function VelmiArt({ size, mood }: Props) {
  // Two on one page don't share their colours: the first may be hidden.
  const id = `velmi${useId().replaceAll(/[^a-z0-9]/gi, '')}`
  // The head alone is seen through a window 84 units wide instead of 100, so it fills more of the
  // same `size`: at 30 a unit is about 0.36px instead of 0.3px.
  const whole = mood !== 'face'
  const skin = { fill: `url(#${id}skin)`, stroke: SKIN_EDGE }
  return (
    <svg width={size} height={size} viewBox={whole ? '0 0 100 100' : '8 12 84 70'} aria-hidden>
      <linearGradient id={`${id}gills`}>
        <stop stopColor="#6FB8FF" />
        <stop offset="1" stopColor="#FF8FC4" />
      </linearGradient>
      <linearGradient id={`${id}skin`} x2="0" y2="1">
        <stop stopColor="#FFD3E2" />
        <stop offset="1" stopColor="#FFAFCB" />
      </linearGradient>
      {['', 'translate(100) scale(-1 1)'].map(side => (
        <g key={side} transform={side} fill={`url(#${id}gills)`} stroke="#E276A8">
          <ellipse rx="11" ry="5" transform="translate(17 30) rotate(30)" />
          <ellipse rx="11" ry="5" transform="translate(13 42)" />
          <ellipse rx="11" ry="5" transform="translate(17 54) rotate(-30)" />
        </g>
      ))}
      {whole && (
        <>
          <ellipse cx="50" cy="76" rx="17" ry="16" {...skin} strokeWidth="1.4" />
          <ellipse
            rx="5"
            ry="7"
            transform="translate(33 72) rotate(25)"
            fill="#FFB9D1"
            stroke={SKIN_EDGE}
            strokeWidth="1.2"
          />
          <ellipse cx="58" cy="80" rx="6" ry="8" fill="#FFE3EC" opacity="0.7" />
        </>
      )}
      <ellipse cx="50" cy="44" rx="30" ry="25" {...skin} strokeWidth="1.5" />
      <ellipse cx="42" cy="30" rx="9" ry="4" fill="#fff" opacity="0.45" />
      {mood === 'laser' ? <OpenEyes /> : <SmilingEyes />}
      <g fill="#FF7FA8" opacity="0.55">
        <ellipse cx="32" cy="52" rx="5" ry="3" />
        <ellipse cx="68" cy="52" rx="5" ry="3" />
      </g>
      <path
        d="M43 51Q50 61 57 51Z"
        fill="#D9506F"
        stroke="#3A1F33"
        strokeWidth="1.4"
        strokeLinejoin="round"
      />
      <ellipse cx="50" cy="56" rx="3.4" ry="2" fill="#FF9AB3" />
      {whole && (
        <>
          <ellipse
            rx="31"
            ry="7"
            transform="translate(50 78) rotate(-8)"
            fill="none"
            stroke="#FFC53D"
            strokeWidth="3"
          />
          <circle cx="80" cy="74" r="4.2" fill="#FFC53D" stroke="#fff" strokeWidth="1.4" />
        </>
      )}
    </svg>
  )
}

/**
 * Both eyes are one path, mirrored about x = 50: 36 to 46 answers 54 to 64.
 */
const SmilingEyes = () => (
  <path
    d="M36 44Q41 38 46 44M54 44Q59 38 64 44"
    fill="none"
    stroke="#3A1F33"
    strokeWidth="2.6"
    strokeLinecap="round"
  />
)

/**
 * These centres must agree with `VELMI_EYES`: (59 - 50) / 100 is 0.09 and (44 - 50) / 100 is
 * -0.06. The glints are not mirrored but sit up and to the right in both eyes, as from one light.
 */
const OpenEyes = () =>
  [41, 59].map(x => (
    <g key={x}>
      <circle cx={x} cy="44" r="4.2" fill="#3A1F33" />
      <circle cx={x + 1.4} cy="42.6" r="1.5" fill="#fff" />
    </g>
  ))

/** The mascot as she flies; with `wave`, the angle of her arm, she greets. */
export const VelmiFly = ({ wave, ...props }: Props & { wave?: number }) => (
  <>
    <VelmiArt {...props} />
    {wave !== undefined && (
      <svg className={css.arm} data-arm viewBox="0 0 40 40" style={{ rotate: `${wave}deg` }} aria-hidden>
        {[SKIN_EDGE, '#FFB9D1'].map((color, inner) => (
          <path
            key={color}
            d="M20 20Q19 9 23 4"
            fill="none"
            stroke={color}
            strokeWidth={inner ? 8 : 10.5}
            strokeLinecap="round"
          />
        ))}
      </svg>
    )}
  </>
)
