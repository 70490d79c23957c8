/*
 * Describes five more icon moves for `MovingIcon`. Four follow `pulse` and retrace their poses
 * back to rest, while the compass follows `spin` and ends at the height. The move objects live at
 * module level because `MovingIcon` replays when their fields change identity, which objects built
 * during render would cause.
 */
import { between, HALF, type Move, MovingIcon, type MovingIconProps, pulse, spin } from './moving-icon'

const bubbles: Move = {
  course: pulse,
  ms: 600,
  whole: way => ({
    transform: `translate(${between(way, HALF, [0, -1, 1])}px, ${between(way, HALF, [0, -0.5, 0])}px)`,
  }),
  layers: [
    { drawing: <path d="M5 3h8.5a2 2 0 0 1 2 2v5.5a2 2 0 0 1-2 2H7L3 16V5a2 2 0 0 1 2-2Z" /> },
    { drawing: <path d="M19 9a2 2 0 0 1 2 2v10l-3.5-3H11a2 2 0 0 1-2-2" /> },
  ],
}

const HANDSET =
  'M8.6 3.5H5.5a2 2 0 0 0-2 2.2C4.2 13.9 10.1 19.8 18.3 20.5a2 2 0 0 0 2.2-2V15.4a1.5 1.5 0 0 0-1.1-1.45' +
  'l-3.2-.9a1.5 1.5 0 0 0-1.5.4l-1.3 1.35A12 12 0 0 1 9.2 10.6l1.35-1.3a1.5 1.5 0 0 0 .4-1.5l-.9-3.2' +
  'A1.5 1.5 0 0 0 8.6 3.5Z'

const handset: Move = {
  course: pulse,
  ms: 900,
  whole: way => {
    // The handset swings to 18° at way 0.35, to -10° at 0.7 and is upright at 1; on the way back
    // it runs through the same swings in reverse.
    const turn = between(way, [0, 0.35, 0.7, 1], [0, 18, -10, 0])
    return { transform: `rotate(${turn}deg) scale(${between(way, HALF, [1, 1.1, 1])})` }
  },
  layers: [{ drawing: <path d={HANDSET} /> }],
}

const person: Move = {
  course: pulse,
  ms: 1200,
  layers: [
    {
      drawing: <circle cx="12" cy="8" r="5" />,
      // The head is faintest at way 0.4 and the shoulders at 0.6, so the dimming runs down the
      // figure and then up again.
      pose: way => ({ opacity: between(way, [0, 0.4, 1], [1, 0.55, 1]) }),
    },
    {
      drawing: <path d="M20 21a8 8 0 0 0-16 0" />,
      pose: way => ({ opacity: between(way, [0, 0.6, 1], [1, 0.4, 1]) }),
    },
  ],
}

const TEETH = 8
/** The corners of a tooth: degrees from its middle, distance from the hub. */
const TOOTH = [
  [-13, 8],
  [-9, 11],
  [9, 11],
  [13, 8],
] as const

function cogOutline() {
  const corners = Array.from({ length: TEETH }, (_, tooth) =>
    TOOTH.map(([turn, radius]) => {
      // Angles run clockwise from the top, hence sine for x and minus cosine for y. For the first
      // tooth, the corner at -9° and distance 11 becomes "10.28 1.14".
      const angle = ((tooth * 360) / TEETH + turn) * (Math.PI / 180)
      return `${(12 + radius * Math.sin(angle)).toFixed(2)} ${(12 - radius * Math.cos(angle)).toFixed(2)}`
    }),
  )
  // The corners must stay in order of angle, since the path joins them as they come: 8 teeth of 4
  // corners, 32 points, then closed.
  return `M${corners.flat().join('L')}Z`
}

const cog: Move = {
  course: pulse,
  ms: 1600,
  // Half a turn is four teeth of 45°, so at the height the cog looks just as it does at rest.
  whole: way => ({ transform: `rotate(${180 * way}deg)` }),
  layers: [{ drawing: <path d={cogOutline()} /> }, { drawing: <circle cx="12" cy="12" r="3" /> }],
}

const compass: Move = {
  course: spin,
  ms: 1100,
  layers: [
    { drawing: <circle cx="12" cy="12" r="10" /> },
    {
      drawing: <path d="M16.24 7.76 13.4 13.4l-5.64 2.84L10.6 10.6Z" />,
      // `spin` overshoots to about 1.09, so the needle reaches roughly 392° before settling. It
      // ends at 360°, which looks like the resting 0°, so nothing jumps when the animation is
      // over.
      pose: way => ({ transform: `rotate(${360 * way}deg)` }),
    },
  ],
}

export const MessageSquareIcon = (props: MovingIconProps) => <MovingIcon {...props} move={bubbles} />
export const PhoneIcon = (props: MovingIconProps) => <MovingIcon {...props} move={handset} />
export const UserIcon = (props: MovingIconProps) => <MovingIcon {...props} move={person} />
export const SettingsIcon = (props: MovingIconProps) => <MovingIcon {...props} move={cog} />
export const CompassIcon = (props: MovingIconProps) => <MovingIcon {...props} move={compass} />
