/*
 * Describes three icon moves as data and hands each to `MovingIcon`, which draws the layers and
 * plays the poses. They all follow `pulse`, so `way` climbs to 1 and returns to 0, and a move ends
 * as it began.
 */
import { between, HALF, type Move, MovingIcon, type MovingIconProps, pulse } from './moving-icon'

const Rays = ({ at }: { at: readonly number[] }) =>
  at.map(turn => <path key={turn} d="M12 4V2" transform={`rotate(${turn} 12 12)`} />)

const sun: Move = {
  course: pulse,
  ms: 1400,
  // The sun turns half round and back. Its scale peaks at way 0.5, so it swells twice: once going
  // out, once returning.
  whole: way => ({ transform: `rotate(${180 * way}deg) scale(${between(way, HALF, [1, 1.15, 1])})` }),
  layers: [
    { drawing: <circle cx="12" cy="12" r="4" /> },
    { drawing: <Rays at={[0, 45, 90, 135, 180, 225, 270, 315]} /> },
  ],
}

const moon: Move = {
  course: pulse,
  ms: 600,
  whole: way => ({ transform: `rotate(${-20 * way}deg) scale(${1 + 0.1 * way})` }),
  layers: [{ drawing: <path d="M20.5 14.5A9 9 0 1 1 9.5 3.5a7.2 7.2 0 0 0 11 11Z" /> }],
}

const cloudedSun: Move = {
  course: pulse,
  ms: 1000,
  layers: [
    {
      drawing: (
        <>
          <path d="M8.1 11.2a4 4 0 1 1 7.2 3.1" />
          <Rays at={[0, 45, 90, 315]} />
        </>
      ),
      pose: way => ({ opacity: 0.45 + 0.55 * way }),
    },
    {
      drawing: <path d="M7 22h6a3 3 0 0 0 0-6h-1.1A5 5 0 1 0 7 22Z" />,
      pose: way => {
        // The resting style is the pose at 0, so the cloud rests one unit up and left, not at its
        // drawn place.
        const shift = between(way, HALF, [-1, 1, -1])
        return { transform: `translate(${shift}px, ${shift}px)` }
      },
    },
  ],
}

export const SunIcon = (props: MovingIconProps) => <MovingIcon {...props} move={sun} />
export const MoonIcon = (props: MovingIconProps) => <MovingIcon {...props} move={moon} />
export const CloudSunIcon = (props: MovingIconProps) => <MovingIcon {...props} move={cloudedSun} />
