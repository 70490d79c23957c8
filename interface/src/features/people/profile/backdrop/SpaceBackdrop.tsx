/*
 * Draws an orbit's picture with moving lights over it, or the plain backdrop when the decoration
 * names no known orbit. `SpaceBackdrop` hands the orbit's colours down as CSS variables and puts
 * `Picture` and `Sky`, which ask `useSceneCalm`, inside the context that says whether it is out of
 * sight. Places and loops come from './scenes'.
 */
import { type CSSProperties, useState } from 'react'
import { findOrbit, type OrbitDecoration, type RewardOrbit } from '@/lib/orbits/orbits'
import { useCssLoop } from '@/theme/css-loop'
import { SceneStillContext, useSceneCalm } from '@/theme/motion'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { useOutOfSight } from '@/ui/kit/out-of-sight'
import css from './SpaceBackdrop.module.css'
import { drifting, glow, type Loop, nebulae, shootingStars, sparks, stars } from './scenes'

/** The sky behind somebody who wears an orbit; behind all others the app's own. */
export function SpaceBackdrop({ decoration }: { decoration?: string | null }) {
  const still = useOutOfSight()
  const orbit = findOrbit(decoration)
  if (!orbit) return <Backdrop />
  return (
    <div
      aria-hidden="true"
      className={css.space}
      data-contrast="adorns"
      style={{ '--top': orbit.space[0], '--low': orbit.space[1], '--dot': orbit.dot } as CSSProperties}
    >
      <SceneStillContext value={still}>
        <Picture key={orbit.id} uri={orbit.background.uri} />
        <Sky orbit={orbit} />
      </SceneStillContext>
      <div className={css.shade} />
    </div>
  )
}

const percent = (part: number) => `${100 * part}%`

/**
 * `useCssLoop` is a hook, so each light is a component instead of a call inside `map`. The loop's
 * styles are spread last and win over `style`.
 */
function Moving({ loop, className, style }: { loop: Loop; className?: string; style?: CSSProperties }) {
  return (
    <i className={className} style={{ ...style, ...useCssLoop(loop.frames, loop.durationMs, loop.easing) }} />
  )
}

const Comets = () =>
  shootingStars.map(({ y, loop }) => (
    <Moving key={y} loop={loop} className={css.comet} style={{ top: percent(y) }} />
  ))

/**
 * `x` is the middle of the cloud: at 0.15 with a width of 0.7 it begins about 20% beyond the left
 * edge.
 */
const Nebulae = () =>
  nebulae.map(({ color, x, y, width, loop }) => (
    <Moving
      key={color}
      loop={loop}
      className={css.nebula}
      style={{ color, left: percent(x - width / 2), top: percent(y), width: percent(width) }}
    />
  ))

/**
 * `x` is also the key, so no two sparks may share one.
 */
const Sparks = () =>
  sparks.map(({ x, width, loop }) => (
    <Moving key={x} loop={loop} className={css.spark} style={{ left: percent(x), width, height: width }} />
  ))

/**
 * `Sky` renders what it finds here, so each `look` of a reward needs an entry.
 */
const scenes = { comet: Comets, builder: Comets, constellation: Nebulae, crown: Sparks }

function Picture({ uri }: { uri: string }) {
  // When calm, null takes the place of the frames, as the hook itself can't be left out.
  const drift = useCssLoop(useSceneCalm() ? null : drifting.frames, drifting.durationMs, drifting.easing)
  // False becomes undefined in `data-here`, since React would write the attribute out as "false"
  // and a selector for its presence would match.
  const [here, arrive] = useState(false)
  return (
    <img
      className={css.picture}
      data-here={here || undefined}
      style={drift}
      src={uri}
      alt=""
      onLoad={() => arrive(true)}
    />
  )
}

/** What moves: only rewards have it, and nothing of it stands there at rest. */
function Sky({ orbit }: { orbit: OrbitDecoration | RewardOrbit }) {
  const calm = useSceneCalm()
  if (calm || !('look' in orbit)) return null
  const Scene = scenes[orbit.look]
  return (
    <>
      <Moving loop={glow} className={css.glow} />
      {stars.map(({ x, y, radius, loop }) => (
        <Moving
          key={x}
          loop={loop}
          className={css.star}
          style={{ left: percent(x), top: percent(y), '--radius': `${radius}px` } as CSSProperties}
        />
      ))}
      <Scene />
    </>
  )
}
