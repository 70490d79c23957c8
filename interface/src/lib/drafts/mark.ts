import { useMemo, useSyncExternalStore } from 'react'
import { albumDraftCount, albumDraftKeys, onAlbumDraftsChange } from './albums'
import { onTextDraftsChange, readDraft, textDraftKeys } from './texts'

export type DraftMark = { text: string; photos: number }

const topicsOf = (chatId: string, keys: string[]) => keys.filter(key => key.startsWith(`${chatId}~`))

const firstLine = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .find(Boolean)

/** What waits in a chat and its topics; the chat's own text comes before a topic's. */
export function draftOf(chatId: string): DraftMark {
  const texts = [chatId, ...topicsOf(chatId, textDraftKeys())]
  const albums = [chatId, ...topicsOf(chatId, albumDraftKeys())]
  return {
    text: texts.map(key => firstLine(readDraft(key))).find(Boolean) ?? '',
    photos: albums.reduce((sum, key) => sum + albumDraftCount(key), 0),
  }
}

function subscribe(listener: () => void) {
  const stops = [onTextDraftsChange(listener), onAlbumDraftsChange(listener)]
  return () => {
    for (const stop of stops) stop()
  }
}

/** For a chat's row in the list; null when nothing waits. */
export function useDraftMark(chatId: string): DraftMark | null {
  // A text, so that only a row whose own draft has changed is drawn again.
  const read = () => {
    const { text, photos } = draftOf(chatId)
    return text || photos ? `${photos}|${text}` : ''
  }
  const mark = useSyncExternalStore(subscribe, read, read)
  return useMemo(() => {
    const cut = mark.indexOf('|')
    return mark ? { photos: Number(mark.slice(0, cut)), text: mark.slice(cut + 1) } : null
  }, [mark])
}
