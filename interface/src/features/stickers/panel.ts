import { attempt } from '@/lib/attempt'
import { gifUpload } from '@/lib/gifs/outgoing'
import { gifReactionId } from '@/lib/gifs/reaction'
import { rememberGif } from '@/lib/gifs/recent'
import type { GifItem } from '@/lib/gifs/search'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import type { VideoToSend } from '@/lib/messenger/records/outgoing'
import { PANEL_CLOSED, type StickerPanelAction, stickerPanel } from '@/lib/sticker-panel'
import { isEmojiOnly } from '@/lib/stickers/emoji-text'
import { createStore } from '@/lib/store'
import type { ChatBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { emptyComposer } from '@/ui/chat/writing'

/** More don't go with one text. */
const MOST_PINNED = 10

export const panelIn = perChat(() => createStore(PANEL_CLOSED))

export function openPanel(body: ChatBody, action: StickerPanelAction) {
  const panel = panelIn(body)
  body.close('menu')
  // Its keyboard would take the panel's place.
  const { activeElement } = document
  if (body.composer.current?.has(activeElement)) (activeElement as HTMLElement).blur()
  panel.set(stickerPanel(panel.get(), action))
  const leave = body.open('stickers', () => {
    panel.set(PANEL_CLOSED)
    leave()
  })
}

export function togglePanel(body: ChatBody) {
  if (!body.close('stickers')) return openPanel(body, { type: 'open' })
  if (worksWithoutFinger()) body.composer.current?.takeCaret()
}

const typedIn = (body: ChatBody) => body.composer.current?.getText() ?? ''

/** Goes out alone: what is being written stays, unless it was only an emoji to find the sticker by. */
export async function sendSticker(body: ChatBody, id: string) {
  const { canCompose, editing, session } = body.now()
  if (!canCompose) return void body.close('stickers')
  haptics.tap()
  if (!editing && isEmojiOnly(typedIn(body))) emptyComposer(body)
  const { replyTo } = body.takeReply()
  body.scrollToNewest()
  const { common } = body.text()
  await attempt(() => session.sendSticker(id, replyTo), { title: common.error, otherwise: common.retry })
}

/** Goes out with the text that is being written, or alone where there is none. */
export function attachSticker(body: ChatBody, id: string) {
  const { canCompose, editing, pinned } = body.now()
  if (!canCompose || editing || !typedIn(body).trim()) return void sendSticker(body, id)
  haptics.tap()
  if (pinned.length < MOST_PINNED) body.set({ pinned: [...pinned, id] })
}

/** Stands for an emoji that was typed alone, and goes with any other text. */
export const pickSticker = (body: ChatBody, id: string) =>
  isEmojiOnly(typedIn(body)) ? void sendSticker(body, id) : attachSticker(body, id)

/** Goes out alone: what is being written stays. */
export async function sendGif(body: ChatBody, gif: VideoToSend) {
  const { canCompose, session } = body.now()
  if (!canCompose) return void body.close('stickers')
  haptics.tap()
  const { replyTo } = body.takeReply()
  body.scrollToNewest()
  const { common } = body.text()
  await attempt(() => session.sendVideo(gif, '', replyTo), { title: common.error, otherwise: common.retry })
}

/** Goes with the text that is being written where others could load it by its id, else alone: answers whether it did. */
export function pickGif(body: ChatBody, gif: GifItem): boolean {
  rememberGif(gif)
  const { canCompose, editing } = body.now()
  const typed = typedIn(body).trim()
  const id = canCompose && !editing && typed && !isEmojiOnly(typed) ? gifReactionId(gif.id) : null
  if (id) attachSticker(body, id)
  else void sendGif(body, gifUpload(gif))
  return id === null
}
