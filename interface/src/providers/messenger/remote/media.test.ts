/*
 * Sends, forwards and edits photos, films, files and voice messages between two test people, and
 * makes chosen server calls fail, stall or lose their answer. The tests share one chat and one
 * server, so they compare counts before and after or look at the newest message instead of
 * expecting an empty chat. For the same reason they have to run one after another: a message sent
 * in between would change what `last` returns. Most checks read the chat through `bob`, so they
 * test what the server delivers and not what the sender's own call returned.
 */
import { createHash } from 'node:crypto'
import { beforeAll, expect, it, vi } from 'vitest'
import { forgetAllFileLinks } from '@/lib/backend/files'
import { forgetLink } from '@/lib/backend/signed-links'
import type { MessagePatch } from '@/lib/messenger/areas/messages'
import { type Forwarding, forwardMany } from '@/lib/messenger/forward-many'
import type { MessageView } from '@/lib/messenger/records/message'
import { PageRequest } from '@/lib/net/testing'
import { createPhotoQueue } from './core/photo-queue'
import { twoPeople } from './core/testing'

const here = twoPeople()
// One server takes the uploads of all the tests below, so its limit has to leave room for their
// sum.
beforeAll(() => here.server.limit('uploads', 1000))

/**
 * Four leading JPEG bytes followed by one letter 300 times. The last byte of the decoded file
 * therefore still tells which photo it is, which is what `lettersOf` reads.
 */
const jpeg = (letter: string) => btoa(`\xff\xd8\xff\xe0${letter.repeat(300)}`)
/**
 * The preview holds different bytes from the photo, so a preview served in place of the photo
 * would end in "l" and break the letter checks.
 */
const photo = (letter: string) => ({
  uri: 'blob:gone',
  base64: jpeg(letter),
  mime: 'image/jpeg',
  width: 4,
  height: 3,
  preview: { base64: jpeg('small'), width: 2, height: 1 },
})
const album = (letters: string) => [...letters].map(photo)

/**
 * The buffer is filled with the repeated word "film" and then its start is overwritten with an MP4
 * `ftyp` header, so the content begins like a real film whatever the size.
 */
const mp4 = (size: number) => {
  const bytes = Buffer.alloc(size, 'film')
  bytes.write('\0\0\0\x18ftypmp42', 0, 'latin1')
  return new Blob([bytes], { type: 'video/mp4' })
}
/**
 * The duration has a fraction on purpose: 1500.4 has to come back from the server as 1500.
 */
const film = (size: number) => ({
  uri: 'blob:film',
  mime: 'video/mp4',
  width: 640,
  height: 360,
  durationMs: 1500.4,
  size,
  file: mp4(size),
  poster: { uri: 'blob:poster', width: 64, height: 36, file: new Blob([Buffer.from(jpeg('p'), 'base64')]) },
})

const bytesAt = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer())
const sha = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')
/**
 * Throws no error for an empty chat, since the `!` is only for the compiler; callers use it after
 * something was sent.
 */
const last = async (api = here.bob.api, chat = here.chat): Promise<MessageView> =>
  (await api.listMessages(chat)).at(-1)!
/** Which letters an album's photos hold, by their bytes. */
const lettersOf = async ({ attachments = [] }: MessageView) =>
  (await Promise.all(attachments.map(async ({ url }) => (await bytesAt(url)).toString().at(-1)))).join('')
/**
 * Counts the stored files of the whole server, not of one chat, so only a comparison of two
 * readings means anything.
 */
const stored = async () => {
  const [row] = await here.server.own(query => query('select count(*)::int as files from app.stored_files'))
  return row!.files as number
}

it('sends an album in its order, once, though the answer is lost', async () => {
  const { ann, bob, chat, server } = here
  // The server carries out the send but its answer is lost, so the sender has to find out that the
  // album arrived. Sending it blindly a second time would make the count below grow by 2.
  server.fail({ on: 'rpc/send_album', times: 1, loseAnswer: true })
  const before = (await bob.api.listMessages(chat)).length
  const counts: number[] = []
  const sent = await ann.api.sendAlbum(chat, album('edcba'), ' Trip ', null, null, n => counts.push(n))
  // The caption comes back trimmed, and the progress callback counts finished photos from 1 to 5,
  // without a call for the previews.
  expect([sent.body, sent.status, counts]).toEqual(['Trip', 'sent', [1, 2, 3, 4, 5]])
  const seen = await bob.api.listMessages(chat)
  expect(seen.length - before).toBe(1)
  // The letters run backwards, so an album sorted by anything other than the given order would not
  // read "edcba".
  expect([seen.at(-1)!.id, await lettersOf(seen.at(-1)!)]).toEqual([sent.id, 'edcba'])
  expect(seen.at(-1)!.attachments![0]!.previewUrl).toBeTruthy()
})

