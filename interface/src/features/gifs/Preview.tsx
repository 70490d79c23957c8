/*
 * Shows one saved GIF in a modal, as the bubble it would have in a chat, with buttons to send or
 * remove it. The parent owns the state: a null `gif` hides the modal, and both buttons ask the
 * parent to close before they do their work.
 */
import { GifBubble } from '@/features/films/entry'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import type { SavedGif } from '@/lib/messenger/areas/gifs'
import type { Attachment } from '@/lib/messenger/records/message'
import { AppModal } from '@/ui/kit/AppModal'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SheetBackdrop } from '@/ui/kit/sheet'
import css from './gifs.module.css'

/**
 * The bubble takes a video attachment, so the saved GIF is put into that shape; a null poster
 * becomes undefined.
 */
const shownOf = ({ uri, poster, size, durationMs, mime }: SavedGif): Attachment => ({
  kind: 'video',
  url: uri,
  posterUrl: poster ?? undefined,
  size,
  durationMs,
  mime,
  name: 'velmo-gif.mp4',
})

type Props = {
  gif: SavedGif | null
  onClose: () => void
  onSend: (gif: SavedGif) => void
  onRemove: (gif: SavedGif) => void
}

/** One of the person's GIFs, playing, before it is sent. */
export function Preview({ gif, onClose, onSend, onRemove }: Props) {
  const { chat, myGifs } = useI18n().text
  const window = useWindowSize()
  // In a window of 400 by 800 this gives 320. A GIF with an aspect of 0.5 is then narrowed to 0.6
  // × 800 × 0.5 = 240, which makes it 480 high.
  const widest = Math.min(0.8 * window.width, 0.5 * window.height, 340)
  // Sizes below 1 count as 1, so a stored 0 can't lead to a division by zero.
  const aspect = gif ? Math.max(1, gif.width) / Math.max(1, gif.height) : 1
  // A tall one must leave room for the buttons.
  const width = Math.round(Math.min(widest, 0.6 * window.height * aspect))
  // `gif` is the one of the render that drew the button, so it is still there for `run` after
  // `onClose` has emptied the parent's state.
  const act = (run: Props['onSend']) => () => {
    onClose()
    run(gif!)
  }
  return (
    <AppModal
      visible={gif !== null}
      transparent
      animationType="fade"
      accessibilityLabel={chat.gif}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      {gif && (
        <div className={css.preview}>
          <div className={css.previewed}>
            <GifBubble
              id={`my-gif-${gif.id}`}
              createdAt="~"
              video={shownOf(gif)}
              size={{ width, height: Math.round(width / aspect) }}
              hasSound={gif.sound}
            />
          </div>
          <PrimaryButton label={myGifs.send} onPress={act(onSend)} />
          <PrimaryButton label={myGifs.remove} tone="danger" onPress={act(onRemove)} />
        </div>
      )}
    </AppModal>
  )
}
