/*
 * Manages people's own stickers, their packs and their sounds. Files are uploaded to storage first
 * and then made known to the backend by an rpc; use ties the two together, so that a refused file
 * is removed again. Plain changes go through order, which turns refusals into errors, and lists go
 * through read, which gives null when the backend lacks the function. Sticker ids of the app are
 * translated to the backend's file names by fileOf on the way out and back by customStickerId.
 */
import type { Sticker, StickerPack, StickersApi } from '@/lib/messenger/areas/stickers'
import { newUuid } from '@/lib/messenger/ids'
import { LONGEST } from '@/lib/messenger/lengths'
import { setStickerSoundsSupported, stickerSoundOf } from '@/lib/sticker-sounds/registry'
import { customStickerFile, customStickerId, isCustomSticker, stickerFileUrl } from '@/lib/stickers/custom'
import { cutText } from '@/lib/text/cut'
import { answerOf, where } from './core/answer'
import type { Row } from './core/live'
import { missingFunction, rpcFailure } from './core/refusals'
import { register } from './core/register'
import type { Remote } from './core/remote'
import { STICKERS } from './core/stickers'
import { askAs } from './media/sent'

/**
 * Ids per request: 700 of them go out as 300, 300 and 100.
 */
const MOST_SOUNDS = 300

type Stored = { bytes: Uint8Array<ArrayBuffer>; mime: string }

/**
 * The key packId is left out altogether for a sticker without a pack.
 */
const stickerOf = ({ sticker_id, emoji, mime, mine, pack_id }: Row): Sticker => ({
  id: customStickerId(sticker_id),
  emoji: emoji || '🙂',
  uri: stickerFileUrl(sticker_id)!,
  animated: mime === 'image/gif',
  mine,
  ...(pack_id && { packId: pack_id }),
})

/**
 * The rows repeat the pack's columns for each sticker. Packs keep the order in which they first
 * appear, and a row without a sticker_id stands for a pack that is still empty.
 */
function packsOf(rows: Row[]): StickerPack[] {
  const packs = new Map<string, StickerPack>()
  for (const row of rows) {
    const { pack_id: id, title, mine, added } = row
    const pack: StickerPack = packs.get(id) ?? { id, title, mine, added, stickers: [] }
    packs.set(id, pack)
    if (row.sticker_id) pack.stickers.push(stickerOf(row))
  }
  return [...packs.values()]
}

const isLocal = (uri: string) => /^(data|file|blob):/.test(uri)

/** Its name at the backend. */
function fileOf(stickerId: string): string {
  // Throws before any request, under the code that the backend also uses for its refusal.
  if (!isCustomSticker(stickerId)) throw new Error('VE055')
  return customStickerFile(stickerId)
}

export function stickers(remote: Remote) {
  const { db } = remote
  const bucket = () => db.storage.from(STICKERS)
  const read = (name: string, given?: Row): Promise<Row[] | null> =>
    answerOf(db.rpc(name, given)).catch(where(missingFunction, null))
  const order = (name: string, given: Row) =>
    answerOf(askAs(remote, name, given)).catch(error => {
      throw rpcFailure(error)
    })
  // A failure is ignored, since a leftover file must not make the surrounding action fail.
  const remove = (file: string) =>
    bucket()
      .remove([file])
      .catch(() => {})

  async function upload({ bytes, mime }: Stored): Promise<string> {
    // Each upload gets a fresh name and never overwrites, so a file can be cached for a year
    // (31536000 seconds) without going stale.
    const file = newUuid()
    const options = { contentType: mime, cacheControl: '31536000', upsert: false }
    const { error } = await bucket().upload(file, bytes, options)
    if (error) throw error
    return file
  }

  // The name is settled before the call, so a repeated attempt refers to the same file and can't
  // create a second entry. The second function takes the upload back.
  const use = (file: string, name: string, given: Row) =>
    register(
      () => askAs(remote, name, given),
      () => remove(file),
    )

  return {
    myStickers: async () => (await read('my_stickers'))?.map(stickerOf) ?? null,

    async createSticker(picture, emoji, packId = null) {
      const file = await upload(picture)
      const given = { p_id: file, p_emoji: emoji, ...(packId && { p_pack: packId }) }
      await use(file, 'create_sticker', given)
      // Put together from what was sent, without reading it back. A local uri is kept, which shows
      // the picture without downloading it.
      return {
        id: customStickerId(file),
        emoji: emoji.trim() || '🙂',
        uri: isLocal(picture.uri) ? picture.uri : stickerFileUrl(file)!,
        animated: picture.animated || picture.mime === 'image/gif',
        mine: true,
        packId,
      }
    },

    async myStickerPacks() {
      const rows = await read('my_sticker_packs')
      return rows && packsOf(rows)
    },
    async stickerPackFor(stickerId) {
      const rows = await read('sticker_pack_for', { p_sticker: fileOf(stickerId) })
      return packsOf(rows ?? [])[0] ?? null
    },
    async createStickerPack(title) {
      const id = String(await order('create_sticker_pack', { p_title: title }))
      // The backend returns only the id, so the title is tidied here: '  Sleepy   foxes ' becomes
      // 'Sleepy foxes', cut to the greatest length.
      const kept = cutText(title.trim().replace(/\s+/g, ' '), 0, LONGEST.stickerPack)
      return { id, title: kept, mine: true, stickers: [] }
    },
    async renameStickerPack(packId, title) {
      await order('rename_sticker_pack', { p_pack: packId, p_title: title })
    },
    async addStickerPack(packId) {
      await order('add_sticker_pack', { p_pack: packId })
    },
    async removeStickerPack(packId) {
      await order('remove_sticker_pack', { p_pack: packId })
    },
    async removePackSticker(stickerId) {
      await order('remove_pack_sticker', { p_sticker: fileOf(stickerId) })
    },

    async stickerSounds(stickerIds) {
      // Stickers that aren't custom are dropped and duplicates asked for once.
      const files = [...new Set(stickerIds.filter(isCustomSticker).map(customStickerFile))]
      const found: Row[] = []
      let from = 0
      // Runs at least once, so even an empty list finds out whether the backend supports sounds.
      do {
        const rows = await read('sticker_sounds', { p_ids: files.slice(from, from + MOST_SOUNDS) })
        if (!rows) {
          setStickerSoundsSupported(false)
          return null
        }
        found.push(...rows)
        from += MOST_SOUNDS
      } while (from < files.length)
      setStickerSoundsSupported(true)
      return found.map(({ sticker_id, sound, sound_ms }) => ({
        id: customStickerId(sticker_id),
        sound,
        ms: sound_ms,
      }))
    },
    async setStickerSound(stickerId, sound) {
      const p_sticker = fileOf(stickerId)
      // Looked up before the change, while the registry can still name the previous file.
      const old = stickerSoundOf(stickerId)?.file
      const file = sound && (await upload(sound))
      const given = { p_sticker, p_sound: file, p_ms: sound && sound.ms }
      // Taking a sound away uploads nothing, so there is no file to remove after a refusal.
      if (file) await use(file, 'set_sticker_sound', given)
      else await order('set_sticker_sound', given)
      // Only now does the backend no longer point to the old file. Had the call above thrown, the
      // old sound would still be in place.
      if (old && old !== file) await remove(old)
      return file
    },

    async addSticker(stickerId) {
      await order('add_sticker', { p_sticker: fileOf(stickerId) })
    },
    async removeSticker(stickerId) {
      await order('remove_sticker', { p_sticker: fileOf(stickerId) })
    },
  } satisfies StickersApi
}
