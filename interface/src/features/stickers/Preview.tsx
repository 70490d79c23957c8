import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { AppModal } from '@/ui/kit/AppModal'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SheetBackdrop } from '@/ui/kit/sheet'
import { StickerImage } from '@/ui/stickers/StickerImage'
import type { ShownSticker } from './sources'
import css from './stickers.module.css'

type Props = {
  sticker: ShownSticker | null
  onClose: () => void
  onSend: (sticker: ShownSticker) => void
  /** Where it may be taken away. */
  onRemove?: (sticker: ShownSticker) => void
}

/** One sticker, large, before it is sent. */
export function Preview({ sticker, onClose, onSend, onRemove }: Props) {
  const { chat, myStickers } = useI18n().text
  const { width, height } = useWindowSize()
  const side = Math.min(0.72 * width, 0.45 * height, 340)
  return (
    <AppModal
      visible={sticker !== null}
      transparent
      animationType="fade"
      accessibilityLabel={sticker?.emoji}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      {sticker && (
        <div className={css.preview}>
          <StickerImage id={sticker.id} style={{ width: side, height: side }} />
          <div className={css.previewActions}>
            <PrimaryButton
              label={chat.send}
              onPress={() => {
                onClose()
                onSend(sticker)
              }}
            />
            {onRemove && (
              <PrimaryButton
                label={myStickers.remove}
                tone="danger"
                onPress={() => {
                  onClose()
                  onRemove(sticker)
                }}
              />
            )}
          </div>
        </div>
      )}
    </AppModal>
  )
}
