/*
 * Draws the tabs for the kinds of things to pick and the button that ends picking, while the
 * chosen mode stays with the caller.
 */
import { useI18n } from '@/i18n/i18n'
import { Pressable } from '@/ui/kit/Pressable'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import type { PickerPlace } from '@/ui/stickers/recent'
import css from './stickers.module.css'

export type Mode = PickerPlace['mode']

type Props = {
  mode: Mode
  /** GIFs can be chosen too. */
  withGifs?: boolean
  onMode: (mode: Mode) => void
  onClose: () => void
}

/** The head of whatever offers emoji and stickers. */
export function Modes({ mode, withGifs, onMode, onClose }: Props) {
  const { common, reactionPicker } = useI18n().text
  // Each mode is also the name of its label in `reactionPicker`, so a new mode needs a text of
  // that name.
  const modes: Mode[] = ['emoji', 'stickers', ...(withGifs ? (['gifs'] as const) : [])]
  return (
    <div className={css.head}>
      <SegmentTabs
        tabs={modes.map(key => ({ key, label: reactionPicker[key] }))}
        chosen={mode}
        onChoose={onMode}
      />
      <Pressable className={css.done} onPress={() => onClose()}>
        {common.done}
      </Pressable>
    </div>
  )
}
