import { stickerFileUrl } from '@/lib/stickers/custom'
import { createStore, useStore } from '@/lib/store'

type Sound = {
  /** Its name at the backend. */
  file: string
  ms: number | null
  /** A copy that this page can play at once. */
  uri?: string
}

/** By sticker; another map after each change. */
const sounds = createStore<ReadonlyMap<string, Sound>>(new Map())
/** Null: nobody has asked yet. */
const supported = createStore<boolean | null>(null)

type HeardSound = { id: string; sound: string | null; ms?: number | null; uri?: string }

/** What was heard of some stickers; without a sound, that they have none. */
export function rememberStickerSounds(heard: readonly HeardSound[]) {
  const next = new Map(sounds.get())
  let changed = false
  for (const { id, sound, ms = null, uri } of heard) {
    const old = next.get(id)
    if (old?.file === (sound ?? undefined) && old?.uri === uri) continue
    if (sound) next.set(id, { file: sound, ms, uri })
    else if (!next.delete(id)) continue
    changed = true
  }
  if (changed) sounds.set(next)
}

export const stickerSoundOf = (id: string): Sound | undefined => sounds.get().get(id)

/** Where a sound can be played from, by its file's name. */
export const stickerSoundUri = (file: string): string | undefined =>
  [...sounds.get().values()].find(each => each.file === file && each.uri)?.uri ?? stickerFileUrl(file)

/** Draws anew whenever a sound becomes known or changes. */
export const useStickerSoundsVersion = () => useStore(sounds)

export const setStickerSoundsSupported = supported.set
export const stickerSoundsSupported = supported.get
