/*
 * Draws a still starry sky and a moon, with bats that fly across and pumpkins whose faces glow.
 * Two tables hold the sizes in `--s` units, and the scene turns their rows into bats and pumpkins.
 * Both take their movement from `useSceneLoop`, which passes on no frames while the scene is calm,
 * so each also has a resting look.
 */
import type { CSSProperties } from 'react'
import { pct } from '@/theme/css-loop'
import styles from './HalloweenScene.module.css'
import { useSceneLoop } from './scene-loop'
import { STARS, starRadius } from './star-field'

/**
 * Wait and flight together make one period, so the bats repeat after 16, 26 and 37 seconds. `top`
 * is also the React key and must differ between rows.
 */
const BATS = [
  { top: 150, size: 44, flightMs: 16_000, waitMs: 0 },
  { top: 250, size: 30, flightMs: 21_000, waitMs: 5_000 },
  { top: 110, size: 24, flightMs: 26_000, waitMs: 11_000 },
]

const PUMPKINS: { size: number; tilt: number; place: CSSProperties }[] = [
  { size: 86, tilt: -8, place: { left: 'calc(-14 * var(--s))', bottom: 'calc(120 * var(--s))' } },
  { size: 64, tilt: 10, place: { right: 'calc(-10 * var(--s))', top: '46%' } },
  { size: 52, tilt: -4, place: { right: 'calc(40 * var(--s))', bottom: 'calc(40 * var(--s))' } },
]

const FLAP = {
  '0%': { transform: 'scaleY(1)' },
  '50%': { transform: 'scaleY(0.45)' },
  '100%': { transform: 'scaleY(1)' },
}
const GLOW = { '0%': { opacity: 1 }, '45%': { opacity: 0.55 }, '100%': { opacity: 1 } }

/** Waits out of sight, then crosses from right to left. A wide window must not see it wait. */
function Bat({ top, size, flightMs, waitMs }: (typeof BATS)[number]) {
  const away = { transform: 'translateX(max(500px, 100%))' }
  // The wait is a share of the loop: the second bat stays away for 5000 / 26000, about the first
  // 19%, and flies for the rest.
  const flight = {
    '0%': away,
    [pct(waitMs / (waitMs + flightMs))]: away,
    '100%': { transform: 'translateX(-100px)' },
  }
  const fly = useSceneLoop(flight, waitMs + flightMs)
  const flap = useSceneLoop(FLAP, 440, 'ease-in-out')
  // Flight and flapping are both transforms, so they need two elements: on one, the later would
  // replace the earlier. Without a loop the bat rests at 80px.
  return (
    <div
      className={styles.band}
      style={{ top: `calc(${top} * var(--s))`, ...(fly ?? { transform: 'translateX(80px)' }) }}
    >
      <div className={styles.bat} style={{ width: `calc(${size} * var(--s))`, ...flap }} />
    </div>
  )
}

/**
 * The tilt sits on the outer element and the loop changes only the opacity of the face, so a calm
 * pumpkin keeps its tilt and is fully lit.
 */
function Pumpkin({ size, tilt, place }: (typeof PUMPKINS)[number]) {
  const glow = useSceneLoop(GLOW, 2000, 'ease-in-out')
  return (
    <div
      className={styles.pumpkin}
      style={{ ...place, width: `calc(${size} * var(--s))`, transform: `rotate(${tilt}deg)` }}
    >
      <div className={styles.face} style={glow} />
    </div>
  )
}

/** A night with moon, bats and pumpkins. */
export function HalloweenScene({ scale }: { scale: number }) {
  // Taking every third star leaves 37 of the 110, and 0.6 squeezes them into the upper 60% of the
  // sky.
  return (
    <>
      <svg aria-hidden="true" width="100%" height="100%" style={{ position: 'absolute' }}>
        {STARS.filter((_, i) => i % 3 === 0).map(({ x, y, r, a }) => (
          <circle
            key={x}
            cx={`${x}%`}
            cy={`${0.6 * y}%`}
            r={starRadius(r, scale)}
            fill="#FFFFFF"
            opacity={0.6 * a}
          />
        ))}
      </svg>
      <div className={styles.moon} />
      {BATS.map(bat => (
        <Bat key={bat.top} {...bat} />
      ))}
      {PUMPKINS.map(pumpkin => (
        <Pumpkin key={pumpkin.size} {...pumpkin} />
      ))}
    </>
  )
}
