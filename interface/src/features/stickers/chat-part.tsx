/*
 * Plugs stickers into the chat screen: actions for messages, changes to the composer's props, and
 * the views for the bar, the panel and what lies over the chat. Whether the panel is open is read
 * from the 'stickers' layer of the chat body, and the composer and the Panel entry both follow it.
 */
import { useSplitChats } from '@/lib/layout'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { chatPart } from '@/ui/chat/parts'
import type { ComposerProps } from '@/ui/composer/composer-props'
import { Above, noteText } from './Above'
import { Docked } from './Docked'
import { Opened } from './Opened'
import { hasPack, openPackOf, peekIn } from './packs'
import { togglePanel } from './panel'
import { reactingIn } from './Reacting'

/**
 * Replaces the composer's own padding only while the panel is open and docked; a floating panel
 * leaves it as it was.
 */
const OVER_PANEL = 8

function useComposer(body: ChatBody, { pad, onText }: ComposerProps): Partial<ComposerProps> {
  const stickersOpen = body.use(now => now.layers.has('stickers'))
  const floats = useSplitChats()
  return {
    stickersOpen,
    pad: stickersOpen && !floats ? OVER_PANEL : pad,
    onStickers: () => togglePanel(body),
    onInputFocus: () => void body.close('stickers'),
    // Takes the place of the handler that was passed in, so it has to call that one too before
    // noting the text.
    onText(text) {
      onText?.(text)
      noteText(body, text)
    },
  }
}

export const part = chatPart({
  actions: body => ({
    onMoreReactions(id) {
      body.close('menu')
      reactingIn(body).set(messageNow(body, id) ?? null)
    },
    onOpenStickerPack(id) {
      const message = messageNow(body, id)
      if (message) openPackOf(body, message.body)
    },
    onOpenStickers(id) {
      // The message may no longer be found, or have no stickers; then nothing opens.
      const message = messageNow(body, id)
      if (message?.stickers) peekIn(body).set({ stickers: message.stickers, body: message.body })
    },
  }),
  allowed: {
    onOpenStickerPack: ({ message }) => Boolean(message.sticker) && hasPack(message.body),
  },
  useComposer,
  Bar: { stickers: { when: ({ selection }) => selection === null, View: Above } },
  Panel: { stickers: { when: ({ layers }) => layers.has('stickers'), View: Docked } },
  Over: Opened,
})
