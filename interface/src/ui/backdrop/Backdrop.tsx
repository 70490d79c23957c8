import { type ComponentType, lazy, memo, Suspense, useContext } from 'react'
import { SceneStillContext } from '@/theme/motion'
import { usePalette } from '@/theme/provider'
import type { Palette, SceneId } from '@/theme/tokens'
import { useOutOfSight } from '@/ui/kit/out-of-sight'
import styles from './Backdrop.module.css'
import { groundOf, sceneUnits } from './grounds'

type Scene = ComponentType<{ scale: number }>

/** A scene that can't be loaded leaves its ground standing. */
const scene = (load: () => Promise<Scene>) =>
  lazy(() =>
    load().then(
      found => ({ default: found }),
      () => ({ default: (() => null) as Scene }),
    ),
  )

const scenes: Record<SceneId, Scene> = {
  stars: scene(async () => (await import('./StarsScene')).StarsScene),
  halloween: scene(async () => (await import('./HalloweenScene')).HalloweenScene),
  newyear: scene(async () => (await import('./NewYearScene')).NewYearScene),
  ocean: scene(async () => (await import('./OceanScene')).OceanScene),
  sakura: scene(async () => (await import('./SakuraScene')).SakuraScene),
  tangerine: scene(async () => (await import('./TangerineScene')).TangerineScene),
}

type Props = {
  /** Another palette than the page's own. */
  palette?: Palette
  /** Small previews draw everything smaller. */
  scale?: number
}

/** The themed picture behind a screen. It lies under all else in its parent, which needs `isolation: isolate`. */
export const Backdrop = memo(function Backdrop({ palette: given, scale = 1 }: Props) {
  const own = usePalette()
  const palette = given ?? own
  const rests = useContext(SceneStillContext)
  const still = useOutOfSight() || rests
  const Scene = palette.clean || !palette.scene ? null : scenes[palette.scene]
  return (
    <div
      aria-hidden="true"
      className={styles.backdrop}
      data-contrast="adorns"
      style={{ ...sceneUnits(scale), background: groundOf(palette) }}
    >
      <SceneStillContext value={still}>
        <Suspense>{Scene && <Scene scale={scale} />}</Suspense>
      </SceneStillContext>
    </div>
  )
})
