import { QUICK_COUNT } from '@/lib/reactions/reactions'

/** Whatever shows messages takes its measures from here and from `metrics.module.css`, so that all line up. */

/** One choice in the row of reactions at a message, and in the row for narrow lanes. */
export const PICKER_CHOICE = 38
export const PICKER_CHOICE_COMPACT = 34
export const PICKER_PAD_Y = 4
const PICKER_GAP = 2
const PICKER_PAD_X = 6

/** The round buttons beside the text field, which is as high as they are. */
export const COMPOSER_SIDE = 40
export const COMPOSER_GAP = 6
export const COMPOSER_ICON = 24
/** From this height on the field scrolls. */
export const COMPOSER_MAX = 148

export const WAVE_BARS = 28
export const WAVE_BAR_WIDTH = 2.5
export const WAVE_GAP = 2
export const WAVE_WIDTH = WAVE_BARS * WAVE_BAR_WIDTH + (WAVE_BARS - 1) * WAVE_GAP

/** Lifts a bubble when its menu opens. */
export const LIFT_SPRING = { damping: 30, stiffness: 300, mass: 1 }

const choice = (compact: boolean) => (compact ? PICKER_CHOICE_COMPACT : PICKER_CHOICE)

/** Room for the quick reactions and two buttons more. */
export const pickerRowWidth = (compact: boolean) =>
  (QUICK_COUNT + 2) * choice(compact) + (QUICK_COUNT + 1) * PICKER_GAP + 2 * PICKER_PAD_X

export const pickerRowHeight = (compact: boolean) => choice(compact) + 2 * PICKER_PAD_Y

/** How far the row of reactions stands in from the left; a lane of width 0 hasn't been measured yet. */
export const pickerIndent = (lane: number, compact: boolean, preferred: number) =>
  lane > 0 ? Math.max(0, Math.min(preferred, lane - pickerRowWidth(compact))) : preferred

/** What an on-screen keyboard covers of the window when it has moved. */
export const keyboardOverlap = ({ endFrame }: { endFrame?: { height: number } }) => endFrame?.height ?? 0
