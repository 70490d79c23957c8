/*
 * Keeps two lists per messenger, the loose stickers and the packs, and gives screens one hook that
 * reads and changes both. What the server answers for either list also passes through `learn`,
 * which hands the stickers to a shared registry and asks for their sounds beside it, so neither
 * list waits for sounds. A change names its `request` and, as `accept` or `show`, the step from
 * the present list to the next. Sounds live in a registry of their own, outside both lists.
 */
import { useEffect } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Sticker, StickerFile, StickerPack, StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { rememberStickerSounds, stickerSoundOf } from '@/lib/sticker-sounds/registry'
import { knownCustomSticker, learnStickers, rememberStickers } from '@/lib/stickers/custom'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

type Stickers = readonly Sticker[]
type Packs = readonly StickerPack[]

/** Other devices and the makers of packs change these lists, and nobody tells. */
const FRESH_MS = 10_000
/**
 * One time serves both lists, though only the loose one writes it. Weak keys let go of a messenger
 * that nobody uses any more.
 */
const askedAt = new WeakMap<MessengerApi, number>()

const without = <T extends { id: string }>(list: readonly T[], gone: string) =>
  list.filter(({ id }) => id !== gone)
/**
 * Taking the old copy out first keeps ids unique: `c` put into [a, b, c] gives [c, a, b].
 */
const withFirst = <T extends { id: string }>(list: readonly T[], first: T) => [
  first,
  ...without(list, first.id),
]
const change = (packs: Packs, packId: string, step: (pack: StickerPack) => Partial<StickerPack>) =>
  packs.map(pack => (pack.id === packId ? { ...pack, ...step(pack) } : pack))

/** Tells the page which of them have a sound. */
export async function loadSounds(api: MessengerApi, stickers: Stickers) {
  const ids = [...new Set(stickers.map(({ id }) => id))]
  // Noted before the request, to find out afterwards which sounds were set while it ran.
  const before = new Map(ids.map(id => [id, stickerSoundOf(id)]))
  const found = await api.stickerSounds(ids).catch(() => null)
  if (!found) return
  const sounds = new Map(found.map(each => [each.id, each]))
  // One that changed meanwhile is newer than this answer.
  const same = ids.filter(id => stickerSoundOf(id) === before.get(id))
  // An id that the answer leaves out is stored as having no sound; a failed request has returned
  // above and changes nothing.
  rememberStickerSounds(same.map(id => sounds.get(id) ?? { id, sound: null }))
}

function learn(api: MessengerApi, stickers: Stickers) {
  learnStickers(stickers)
  void loadSounds(api, stickers)
}

const loose = createFollowed<Stickers>({
  async ask(api) {
    // Set before the answer comes, so a screen that opens meanwhile doesn't ask again. A failed
    // request counts as asked too.
    askedAt.set(api, Date.now())
    const list = await api.myStickers()
    if (list) learn(api, list)
    return list
  },
  once: true,
  sure: false,
})

const collected = createFollowed<Packs>({
  async ask(api) {
    const packs = await api.myStickerPacks()
    const stickers = packs?.flatMap(pack => pack.stickers)
    if (stickers) learn(api, stickers)
    return packs
  },
  once: true,
  sure: false,
})

/**
 * The person's own stickers and the packs in their panel. Null: not known yet, or the server has none. They are asked
 * for anew when `on` begins.
 */
export function useMyStickers(on = true) {
  const api = useMessenger()
  const stickers = useFollowed(loose, '', on)
  const packs = useFollowed(collected, '', on)
  const { reload: reloadStickers } = stickers
  const { reload: reloadPacks } = packs
  useEffect(() => {
    // A messenger that was never asked counts as asked at 0 and is always due. Asked at 50 000, it
    // is left alone at 57 000 and read again from 60 000 on.
    if (!on || Date.now() - (askedAt.get(api) ?? 0) < FRESH_MS) return
    void reloadStickers()
    void reloadPacks()
  }, [api, on, reloadStickers, reloadPacks])

  return {
    list: stickers.value,
    packs: packs.value,

    async create(file: StickerFile, emoji: string, packId: string | null = null) {
      const request = async () => {
        const sticker = await api.createSticker(file, emoji, packId)
        learnStickers([sticker])
        return sticker
      }
      if (!packId) return stickers.change({ request, accept: withFirst })
      return packs.change({
        request,
        // A new sticker goes to the end of its pack, while a loose one goes to the front of its
        // list.
        accept: (now, sticker) =>
          change(now, packId, pack => ({ stickers: [...without(pack.stickers, sticker.id), sticker] })),
      })
    },
    add: (stickerId: string) =>
      stickers.change({
        request: () => api.addSticker(stickerId),
        // The request's result isn't used: the sticker comes from the registry, and one unknown
        // there leaves the list as it is.
        accept(now) {
          const sticker = knownCustomSticker(stickerId)
          return sticker ? withFirst(now, sticker) : now
        },
      }),
    remove: (stickerId: string) =>
      stickers.change({
        request: () => api.removeSticker(stickerId),
        show: now => without(now, stickerId),
      }),

    createPack: (title: string) =>
      packs.change({ request: () => api.createStickerPack(title), accept: withFirst }),
    renamePack: (packId: string, title: string) =>
      packs.change({
        request: () => api.renameStickerPack(packId, title),
        accept: now => change(now, packId, () => ({ title })),
      }),
    addPack: (pack: StickerPack) =>
      packs.change({
        request: () => api.addStickerPack(pack.id),
        // A pack that is there already keeps its place, unlike with `withFirst`.
        accept(now) {
          rememberStickers(pack.stickers)
          return now.some(({ id }) => id === pack.id) ? now : [{ ...pack, added: true }, ...now]
        },
      }),
    removePack: (packId: string) =>
      packs.change({ request: () => api.removeStickerPack(packId), show: now => without(now, packId) }),
    removeFromPack: (stickerId: string) =>
      packs.change({
        request: () => api.removePackSticker(stickerId),
        // The request names no pack, so each one is searched; a pack that becomes empty stays.
        show: now => now.map(pack => ({ ...pack, stickers: without(pack.stickers, stickerId) })),
      }),

    async setSound(stickerId: string, sound: StickerSoundFile | null) {
      // If this fails, the error goes to the caller and the registry keeps the old sound.
      const file = await api.setStickerSound(stickerId, sound)
      rememberStickerSounds([{ id: stickerId, sound: file, ms: sound?.ms, uri: sound?.uri }])
    },
  }
}

/** Those of mine that stand for an emoji, the loose ones first. */
export function myStickersForEmoji(
  text: string,
  { list, packs }: { list: Stickers | null; packs: Packs | null },
) {
  const emoji = text.trim()
  if (!emoji) return []
  const all = [...(list ?? []), ...(packs ?? []).flatMap(({ stickers }) => stickers)]
  // The whole trimmed text has to be the emoji. With 20 loose matches and 10 in packs, the first 4
  // from the packs still fit.
  return all.filter(sticker => sticker.emoji === emoji).slice(0, 24)
}
