/*
 * Draws the pinned stickers as a row of still pictures, each with a button to take it off. The
 * list belongs to the caller, and a press only reports a place in it.
 */
import { useI18n } from '@/i18n/i18n'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './above.module.css'

/**
 * `at` counts from 0 in `ids`. The place and not the id is passed, and is the key too, so with the
 * same sticker pinned twice only the pressed one goes.
 */
type Props = { ids: readonly string[]; edge: number; onRemove: (at: number) => void }

/** The stickers that go out with the text that is being written. */
export function PinnedStickers({ ids, edge, onRemove }: Props) {
  const { common } = useI18n().text
  return (
    <TabStop
      className={css.row}
      style={{ paddingInline: edge }}
      // The text keeps the focus.
      onMouseDown={event => event.preventDefault()}
    >
      {ids.map((id, at) => (
        <div key={at} className={css.pinned}>
          <StickerImage id={id} play={false} className={css.pinnedPicture} />
          <Pressable
            className={css.unpin}
            hitSlop={8}
            accessibilityLabel={common.remove}
            onPress={() => onRemove(at)}
          >
            <Icon name="close" size={14} />
          </Pressable>
        </div>
      ))}
    </TabStop>
  )
}
