/*
 * Shows one sticker large in a modal, lets its sound be heard, and offers to send it, give it
 * another sound or remove it. The caller holds the sticker, and null closes the modal. The last
 * two buttons appear only if the caller passes their callbacks. Each button closes the preview
 * first and then hands the sticker on, so a question or sheet that follows doesn't open over it.
 */
import { type ReactNode, useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { playStickerSound, stopStickerSound } from '@/lib/sticker-sounds/play'
import { stickerSoundOf, stickerSoundUri } from '@/lib/sticker-sounds/registry'
import { AppModal } from '@/ui/kit/AppModal'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SheetBackdrop } from '@/ui/kit/sheet'
import { StickerImage } from '@/ui/stickers/StickerImage'
import type { ShownSticker } from './sources'
import css from './stickers.module.css'

type Props = {
  sticker: ShownSticker | null
  onClose: () => void
  onSend: (sticker: ShownSticker) => void
  /** Where it may get another sound. */
  onSound?: (sticker: ShownSticker) => void
  /** Where it may be taken away. */
  onRemove?: (sticker: ShownSticker) => void
}

/** One sticker, large, before it is sent. */
export function Preview({ sticker, onClose, onSend, onSound, onRemove }: Props) {
  const { chat, myStickers, stickerSound } = useI18n().text
  const { width, height } = useWindowSize()
  // The smallest of the three wins, so the square leaves room for the buttons. A window of 400 by
  // 800 gives 288, 360 and 340, so 288; one of 1200 by 900 gives 864, 405 and 340, so 340.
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
          <Sounding id={sticker.id}>
            <StickerImage id={sticker.id} style={{ width: side, height: side }} />
          </Sounding>
          <div className={css.previewActions}>
            <PrimaryButton
              label={chat.send}
              onPress={() => {
                // `sticker` is the value of this render, so it is still there for `onSend` after
                // the caller has set its own to null.
                onClose()
                onSend(sticker)
              }}
            />
            {onSound && (
              <PrimaryButton
                label={stickerSound.add}
                tone="accent"
                icon="musical-notes"
                onPress={() => {
                  onClose()
                  onSound(sticker)
                }}
              />
            )}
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

/** A sticker with a sound is heard at once, and again by a press. */
function Sounding({ id, children }: { id: string; children: ReactNode }) {
  const { stickerSound } = useI18n().text
  // A sticker without a sound leaves `uri` empty; its picture is then drawn bare, without a press
  // area.
  const file = stickerSoundOf(id)?.file
  const uri = file && stickerSoundUri(file)
  // Runs again only for another `uri`, so redrawing the preview doesn't restart the sound. The
  // cleanup silences it when the sticker changes or the preview closes. As a hook it has to stand
  // before the early return.
  useEffect(() => {
    if (uri) void playStickerSound(uri)
    return stopStickerSound
  }, [uri])
  if (!uri) return children
  return (
    <Pressable
      className={css.heard}
      accessibilityLabel={stickerSound.listen}
      onPress={() => void playStickerSound(uri)}
    >
      {children}
    </Pressable>
  )
}
