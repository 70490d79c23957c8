/*
 * Follows stickers and packs between two people against a test backend: sharing, renaming and
 * removing, then lost answers, refusals, a changed account and a backend without the feature. The
 * tests share one pair of people and one server, so later ones compare with what was there before,
 * and the one that hides functions comes last.
 */
import { expect, it, vi } from 'vitest'
import { customStickerUri } from '@/lib/stickers/custom'
import { twoPeople } from './core/testing'

const here = twoPeople()

/**
 * Starts with the signature of a GIF and says animated: false, so the animated: true expected
 * later has to come from the MIME type.
 */
const picture = () => ({
  bytes: new Uint8Array(new TextEncoder().encode('GIF89a'.padEnd(64, '\x01'))),
  mime: 'image/gif',
  uri: 'blob:here',
  animated: false,
})
const exists = async (id: string) => (await fetch(customStickerUri(id)!)).ok

it('a pack goes from its maker to whoever meets one of its stickers', async () => {
  const { ann, bob, chat } = here
  const pack = await ann.api.createStickerPack('  Sleepy   foxes ')
  expect(pack).toMatchObject({ title: 'Sleepy foxes', mine: true, stickers: [] })
  expect(await ann.api.myStickerPacks()).toMatchObject([{ id: pack.id, stickers: [] }])
  const made = []
  // The blank emoji is there to bring out the default one.
  for (const emoji of ['🦊', '😴', ' ']) made.push(await ann.api.createSticker(picture(), emoji, pack.id))
  expect(made[2]).toMatchObject({ emoji: '🙂', uri: 'blob:here', animated: true, packId: pack.id })

  const id = made[0]!.id
  await ann.api.sendSticker(chat, id)
  const found = await bob.api.stickerPackFor(id)
  expect(found).toMatchObject({ title: 'Sleepy foxes', mine: false, added: false })
  expect(found!.stickers.map(({ emoji }) => emoji)).toEqual(['🦊', '😴', '🙂'])
  expect((await fetch(found!.stickers[1]!.uri)).headers.get('content-type')).toBe('image/gif')

  // Bob adds the pack before Ann changes it. He then sees the new title and the loss of one
  // sticker, but keeps the pack after Ann has removed it from her own list.
  await bob.api.addStickerPack(pack.id)
  await ann.api.renameStickerPack(pack.id, 'Foxes')
  await ann.api.removePackSticker(made[1]!.id)
  await ann.api.removeStickerPack(pack.id)
  expect(await ann.api.myStickerPacks()).toEqual([])
  expect(await bob.api.myStickerPacks()).toMatchObject([
    { title: 'Foxes', mine: false, stickers: [{ emoji: '🦊' }, { emoji: '🙂' }] },
  ])
  await expect(bob.api.renameStickerPack(pack.id, 'Mine')).rejects.toMatchObject({ code: 'VE055' })
  expect(await bob.api.stickerPackFor(made[1]!.id)).toBeNull()
  // This id belongs to no custom sticker, so the error is recognised by its message, not by a code
  // as above.
  await expect(bob.api.removeSticker('dragons/hello')).rejects.toThrow('VE055')
})

it('a lost answer costs no sticker its picture, a refusal leaves none behind', async () => {
  const { ann, server } = here
  const before = (await ann.api.myStickers())!.length
  const rpc = ann.db.rpc.bind(ann.db)
  const seen: string[] = []
  let lose = 1
  // Wraps the real call: create_sticker reaches the backend each time, but the first answer is
  // replaced by a network failure. With lose at 1, the first check fails and loses the answer, the
  // second finds 0 and lets it through.
  ann.db.rpc = ((name: string, given: { p_id: string }) => {
    const answer = rpc(name, given)
    if (name !== 'create_sticker') return answer
    seen.push(given.p_id)
    if (lose-- <= 0) return answer
    return answer.then(() => ({ data: null, error: { message: 'Failed to fetch' }, status: 0 }))
  }) as never
  const sticker = await ann.api.createSticker(picture(), '🐻')
  // The repeated call uses the same id, which is why only one sticker is added in spite of two
  // requests.
  expect(seen).toEqual([seen[0], seen[0]])
  expect(await exists(sticker.id)).toBe(true)
  expect(await ann.api.myStickers()).toHaveLength(before + 1)

  // Ann already has more than one sticker, so the next is refused, and the picture uploaded for it
  // has to disappear.
  await server.limit('stickers', 1)
  await expect(ann.api.createSticker(picture(), '🐻')).rejects.toMatchObject({ code: 'VE054' })
  expect(await exists(`u/${seen.at(-1)}`)).toBe(false)
  ann.db.rpc = rpc
})

it('gives no sticker to whoever has signed in meanwhile', async () => {
  const { ann, bob } = here
  const before = await bob.api.myStickers()
  // Ann's client now answers with Bob's session, as if the account had changed under a running
  // call.
  vi.spyOn(ann.db.auth, 'getSession').mockImplementation(() => bob.db.auth.getSession())
  await expect(ann.api.createSticker(picture(), '🐻')).rejects.toThrow('account_left')
  await expect(ann.api.createStickerPack('Bears')).rejects.toThrow('account_left')
  expect(await bob.api.myStickers()).toEqual(before)
})

it('says that the backend has no stickers of people’s own', async () => {
  const { ann, server } = here
  server.hide('my_stickers()', 'my_sticker_packs()', 'sticker_sounds()')
  expect(await ann.api.myStickers()).toBeNull()
  expect(await ann.api.myStickerPacks()).toBeNull()
  // Even an empty list of ids sends one request, and that shows the functions are missing.
  expect(await ann.api.stickerSounds([])).toBeNull()
})
