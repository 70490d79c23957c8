import type { VideoToSend } from '@/lib/messenger/records/outgoing'

/** Photos in one message, and in one pick. */
export const ALBUM_MAX = 10
export const ALBUM_MAX_WITH_CAPTION = 9
/** What can wait in one chat to be sent. */
export const ALBUM_STAGE_MAX = 50

export type AlbumVideo = Pick<
  VideoToSend,
  'uri' | 'mime' | 'size' | 'width' | 'height' | 'durationMs' | 'poster' | 'file'
>

/** Something that waits to be sent; without a `video` it is a photo. */
export type AlbumItem = { uri: string; width: number; height: number; video?: AlbumVideo }

export const albumLimit = (hasCaption: boolean) => (hasCaption ? ALBUM_MAX_WITH_CAPTION : ALBUM_MAX)

/** Messages for all of them, in order; the first has the caption. */
export function splitAlbum<T>(items: readonly T[], hasCaption: boolean): T[][] {
  const albums: T[][] = []
  for (let at = 0; at < items.length; ) {
    const end = at + albumLimit(hasCaption && !at)
    albums.push(items.slice(at, end))
    at = end
  }
  return albums
}
