/*
 * Offers a row of stickers that match an emoji, the person's own before those of the catalogue,
 * and draws nothing when none match. What a press does depends on whether there are words to go
 * with: it attaches the sticker if so, and sends it otherwise.
 */
import { useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import { stickersForEmoji } from '@/lib/stickers/catalogue'
import { myStickersForEmoji, useMyStickers } from '@/providers/messenger/stickers'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './above.module.css'

type Props = {
  emoji: string
  /** There are words before it: the stickers go with them. */
  attaches: boolean
  /**
   * Pixels of padding at both ends of the row.
   */
  edge: number
  onSend: (stickerId: string) => void
  /**
   * Also what a long press does while a plain press sends. When a press already attaches, there is
   * no long press.
   */
  onAttach: (stickerId: string) => void
}

/** Stickers for the emoji that was typed last. */
export function Suggestions({ emoji, attaches, edge, onSend, onAttach }: Props) {
  const { chat } = useI18n().text
  const { list, packs } = useMyStickers()
  // The two lists are joined without removing duplicates, so an id can come up twice; the keys
  // below add the position to stay unique.
  const found = useMemo(
    () => [...myStickersForEmoji(emoji, { list, packs }), ...stickersForEmoji(emoji)],
    [emoji, list, packs],
  )
  if (!found.length) return null
  return (
    <TabStop
      className={css.row}
      style={{ paddingInline: edge }}
      // The text keeps the focus.
      onMouseDown={event => event.preventDefault()}
    >
      {found.map(({ id }, at) => (
        <Pressable
          key={`${id} ${at}`}
          className={css.suggested}
          accessibilityLabel={emoji}
          aria-description={attaches ? chat.stickerAttachHint : chat.stickerSuggestHint}
          onPress={() => (attaches ? onAttach : onSend)(id)}
          delayLongPress={350}
          onLongPress={attaches ? undefined : () => onAttach(id)}
        >
          <StickerImage id={id} className={css.suggestedPicture} otherwise={emoji} lazy />
        </Pressable>
      ))}
    </TabStop>
  )
}
