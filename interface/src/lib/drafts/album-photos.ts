import type { AlbumItem } from '@/lib/media-kinds/albums'
import { pageKeys, storageKeys } from '@/lib/storage/storage'
import {
  ALBUM_DRAFTS_KEY,
  albums,
  type Held,
  held,
  isParkedAlbums,
  keptAs,
  NOTHING,
  photosIn,
  photosUnder,
  readAlbumDraft,
  readStored,
  type StoredPhoto,
  setStored,
  tellAlbums,
} from './albums'
import { dropPhotos, keepPhoto, restorePhoto, sweepPhotos } from './kept-photos'
import { restored, storeSafely } from './last-writes'

let swept = false
let writing = Promise.resolve()

const heldFor = (key: string) => [...held].flatMap(each => (each.key === key ? each.photos : []))

function store(key: string, photos: StoredPhoto[]) {
  // Another tab may have stored its own a moment ago.
  setStored(null)
  const { [key]: _, ...others } = readStored()
  const next = photos.length ? { ...others, [key]: photos } : others
  setStored(next)
  storeSafely(ALBUM_DRAFTS_KEY, Object.keys(next).length ? JSON.stringify(next) : null)
}

/** Photos and videos go behind those that wait there already. */
export async function moveAlbumDraft(from: string, to: string) {
  await Promise.all([loadAlbumDraft(from), loadAlbumDraft(to)])
  const album = readAlbumDraft(from)
  if (!album.length) return
  writeAlbumDraft(to, [...readAlbumDraft(to), ...album])
  writeAlbumDraft(from, [])
}

/** Also brings back photos from before the last start. */
export async function loadAlbumDraft(key: string): Promise<readonly AlbumItem[]> {
  const known = albums.get(key)
  if (known) return known
  // Before that the sweep would take the photos for lost.
  await restored
  if (!swept) void sweep()
  const photos = readStored()[key] ?? []
  const addresses = await Promise.all(photos.map(({ id }) => restorePhoto(id)))
  const picked = albums.get(key)
  // Emptied, or another account's by now.
  if (picked || readStored()[key] !== photos) return picked ?? NOTHING

  const found = photos.filter((_, i) => addresses[i])
  if (found.length < photos.length) store(key, found)
  const album = photos.flatMap(({ id, width, height }, i) => {
    const uri = addresses[i]
    if (uri) keptAs.set(uri, id)
    return uri ? [{ uri, width, height }] : []
  })
  if (album.length) {
    albums.set(key, album)
    tellAlbums()
  }
  return album
}

/** Of videos only the page knows: they may be too large to keep. */
export function writeAlbumDraft(key: string, album: readonly AlbumItem[]) {
  const before = albums.get(key)
  const same = before?.length === album.length && album.every(({ uri }, i) => uri === before[i]!.uri)
  if (same || (!before && !album.length)) return
  albums.set(key, album)
  tellAlbums()
  keepSoon(key)
}

function keepSoon(key: string) {
  const album = readAlbumDraft(key)
  writing = writing.then(() => keepAlbum(key, album))
}

/**
 * Keeps photos that are on their way, so that a page that closes meanwhile has them in the composer the next time. The
 * answer says which of them still wait.
 */
export function holdPhotos(key: string, photos: readonly AlbumItem[]): (rest: readonly AlbumItem[]) => void {
  const one: Held = { key, photos }
  held.add(one)
  keepSoon(key)
  return rest => {
    // Of an account that was left.
    if (!held.has(one)) return
    one.photos = rest
    if (!rest.length) held.delete(one)
    keepSoon(key)
  }
}

async function keepAlbum(key: string, album: readonly AlbumItem[]) {
  const photos: StoredPhoto[] = []
  for (const { uri, width, height } of photosIn([...heldFor(key), ...album])) {
    // Changed again, or another account's by now: the next write sees to it.
    if (readAlbumDraft(key) !== album) break
    const id = keptAs.get(uri) ?? (await keepPhoto(uri))
    if (!id) continue
    keptAs.set(uri, id)
    photos.push({ id, width, height })
  }
  const before = readStored()[key] ?? []
  if (albums.get(key) === album) store(key, photos)

  const keep = needed()
  const unused = [...before.map(({ id }) => id), ...keptAs.values()].filter(id => !keep.has(id))
  for (const [uri, id] of keptAs) if (!keep.has(id)) keptAs.delete(uri)
  await dropPhotos(unused)
}

/** Photos of the signed-in account that a draft still shows. */
function needed(): Set<string> {
  const known = [...albums.values(), ...[...held].map(({ photos }) => photos)]
  const shown = new Set(known.flatMap(album => album.map(({ uri }) => uri)))
  const ids = Object.values(readStored()).flatMap(photos => photos.map(({ id }) => id))
  for (const [uri, id] of keptAs) if (shown.has(uri)) ids.push(id)
  return new Set(ids)
}

/** What a crash left behind. Albums that were put by for other accounts keep their photos. */
async function sweep() {
  const keys = storageKeys() ?? pageKeys()
  if (!keys) return
  swept = true
  await sweepPhotos(() => {
    const keep = needed()
    for (const key of storageKeys() ?? pageKeys() ?? [])
      if (isParkedAlbums(key)) for (const id of photosUnder(key)) keep.add(id)
    return keep
  })
}
