import { useI18n } from '@/i18n/i18n'
import { Pressable } from '@/ui/kit/Pressable'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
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
      <SegmentTabs
        tabs={MODES.map(key => ({ key, label: reactionPicker[key] }))}
        chosen={mode as Mode}
        onChoose={onMode}
      />
      <Pressable className={css.done} accessibilityLabel={common.cancel} onPress={() => onClose()}>
        {common.done}
      </Pressable>
    </div>
  )
}
