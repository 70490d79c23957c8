import { type LoopFrames, useCssLoop } from '@/theme/css-loop'
import { useSceneCalm } from '@/theme/motion'

/**
 * A loop that is taken away while the scene stands still: the page would go on running it behind other
 * screens.
 */
export const useSceneLoop = (frames: LoopFrames, durationMs: number, easing?: string) =>
  useCssLoop(useSceneCalm() ? null : frames, durationMs, easing)
