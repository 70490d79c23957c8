import { useI18n } from '@/i18n/i18n'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import type { PickerPlace } from '@/ui/stickers/recent'
import css from './stickers.module.css'

const MODES = ['emoji', 'stickers'] as const
export type Mode = (typeof MODES)[number]

type Props = { mode: PickerPlace['mode']; onMode: (mode: Mode) => void; onClose: () => void }

/** The head of whatever offers emoji and stickers. */
export function Modes({ mode, onMode, onClose }: Props) {
  const { common, reactionPicker } = useI18n().text
  return (
    <div className={css.head}>
      <TabStop role="tablist" className={css.modes}>
        {MODES.map(each => (
          <Pressable
            key={each}
            className={css.mode}
            accessibilityRole="tab"
            aria-selected={each === mode}
            onPress={() => onMode(each)}
          >
            {reactionPicker[each]}
          </Pressable>
        ))}
      </TabStop>
      <Pressable className={css.done} accessibilityLabel={common.cancel} onPress={() => onClose()}>
        {common.done}
      </Pressable>
    </div>
  )
}