it.each([
  ['an upload fails', { on: 'POST /sb/storage/v1/object/attachments/.*jpg$', every: 5, times: 1 }],
  ['the send is refused', { on: 'rpc/send_album', times: 1 }],
  ['the send never arrives', { on: 'rpc/send_album', times: 1, answer: { status: 503, text: '' } }],
])('leaves no file behind when %s, and can be sent again', async (_, fault) => {
  const { ann, chat, server } = here
  const before = await stored()
  // The default answer is a refusal with status 400. As `fault` is spread last, the third case
  // replaces it with a 503 without text.
  server.fail({ answer: { status: 400, json: { message: 'refused' } }, ...fault })
  await expect(ann.api.sendAlbum(chat, album('abcde'), '')).rejects.toBeTruthy()
  // Photos that were uploaded before the failure must be gone again, with their previews. The
  // fault applies once, so the same album then goes through.
  expect(await stored()).toBe(before)
  const { id } = await ann.api.sendAlbum(chat, album('abcde'), '')
  expect((await last()).id).toBe(id)
})

it('takes as many photos as an album may hold', async () => {
  const { ann, chat } = here
  // Ten photos are too many beside a caption, yet the last line sends ten with a caption of two
  // spaces, which is trimmed to nothing before the limit is chosen.
  await expect(ann.api.sendAlbum(chat, album('0123456789'), 'Hi')).rejects.toThrow('too_many_photos')
  await expect(ann.api.sendAlbum(chat, [], '')).rejects.toThrow('no_photos')
  expect((await ann.api.sendAlbum(chat, album('0123456789'), '  ')).attachments).toHaveLength(10)
})

it('goes on with a large film where its line broke', async () => {
  const { ann, chat, server } = here
  const video = film(9 * 2 ** 20)
  // Spying on the request prototype catches each upload request, whichever instance sends it, so
  // the bytes that really went out can be added up.
  const put = vi.spyOn(PageRequest.prototype, 'send')
  server.fail({ on: 'PUT /v1/uploads', every: 3, times: 1, loseAnswer: true })
  const parts: number[] = []
  const hooks = { onProgress: (part: number) => parts.push(part) }
  const sent = await ann.api.sendVideo(chat, video, 'Look', null, hooks)
  const bytes = put.mock.calls.reduce((sum, [{ size }]) => sum + size, 0)
  // The film has 9,437,184 bytes, so at most about 12.3 million may be sent. Resuming after the
  // lost answer repeats a part at most; starting over would go past the limit.
  expect(bytes).toBeLessThan(video.size * 1.3)
  // Sorting the progress values must change nothing: progress never falls back, not even after the
  // broken part, and it ends at exactly 1.
  expect([parts.at(-1), parts.toSorted((a, b) => a - b)]).toEqual([1, parts])

  const seen = await last()
  expect(seen).toMatchObject({ id: sent.id, body: 'Look' })
  expect(seen.attachment).toMatchObject({ kind: 'video', width: 640, durationMs: 1500, size: video.size })
  // Equal hashes show that the resumed parts were joined without a gap or an overlap.
  expect(sha(await bytesAt(seen.attachment!.url))).toBe(sha(Buffer.from(await video.file.arrayBuffer())))
  expect((await bytesAt(seen.attachment!.posterUrl!)).length).toBe(video.poster.file.size)
})

it('sends a file once, though the answer is lost, and stops when it is told to', async () => {
  const { ann, bob, chat, server } = here
  const text = new Blob(['plan'], { type: 'text/plain' })
  const file = { uri: 'blob:plan', mime: 'text/plain', name: 'План.txt', size: 4, file: text }
  server.fail({ on: 'rpc/send_file', times: 1, loseAnswer: true })
  const before = (await bob.api.listMessages(chat)).length
  const { id } = await ann.api.sendFile(chat, file)
  const seen = await bob.api.listMessages(chat)
  expect(seen.length - before).toBe(1)
  expect(seen.at(-1)).toMatchObject({ id, attachment: { kind: 'file', name: 'План.txt', size: 4 } })
  // The signal is aborted before the call starts, so the second send must reject and leave the
  // first file as the newest message.
  const signal = AbortSignal.abort()
  await expect(ann.api.sendFile(chat, file, null, { signal })).rejects.toBeTruthy()
  expect((await last()).id).toBe(id)
})

it('sends nothing as somebody else who has signed in meanwhile', async () => {
  const { ann, bob, chat } = here
  const before = (await bob.api.listMessages(chat)).length
  // The send is started but not awaited, and the rejection handler is attached at once, so that
  // the session can change while the upload is under way.
  const sending = expect(ann.api.sendAlbum(chat, album('abc'), '')).rejects.toThrow('account_left')
  await ann.db.auth.setSession(bob.session)
  await sending
  expect((await bob.api.listMessages(chat)).length).toBe(before)
  // Later tests send through the same client, so it gets its own session back.
  await ann.db.auth.setSession(ann.session)
})

