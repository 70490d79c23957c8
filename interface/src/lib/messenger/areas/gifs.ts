export type SavedGif = {
  id: string
  uri: string
  poster: string | null
  width: number
  height: number
  durationMs: number
  size: number
  sound: boolean
  mime: string
  createdAt: string
  /** Only right after saving, as the next one: for playing without a download. */
  file?: Blob
  posterFile?: Blob
}

export type GifToSave = {
  bytes: Uint8Array<ArrayBuffer>
  mime: string
  uri: string
  width: number
  height: number
  durationMs: number
  sound: boolean
  poster?: { bytes: Uint8Array<ArrayBuffer>; uri: string } | null
  file?: Blob
  posterFile?: Blob
}

export interface GifsApi {
  /** Newest first. Null: the server doesn't know saved GIFs. */
  myGifs: () => Promise<SavedGif[] | null>
  addMyGif: (gif: GifToSave) => Promise<SavedGif>
  removeMyGif: (gifId: string) => Promise<void>
}
