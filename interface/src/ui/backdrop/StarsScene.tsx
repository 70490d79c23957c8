/*
 * Draws a fixed field of dots in one SVG and lays eight sparkling stars over it, each an SVG of
 * its own so that it can fade and shrink alone. Places come from the shared star field; the loop
 * comes from `useSceneLoop`.
 */
import { pct } from '@/theme/css-loop'
import { useSceneLoop } from './scene-loop'
import { STARS, type Star, starRadius, TWINKLES } from './star-field'

const LIT = { opacity: 1, transform: 'scale(1)' }
const DIM = { opacity: 0.25, transform: 'scale(0.775)' }

/** The stars dim in turn and drift out of step. */
function Twinkle({ star, turn, scale }: { star: Star; turn: number; scale: number }) {
  // A later turn only lengthens the lit wait, so no two periods are equal. Turn 0 lasts 3000 ms
  // and is dimmest at 47%; turn 7 waits 4550 of 7550 ms and is dimmest at 79%.
  const wait = 650 * turn
  const whole = wait + 3000
  const frames = { '0%': LIT, [pct(wait / whole)]: LIT, [pct((wait + 1400) / whole)]: DIM, '100%': LIT }
  const loop = useSceneLoop(frames, whole, 'ease-in-out')
  // Below half scale the star stays 7px wide. The negative margin of half a side puts its centre
  // on the given place.
  const side = 14 * Math.max(scale, 0.5)
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 14 14"
      width={side}
      height={side}
      style={{ position: 'absolute', left: `${star.x}%`, top: `${star.y}%`, margin: -side / 2, ...loop }}
    >
      <circle cx="7" cy="7" r="5" fill="#B9C3FF" opacity="0.22" />
      <g fill="#FFFFFF" opacity="0.7">
        <rect x="6.6" y="1" width="0.8" height="12" rx="0.4" />
        <rect x="1" y="6.6" width="12" height="0.8" rx="0.4" />
      </g>
      <circle cx="7" cy="7" r={0.9 * star.r} fill="#FFFFFF" />
    </svg>
  )
}

export function StarsScene({ scale }: { scale: number }) {
  return (
    <>
      <svg aria-hidden="true" width="100%" height="100%" style={{ position: 'absolute' }}>
        {STARS.map(({ x, y, r, a }, i) => (
          <circle key={i} cx={`${x}%`} cy={`${y}%`} r={starRadius(r, scale)} fill="#FFFFFF" opacity={a} />
        ))}
      </svg>
      {TWINKLES.map((star, i) => (
        <Twinkle key={i} star={star} turn={i} scale={scale} />
      ))}
    </>
  )
}
