import { useEffect, useSyncExternalStore } from 'react'
import { fill } from '@/i18n/fill'
import { notice } from '@/lib/dialogs'
import { loadAlbumDraft, writeAlbumDraft } from '@/lib/drafts/album-photos'
import { onAlbumDraftsChange, readAlbumDraft } from '@/lib/drafts/albums'
import { haptics } from '@/lib/haptics'
import { ALBUM_STAGE_MAX, type AlbumItem } from '@/lib/media-kinds/albums'
import { areaEpoch } from '@/lib/messenger/account-scope'
import { releaseDraftMedia } from '@/lib/messenger/open-chats'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { chatInFront } from '@/ui/chat/writing'

/** What is open over a chat to send media. */
export type Sheet = 'nothing' | 'ways' | 'album' | 'time'

export const sheetIn = perChat(() => createStore<Sheet>('nothing'))

/** What waits in a chat to be sent, also from before the last start. */
export function useStaged(chatKey: string): readonly AlbumItem[] {
  useEffect(() => void loadAlbumDraft(chatKey), [chatKey])
  return useSyncExternalStore(onAlbumDraftsChange, () => readAlbumDraft(chatKey))
}

const SHEET_OPENS_MS = 350

/** Once the album is open: it would lie over what is told. */
export const tellOverAlbum = (tell: () => void) => void later(SHEET_OPENS_MS, tell)

export const tellLimit = (body: ChatBody, max: number) =>
  tellOverAlbum(() => notice(fill(body.text().chat.albumStageLimit, { max })))

/** Belongs to the chat in which it was begun, whatever is open by now. */
export async function stage(body: ChatBody, items: readonly AlbumItem[]) {
  if (!items.length) return
  const epoch = areaEpoch()
  const waiting = await loadAlbumDraft(body.chatKey)
  if (epoch !== areaEpoch()) return
  const all = [...waiting, ...items]
  writeAlbumDraft(body.chatKey, all.slice(0, ALBUM_STAGE_MAX))
  haptics.tap()
  const front = chatInFront(body.chatKey)
  if (front) sheetIn(front).set('album')
  if (all.length <= ALBUM_STAGE_MAX) return
  release(all.slice(ALBUM_STAGE_MAX))
  tellLimit(body, ALBUM_STAGE_MAX)
}

/** What could not be sent after all comes back, in front of what waits there by now. */
export function stageAgain({ chatKey }: ChatBody, items: readonly AlbumItem[]) {
  writeAlbumDraft(chatKey, [...items, ...readAlbumDraft(chatKey)])
}

export function discard({ chatKey }: ChatBody, gone: readonly AlbumItem[]) {
  writeAlbumDraft(
    chatKey,
    readAlbumDraft(chatKey).filter(item => !gone.includes(item)),
  )
  release(gone)
}

/** An edited photo takes the place of the one it was made of. */
export function exchange({ chatKey }: ChatBody, old: AlbumItem, photo: AlbumItem) {
  const all = readAlbumDraft(chatKey)
  writeAlbumDraft(
    chatKey,
    all.map(item => (item === old ? photo : item)),
  )
  release([all.includes(old) ? old : photo])
}

/** Nobody will look at these copies again. */
export function release(items: readonly AlbumItem[]) {
  const attachments = items.map(({ uri: url, video }) => {
    return { kind: 'image', mime: '', url, posterUrl: video?.poster?.uri } as const
  })
  releaseDraftMedia({ attachments })
}