it('sends again what is stored already without its bytes', async () => {
  const { ann, chat } = here
  const video = { ...film(5000), gif: true, reuseKey: 'my:1' }
  const kept = new Map<string, string>()
  // The record of sent media needs a storage that lasts between the two sends; a map takes the
  // place of the browser's.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  })
  vi.stubGlobal('location', { origin: 'https://here' })
  await ann.api.sendVideo(chat, video, '')
  // The spy is set after the first send, which does upload. The second finds the film under its
  // `reuseKey` and has it copied at the service, so no upload request may appear.
  const put = vi.spyOn(PageRequest.prototype, 'send')
  await ann.api.sendVideo(chat, video, '')
  expect(put).not.toHaveBeenCalled()
  expect((await last()).attachment).toMatchObject({ name: 'velmo-gif.mp4', posterUrl: expect.any(String) })
})

it('shows a photo that can be seen once only when it is opened', async () => {
  const { ann, bob, chat } = here
  await ann.api.sendPhoto(chat, { ...photo('x'), viewOnce: true, viewOnceSeconds: 10 })
  const { viewOnce, attachment } = await last()
  // The recipient's list tells that the photo exists but gives an empty link.
  expect([viewOnce, attachment!.url]).toEqual([true, ''])
  await ann.api.sendVideo(chat, { ...film(5000), viewOnce: true }, 'No caption')
  const sealed = await last()
  // A caption given with a film that can be seen once is dropped before sending, so the body is
  // empty too.
  expect([sealed.body, sealed.attachment!.url]).toEqual(['', ''])
  forgetAllFileLinks()
  expect(await bob.api.viewOnceMedia(sealed.id, sealed.attachment!)).toBeNull()
})

it('forwards all kinds, with the first author or without', async () => {
  const { ann, bob, chat } = here
  const saved = await bob.api.savedChat()
  // The recording's own type, audio/webm, disagrees with the given audio/mp4. `sendVoice` goes by
  // the recording and stores it as webm.
  const voice = {
    uri: 'data:audio/webm;codecs=opus;base64,GkXfowAAAAAAAAA=',
    mime: 'audio/mp4',
    durationMs: 900,
  }
  await ann.api.sendMessage(chat, 'Words')
  await ann.api.sendVoice(chat, voice)
  await ann.api.sendAlbum(chat, album('xyz'), 'Three')
  await ann.api.sendVideo(chat, film(5000), 'Film')
  // The last four messages are exactly those sent above: text, voice, album and film.
  for (const message of (await bob.api.listMessages(chat)).slice(-4)) {
    const copy = await bob.api.forwardMessage(message, saved)
    const seen = await last(bob.api, saved)
    expect(seen).toMatchObject({ id: copy.id, body: message.body, forwardedFrom: ann.id })
    expect(copy.forwardedName).toBe('Ann Lee')
    const kinds = (each: MessageView) => each.attachments?.map(({ kind }) => kind)
    expect([kinds(seen), kinds(copy)]).toEqual([kinds(message), kinds(message)])
    // The first message may go.
    await ann.api.deleteMessage(message.id)
    // With the original deleted, the files can still be read only if the copy has files of its
    // own.
    for (const { url } of seen.attachments ?? []) expect((await bytesAt(url)).length).toBeGreaterThan(5)
  }
  // Hiding the author must also clear the author that the saved copy already carries.
  const again = await bob.api.forwardMessage(await last(bob.api, saved), chat, null, null, true)
  expect([again.forwardedFrom, (await last(ann.api)).forwardedFrom]).toEqual([null, null])
})

it('forwards a text once, with its comment, when only the answer is lost', async () => {
  const { ann, bob, chat, server } = here
  const to = await bob.api.savedChat()
  const told = await ann.api.sendMessage(chat, 'Ask **them** @annie')
  const [message] = await bob.api.messagesByIds(chat, [told.id])
  // The `reached` map is shared by both calls below, because spreading `order` copies only the
  // reference to it. What the first call learned is thus known to the second.
  const order: Forwarding = {
    ...{ messages: [message!], targets: [{ id: to }], comment: 'Look', reached: new Map() },
    ...{ hideAuthor: false, sourceOf: () => null, fromChannel: false },
  }
  server.fail({ on: 'rpc/forward_text', times: 1, loseAnswer: true })
  await expect(forwardMany(bob.api, order)).rejects.toThrow()
  // The server would know the very same request again.
  await forwardMany(bob.api, { ...order, hideAuthor: true })
  const copies = (await bob.api.listMessages(to)).filter(({ body }) => body === message!.body)
  expect(copies.map(({ forwardComment }) => forwardComment)).toEqual(['Look'])
})

