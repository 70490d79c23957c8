import { haptics } from '@/lib/haptics'
import { isCustomSticker } from '@/lib/stickers/custom'
import { namedStickers } from '@/lib/stickers/names'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { openPanel } from './panel'

/** Somebody's own sticker whose pack is being shown. */
export const packIn = perChat(() => createStore<string | null>(null))

/** The message whose stickers are shown large. */
export const peekIn = perChat(() => createStore<{ stickers: readonly string[]; body: string } | null>(null))

export const hasPack = (stickerId: string) => namedStickers().has(stickerId) || isCustomSticker(stickerId)

export function openPackOf(body: ChatBody, stickerId: string) {
  haptics.tap()
  if (isCustomSticker(stickerId)) return packIn(body).set(stickerId)
  const pack = namedStickers().get(stickerId)?.pack
  // A tap on the messages closes the panel; this one's turn for that comes first.
  if (pack) later(0, () => openPanel(body, { type: 'pack', pack }))
}
