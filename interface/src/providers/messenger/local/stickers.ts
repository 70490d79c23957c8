/*
 * Keeps a person's single stickers and sticker packs in page memory, found by profile id. A
 * created sticker goes either into the single ones or into a pack of one's own. Packs are handed
 * out as copies, while changes are made to the stored ones. Sounds are not kept here but go
 * through the sticker sound registry.
 */
import type { Sticker, StickerPack, StickersApi } from '@/lib/messenger/areas/stickers'
import { newUuid } from '@/lib/messenger/ids'
import { LONGEST } from '@/lib/messenger/lengths'
import {
  rememberStickerSounds,
  setStickerSoundsSupported,
  stickerSoundOf,
} from '@/lib/sticker-sounds/registry'
import { customStickerId, knownCustomSticker } from '@/lib/stickers/custom'
import { cutText } from '@/lib/text/cut'
import type { DemoServices } from './core/services'

type Kept = { mine: Sticker[]; packs: StickerPack[] }

/** Each person's, until the page is left: a new name makes a new messenger. */
const kept = new Map<string, Kept>()

/**
 * The list is copied too, so a caller can't add to the stored pack; the stickers in it are shared.
 */
const copyOf = (pack: StickerPack): StickerPack => ({ ...pack, stickers: [...pack.stickers] })
const holds = (stickers: readonly Sticker[], stickerId: string) => stickers.some(({ id }) => id === stickerId)

function titleOf(typed: string): string {
  // White space shrinks before the cut, so it doesn't use up the length: "  My   cats " becomes
  // "My cats".
  const title = cutText(typed.trim().replace(/\s+/g, ' '), 0, LONGEST.stickerPack)
  if (!title) throw new Error('VE056')
  return title
}

function existing<T>(found: T | undefined): T {
  if (!found) throw new Error('VE055')
  return found
}

export function stickers({ profile }: Pick<DemoServices, 'profile'>) {
  // Messengers with the same profile id share this object, so change its fields and don't replace
  // it.
  const own = kept.get(profile.id) ?? { mine: [], packs: [] }
  kept.set(profile.id, own)

  const packOf = (packId: string) => own.packs.find(({ id }) => id === packId)
  // Somebody else's pack fails with VE055 just like an unknown one.
  const myPack = (packId: string) => existing(own.packs.find(({ id, mine }) => id === packId && mine))
  const myPackWith = (stickerId: string) =>
    own.packs.find(({ mine, stickers }) => mine && holds(stickers, stickerId))

  return {
    myStickers: async () => [...own.mine],
    async createSticker({ uri, animated }, emoji, packId = null) {
      const id = customStickerId(newUuid())
      const sticker = { id, emoji: emoji.trim() || '🙂', uri, animated, mine: true, packId }
      // New stickers go to the end of a pack but to the front of the single ones. An unknown pack
      // throws before anything is stored.
      if (packId) myPack(packId).stickers.push(sticker)
      else own.mine.unshift(sticker)
      return sticker
    },
    myStickerPacks: async () => own.packs.filter(({ added }) => added).map(copyOf),
    async stickerPackFor(stickerId) {
      // Searches packs that were removed from view as well.
      const pack = own.packs.find(({ stickers }) => holds(stickers, stickerId))
      return pack ? copyOf(pack) : null
    },
    async createStickerPack(title) {
      const pack = { id: newUuid(), title: titleOf(title), mine: true, stickers: [], added: true }
      own.packs.unshift(pack)
      return copyOf(pack)
    },
    async renameStickerPack(packId, title) {
      myPack(packId).title = titleOf(title)
    },
    async addStickerPack(packId) {
      existing(packOf(packId)).added = true
    },
    async removeStickerPack(packId) {
      const pack = packOf(packId)
      // Only the mark is cleared. The pack stays stored, so `addStickerPack` can bring it back.
      if (pack) pack.added = false
    },
    async removePackSticker(stickerId) {
      const pack = existing(myPackWith(stickerId))
      pack.stickers = pack.stickers.filter(({ id }) => id !== stickerId)
    },
    async stickerSounds(stickerIds) {
      setStickerSoundsSupported(true)
      return stickerIds.flatMap(id => {
        const sound = stickerSoundOf(id)
        // A sticker without a sound drops out of the answer; an unknown length is given as 0.
        return sound ? [{ id, sound: sound.file, ms: sound.ms ?? 0 }] : []
      })
    },
    async setStickerSound(stickerId, sound) {
      // A sticker saved from somebody else has `mine` false and so can't get a sound here.
      const isMine = own.mine.some(({ id, mine }) => id === stickerId && mine)
      if (!isMine) existing(myPackWith(stickerId))
      // Without a sound, `file` is null and goes to the registry as such.
      const file = sound && newUuid()
      rememberStickerSounds([{ id: stickerId, sound: file, ms: sound?.ms, uri: sound?.uri }])
      return file
    },
    async addSticker(stickerId) {
      if (holds(own.mine, stickerId)) return
      own.mine.unshift({ ...existing(knownCustomSticker(stickerId)), mine: false })
    },
    async removeSticker(stickerId) {
      own.mine = own.mine.filter(({ id }) => id !== stickerId)
    },
  } satisfies StickersApi
}
