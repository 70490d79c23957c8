/*
 * Ties the sticker panel to the chat it is open in: picks go to the chat's actions, emoji go into
 * the composer, and closing goes through the 'stickers' layer of the chat body. The panel gives
 * way when other layers or a selection need the room. Sending a GIF closes it only in the split
 * layout, where it floats over the messages.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { myGifUpload } from '@/lib/gifs/mine'
import { worksWithoutFinger } from '@/lib/last-press'
import { useComposerInsets, useSplitChats } from '@/lib/layout'
import { panelYields } from '@/lib/sticker-panel'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { countModals } from '@/ui/kit/modal-stack'
import { StickerPanel } from './entry'
import { panelIn, pickGif, pickSticker, sendGif } from './panel'

/** The panel of an open chat. */
export function Docked() {
  const body = useBody()
  const open = useStore(panelIn(body))
  const { stickerPad } = useComposerInsets(body.embedded)
  const box = useRef<HTMLDivElement>(null)
  const floats = useSplitChats()
  /** Over the messages it would hide what was sent. */
  const show = () => void (floats && body.close('stickers'))
  const yields = body.use(({ layers, selection }) =>
    panelYields({
      selecting: selection !== null,
      attach: layers.has('attach'),
      album: layers.has('album'),
      noteRecorder: layers.has('noteRecorder'),
      menu: layers.has('menu'),
      actions: layers.has('actions'),
      reactions: layers.has('reactions'),
      notSent: layers.has('notSent'),
      forward: layers.has('forward'),
    }),
  )
  // With two or more modals open the panel stays, even if `yields` is true.
  useEffect(() => {
    // What opens by itself over something that is being made in the panel takes neither away.
    if (yields && countModals() < 2) body.close('stickers')
  }, [body, yields])
  // Whoever has closed it by key goes on writing.
  useLayoutEffect(() => {
    // A layout effect is needed: its cleanup runs while the panel is still in the document, so the
    // focused element can be found in it. After a passive effect's cleanup the focus would already
    // be lost.
    const panel = box.current!
    return () => {
      if (panel.contains(document.activeElement) && worksWithoutFinger()) body.composer.current?.takeCaret()
    }
  }, [body])
  return (
    <div ref={box}>
      <StickerPanel
        bottom={stickerPad}
        open={open}
        onClose={() => body.close('stickers')}
        onPick={id => pickSticker(body, id)}
        onEmoji={emoji => body.composer.current?.insertEmoji(emoji)}
        onGif={gif => {
          // A falsy answer from `pickGif` leaves the panel as it is.
          if (pickGif(body, gif)) show()
        }}
        onMyGif={gif => {
          // The panel doesn't wait for the sending to end before it closes.
          void sendGif(body, myGifUpload(gif))
          show()
        }}
      />
    </div>
  )
}
