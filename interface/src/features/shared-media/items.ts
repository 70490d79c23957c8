/*
 * Takes messages apart into items for the four media tabs, and gathers the photos for the viewer
 * from such items. Item keys are made from the message id, so the same message yields the same
 * keys when read again, and the reader uses that to drop doubles.
 */
import { isVideoNote } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf, photosOf } from '@/lib/media-kinds/photos'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { allLinks } from '@/lib/text/short-link'

export const MEDIA_TABS = ['photos', 'files', 'links', 'voice'] as const
export type MediaTab = (typeof MEDIA_TABS)[number]

export type SharedMediaItem = {
  /** Only this item has it in its chat. */
  key: string
  message: MessageView
} & ({ kind: 'links'; url: string } | { kind: Exclude<MediaTab, 'links'>; media: Attachment })

/**
 * Video notes are asked for first, since by their kind they are videos and would land among the
 * photos.
 */
function tabOf(media: Attachment): Exclude<MediaTab, 'links'> {
  if (media.kind === 'audio' || isVideoNote(media)) return 'voice'
  return media.kind === 'file' ? 'files' : 'photos'
}

function itemsOf(message: MessageView): SharedMediaItem[] {
  const { id, body, system, viewOnce, sticker } = message
  // Notices and messages that can be seen once share nothing, not even a link in their text.
  if (system || viewOnce) return []
  const links = sticker ? [] : allLinks(body)
  // Images come in through photosOf, so the first attachment is added below just when it is not an
  // image; otherwise a photo would be listed twice.
  const [first] = attachmentsOf(message)
  return [
    ...links.map((url, n) => ({ key: `${id}:link${n}`, message, kind: 'links' as const, url })),
    ...photosOf(message).map((media, n) => ({ key: `${id}:${n}`, message, kind: 'photos' as const, media })),
    ...(first && first.kind !== 'image' ? [{ key: id, message, kind: tabOf(first), media: first }] : []),
  ]
}

/** What these messages share, in their order. */
export const pickMedia = (messages: readonly MessageView[]) => messages.flatMap(itemsOf)

export type PhotoAlbum = { photos: readonly (Attachment & { messageId: string })[]; index: number }

/** All photos among these, from the one with that key on; null when it is none. */
export function photoAlbumOf(items: readonly SharedMediaItem[], key: string): PhotoAlbum | null {
  const photos = items.flatMap(item =>
    item.kind === 'photos' && item.media.kind === 'image'
      ? [{ ...item.media, messageId: item.message.id, key: item.key }]
      : [],
  )
  // A film's key is not among the photos, which gives -1 and so null; useTiles then opens the
  // message in the chat instead.
  const index = photos.findIndex(photo => photo.key === key)
  return index < 0 ? null : { photos, index }
}
