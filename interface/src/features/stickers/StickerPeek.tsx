/*
 * Shows a message's stickers large in a modal, one page each, with the message's text beneath.
 * StickerPeek decides whether the modal is visible and whether the text is guarded. Pages lays the
 * stickers in a row that scrolls sideways and works out the current page from the scroll offset,
 * which the dots then mark.
 */
import { type CSSProperties, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { Glass } from '@/ui/backdrop/Glass'
import { ProtectedTexts } from '@/ui/chat/Protected'
import { AppModal } from '@/ui/kit/AppModal'
import { Pressable } from '@/ui/kit/Pressable'
import { SheetBackdrop } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import { StickerImage } from '@/ui/stickers/StickerImage'
import { useGuardedTexts } from '@/ui/text/guarded'
import { RichText } from '@/ui/text/RichText'
import { hasPack } from './packs'
import css from './stickers.module.css'

type Props = {
  /** Null: closed. */
  stickers: readonly string[] | null
  /**
   * A body of nothing but spaces shows no text at all.
   */
  body: string
  onClose: () => void
  /**
   * Gets the id of the pressed sticker. Pages leaves out the press handler where hasPack is false.
   */
  onOpenPack: (stickerId: string) => void
}

/** The stickers of a message one by one, and its text. */
export function StickerPeek({ stickers, body, onClose, onOpenPack }: Props) {
  const { chat } = useI18n().text
  // Read from the surrounding context and handed on to the body alone: the stickers stay outside
  // ProtectedTexts.
  const guarded = useGuardedTexts()
  // An empty list counts as closed, just like null, because its length of 0 makes visible false.
  return (
    <AppModal
      visible={Boolean(stickers?.length)}
      transparent
      animationType="fade"
      accessibilityLabel={chat.stickers}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      {stickers && (
        <Glass strong className={css.peek} contentClassName={css.peekContent}>
          <Pages stickers={stickers} onOpenPack={onOpenPack} />
          {body.trim() && (
            <ProtectedTexts on={guarded}>
              <RichText className={css.peekText} body={body} />
            </ProtectedTexts>
          )}
        </Glass>
      )}
    </AppModal>
  )
}

/**
 * The same sticker may occur twice in a message, so the pages and dots are keyed by position and
 * not by id.
 */
function Pages({ stickers, onOpenPack }: { stickers: readonly string[]; onOpenPack: Props['onOpenPack'] }) {
  const { chat } = useI18n().text
  // Leaves 24 pixels on either side of a narrow window: 300 gives a page of 252 and a sticker of
  // 212, while 800 gives the upper limits, 340 and 240.
  const width = Math.min(useWindowSize().width - 48, 340)
  const side = Math.min(width - 40, 240)
  // The offset divided by the page width, rounded: at a width of 340, an offset of 500 is page 1
  // and 520 is page 2. The offset is made positive first because it runs below zero in
  // right-to-left layouts.
  const [page, turn] = useState(0)
  return (
    <>
      <TabStop
        takesFocus
        className={css.pages}
        style={{ width, '--page': `${width}px`, height: side + 40 } as CSSProperties}
        onScroll={({ currentTarget }) => turn(Math.round(Math.abs(currentTarget.scrollLeft) / width))}
      >
        {stickers.map((id, at) => (
          <Pressable
            key={at}
            className={css.page}
            accessibilityLabel={chat.stickers}
            onPress={hasPack(id) ? () => onOpenPack(id) : undefined}
          >
            <StickerImage id={id} play style={{ width: side, height: side }} />
          </Pressable>
        ))}
      </TabStop>
      {stickers.length > 1 && (
        <div className={css.dots}>
          {stickers.map((_, at) => (
            <i key={at} data-here={at === page || undefined} />
          ))}
        </div>
      )}
    </>
  )
}
