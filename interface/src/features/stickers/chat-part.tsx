import { useSplitChats } from '@/lib/layout'
import { namedStickers } from '@/lib/stickers/names'
import { later } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import type { ChatPart } from '@/ui/chat/parts'
import type { ComposerProps } from '@/ui/composer/composer-props'
import { Docked } from './Docked'
import { openPanel, togglePanel } from './panel'
import { Reacting, reactingIn } from './Reacting'

const OVER_PANEL = 8

function useComposer(body: ChatBody, { pad }: ComposerProps): Partial<ComposerProps> {
  const stickersOpen = body.use(now => now.layers.has('stickers'))
  const floats = useSplitChats()
  return {
    stickersOpen,
    pad: stickersOpen && !floats ? OVER_PANEL : pad,
    onStickers: () => togglePanel(body),
    onInputFocus: () => void body.close('stickers'),
  }
}

export const part: ChatPart = {
  actions: body => ({
    onMoreReactions(id) {
      body.close('menu')
      reactingIn(body).set(id)
    },
    onOpenStickerPack(id) {
      const pack = namedStickers().get(messageNow(body, id)?.body ?? '')?.pack
      // A tap on the messages closes the panel; this one's turn for that comes first.
      if (pack) later(0, () => openPanel(body, { type: 'pack', pack }))
    },
  }),
  allowed: {
    onOpenStickerPack: ({ message }) => Boolean(message.sticker) && namedStickers().has(message.body),
  },
  useComposer,
  Panel: { stickers: { when: ({ layers }) => layers.has('stickers'), View: Docked } },
  Over: Reacting,
}