it('forwards photos that have no link yet, and says which of an album are missing', async () => {
  const { ann, bob, chat } = here
  const saved = await bob.api.savedChat()
  const { id } = await ann.api.sendAlbum(chat, album('uv'), '')
  // Without its attachments the message looks like a plain text; `mediaMissing` is what sends it
  // down the path that copies files.
  const { attachments: _, attachment: __, ...bare } = await last()
  await bob.api.forwardMessage({ ...bare, mediaMissing: true }, saved)
  const copy = await last(bob.api, saved)
  expect([await lettersOf(copy), copy.mediaMissing]).toEqual(['uv', undefined])

  const [first] = (await last()).attachments!
  // `from` returns a new object with each call, so the method is replaced on the prototype, where
  // all of them find it.
  const sign = vi.spyOn(Object.getPrototypeOf(bob.db.storage.from('attachments')), 'createSignedUrls')
  sign.mockResolvedValue({ data: null, error: new Error('busy') })
  // Only the first photo loses its remembered link. Signing fails, so "u" drops out while "v" is
  // still shown from its known link, and the message is marked as incomplete.
  forgetLink(first!.path!)
  const [part] = await bob.api.messagesByIds(chat, [id])
  expect([await lettersOf(part!), part!.mediaMissing]).toEqual(['v', true])
  sign.mockRestore()
  expect((await bob.api.messagesByIds(chat, [id]))[0]).toMatchObject({ mediaMissing: undefined })
})

it('changes the photos of an album that was sent', async () => {
  const { ann, chat } = here
  const { id, attachments } = await ann.api.sendAlbum(chat, album('abc'), '')
  const [first, second] = attachments!
  await ann.api.replaceMessagePhoto(id, first!.path!, photo('n'))
  await ann.api.removeMessagePhoto(id, second!.path!)
  // Replacing "a" gives "nbc" in the same order, and removing "b" leaves "nc".
  expect(await lettersOf(await last())).toBe('nc')
  // A path under `srv/` belongs to the file service and is refused before the new photo is
  // uploaded.
  await expect(ann.api.replaceMessagePhoto(id, 'srv/x.mp4', photo('n'))).rejects.toThrow('not_editable')
})

it('tells what became of a message while its new photos were read, and never what was before', async () => {
  const { ann, bob, chat, server } = here
  const { id, attachments } = await ann.api.sendAlbum(chat, album('abc'), 'Old')
  const patches: MessagePatch[] = []
  const ready = vi.fn()
  const stop = bob.api.watchMessages(
    chat,
    () => {},
    patch => patches.push(patch),
    undefined,
    undefined,
    undefined,
    ready,
  )
  // Changes made before the watch is ready could be missed, so nothing is edited until then.
  await expect.poll(() => ready).toHaveBeenCalled()
  // The first reading ends after the second.
  server.fail({ on: 'GET .*message_attachments', times: 1, delayMs: 1200 })
  await ann.api.removeMessagePhoto(id, attachments![0]!.path!)
  // Waits until the first change was noticed, so that the delay of 1200 ms is taken by its reading
  // and the next one of 400 ms by the second.
  await expect.poll(() => patches).toHaveLength(1)
  server.fail({ on: 'GET .*message_attachments', times: 1, delayMs: 400 })
  await ann.api.removeMessagePhoto(id, attachments![1]!.path!)
  await ann.api.editMessage(id, 'New')
  await expect.poll(() => patches.at(-1)?.attachments).toHaveLength(1)
  // By now the slow first reading has surely come back, with two photos. The last patch must still
  // hold one photo and the new text.
  await new Promise(done => setTimeout(done, 1200))
  expect([patches.at(-1)!.body, patches.at(-1)!.attachments?.length]).toEqual(['New', 1])
  stop()
})

it('keeps photos for a message that is still to come', async () => {
  const { ann, chat } = here
  const queue = createPhotoQueue(ann.db)
  const { items, placed } = await queue.upload(`${chat}/`, album('ab'))
  // Two photos make four stored files, as each has a preview.
  expect([items.length, placed.length]).toEqual([2, 4])
  const links = await queue.signed([{ items }, { items: null }])
  // The third item has a path that was never signed. It is left out instead of shown with a broken
  // link, so the letters stay "ab".
  const attachments = queue.attachments([...items, { ...items[0]!, path: 'gone' }], links)
  expect(await lettersOf({ attachments } as MessageView)).toBe('ab')
  expect(attachments[0]).toMatchObject({ kind: 'image', width: 4, previewUrl: expect.any(String) })
})
