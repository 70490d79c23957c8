import type { AlbumItem } from '@/lib/media-kinds/albums'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { isPlain } from '@/lib/messenger/untrusted'
import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { createStore } from '@/lib/store'
import { dropPhotos } from './kept-photos'

// What the start needs of the photos and videos that wait in composers. `album-photos` has the rest.

export const ALBUM_DRAFTS_KEY = 'velmo.draft.album'

export type StoredPhoto = { id: string; width: number; height: number }
type Albums = Record<string, StoredPhoto[]>

/** What the composer holds, by draft key. */
export const albums = new Map<string, readonly AlbumItem[]>()
export const NOTHING: readonly AlbumItem[] = []
/** What has left the composer and waits for the backend to take it. */
export type Held = { key: string; photos: readonly AlbumItem[] }
export const held = new Set<Held>()
/** Which kept photo an address shows. */
export const keptAs = new Map<string, string>()
let stored: Albums | null = null

const changes = createStore(0)
export const tellAlbums = () => changes.set(changes.get() + 1)
export const onAlbumDraftsChange = changes.subscribe

function tidy(value: unknown): Albums {
  const entries = Object.entries(isPlain(value) ? value : {})
  return Object.fromEntries(
    entries.flatMap(([key, list]) => {
      const photos = Array.isArray(list) ? list.filter(photo => typeof photo?.id === 'string') : []
      return photos.length ? [[key, photos]] : []
    }),
  )
}

export const photosUnder = (key: string) =>
  Object.values(tidy(storage.getJson(key, null)))
    .flat()
    .map(({ id }) => id)

export function readStored(): Albums {
  stored ??= tidy(storage.getJson(ALBUM_DRAFTS_KEY, null))
  return stored
}

/** Null: it is read anew. */
export function setStored(next: Albums | null) {
  stored = next
}

onStoredElsewhere(ALBUM_DRAFTS_KEY, () => {
  const before = readStored()
  stored = null
  // Sent or given up there: here it would go out once more.
  for (const [key, album] of albums)
    if (before[key] && !readStored()[key] && !album.some(({ video }) => video)) albums.delete(key)
  tellAlbums()
})

export const photosIn = (album: readonly AlbumItem[]) => album.filter(({ video }) => !video)

export const albumDraftCount = (key: string) => {
  const album = albums.get(key)
  return album ? photosIn(album).length : (readStored()[key] ?? []).length
}

/** Every chat and topic in which photos or videos wait. */
export const albumDraftKeys = () =>
  [...new Set([...Object.keys(readStored()), ...albums.keys()])].filter(
    key => albumDraftCount(key) || readAlbumDraft(key).length,
  )

/** Only what this page has picked or loaded. */
export const readAlbumDraft = (key: string): readonly AlbumItem[] => albums.get(key) ?? NOTHING

export const isParkedAlbums = (key: string) => key.endsWith(`:${ALBUM_DRAFTS_KEY}`)

/** Of an account that is at rest and won't come back. */
export function forgetParkedPhotos(keys: readonly string[]) {
  void dropPhotos(keys.filter(isParkedAlbums).flatMap(photosUnder))
}

function forgetMemory() {
  albums.clear()
  held.clear()
  keptAs.clear()
  stored = null
}
onAccountLeft(forgetMemory)

/** After the stored drafts of another account have taken their place. */
export function leaveAlbumDrafts() {
  forgetMemory()
  tellAlbums()
}

export function forgetAlbumDrafts() {
  const photos = photosUnder(ALBUM_DRAFTS_KEY)
  forgetMemory()
  storage.remove(ALBUM_DRAFTS_KEY)
  void dropPhotos(photos)
  tellAlbums()
}
