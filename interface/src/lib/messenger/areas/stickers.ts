export type Sticker = {
  id: string
  emoji: string
  uri: string
  animated: boolean
  /** Made by me. */
  mine: boolean
  packId?: string | null
}

export type StickerPack = {
  id: string
  title: string
  mine: boolean
  stickers: Sticker[]
  /** It is in my collection. */
  added?: boolean
}

/** A finished picture, ready to be stored. */
export type StickerFile = { bytes: Uint8Array<ArrayBuffer>; mime: string; uri: string; animated: boolean }

export type StickerSoundFile = { bytes: Uint8Array<ArrayBuffer>; mime: string; ms: number; uri?: string }

/** `sound`: file name. */
export type StickerSound = { id: string; sound: string; ms: number }

/** Lists answer null when the server doesn't know own stickers. */
export interface StickersApi {
  myStickers: () => Promise<Sticker[] | null>
  createSticker: (file: StickerFile, emoji: string, packId?: string | null) => Promise<Sticker>
  myStickerPacks: () => Promise<StickerPack[] | null>
  stickerPackFor: (stickerId: string) => Promise<StickerPack | null>
  createStickerPack: (title: string) => Promise<StickerPack>
  renameStickerPack: (packId: string, title: string) => Promise<void>
  addStickerPack: (packId: string) => Promise<void>
  removeStickerPack: (packId: string) => Promise<void>
  removePackSticker: (stickerId: string) => Promise<void>
  stickerSounds: (stickerIds: string[]) => Promise<StickerSound[] | null>
  /** Answers the stored file's name; null takes the sound away. */
  setStickerSound: (stickerId: string, sound: StickerSoundFile | null) => Promise<string | null>
  /** Puts somebody's sticker among mine. */
  addSticker: (stickerId: string) => Promise<void>
  removeSticker: (stickerId: string) => Promise<void>
}
