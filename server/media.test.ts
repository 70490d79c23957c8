/*
 * Drives uploads, links, attachments, forwards and avatars through the clients of three people:
 * two who share a direct chat, and an outsider. A file is first stored, then named in a message by
 * an RPC, and then read through a signed link, so a test can check access at each of these steps.
 * The server, its chat, its limits and its files are shared, which is why tests make new paths and
 * compare file counts instead of expecting an empty store. Time passes through `server.advance`,
 * also with 0 where something should have been cleaned up.
 */
import { existsSync, readdirSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // The tests send in quick succession from the same few accounts, so the limit on messages has to
  // be out of their way.
  await server.limit('messages', 1000)
})
afterAll(() => server.close())

/**
 * A JPEG's first four bytes and a hundred of filler make the 104 bytes that the first test expects
 * as size. Another `mark` gives other content, so a read can be told from a read of some other
 * file.
 */
const jpeg = (mark = 0) => new Uint8Array([0xff, 0xd8, 0xff, 0xe0, ...Array(100).fill(mark)])
const voice = () => new TextEncoder().encode(`OggS${'.'.repeat(60)}`)

let names = 0
/**
 * The counter keeps paths apart that are made within one millisecond. The folder is the id of a
 * conversation, and uploads are judged by it: `elsewhere/x.jpg` is refused with `not_member`
 * below.
 */
const newPath = (folder = chat, ext = 'jpg') => `${folder}/${Date.now()}-${++names}.${ext}`
const bucket = ({ db }: Somebody, name = 'attachments') => db.storage.from(name)
/**
 * Without `upsert` a second upload to the same path is a 409, not a replacement.
 */
const kept = { cacheControl: '31536000', upsert: false }

/**
 * For uploads that have to succeed: a refusal is thrown, so that a test doesn't go on without its
 * file. The defaults are evaluated anew with each call, which gives each its own path.
 */
async function store(
  person: Somebody,
  path = newPath(),
  bytes: Uint8Array | Blob = jpeg(),
  contentType = 'image/jpeg',
) {
  const { error } = await bucket(person).upload(path, bytes, { ...kept, contentType })
  if (error) throw error
  return path
}

/**
 * Type and size are false on purpose: the first test sends a JPEG of 104 bytes as a GIF of 1 and
 * expects the file's own values. `more` comes last so that it can override any of these. The
 * answer is returned as it is, as some callers want the refusal.
 */
const photo = (person: Somebody, p_path: string, more = {}) =>
  person.db.rpc('send_attachment', {
    p_conversation: chat,
    p_path,
    p_mime: 'image/gif',
    p_size: 1,
    p_type: 'image',
    p_width: 4,
    p_height: 3,
    p_duration_ms: null,
    p_reply_to: null,
    ...more,
  })
const attachments = async (person: Somebody, message: string) =>
  good(
    person.db
      .from('message_attachments')
      .select('storage_path, mime_type, size_bytes, position')
      .eq('message_id', message)
      .order('position'),
  )
/**
 * The links are asked for a week, 604,800 seconds. Answers stand in the order of the paths, and
 * one without a link becomes null, so that a single comparison shows which paths a person may
 * read.
 */
const sign = async (person: Somebody, ...paths: string[]) =>
  (await good(bucket(person).createSignedUrls(paths, 604_800))).map(({ signedUrl }) => signedUrl || null)
const filesOnDisk = () => readdirSync(server.copy.files).length

test('a photo goes from one person to the other, and with its message', async () => {
  const path = await store(ann, newPath(), new Blob([jpeg(7)], { type: 'image/jpeg' }))
  // A preview lies beside its photo under the same name with `.p.jpg` added. The message doesn't
  // name it, yet it is readable and deleted together with the photo.
  await store(ann, `${path}.p.jpg`)
  // Counted with both files in place, so the deletion at the end has to leave two fewer.
  const before = filesOnDisk()
  const id = await good(photo(ann, path))
  // Size and type are the file's own.
  expect(await attachments(bob, id)).toEqual([
    { storage_path: path, mime_type: 'image/jpeg', size_bytes: 104, position: 0 },
  ])
  // Bob uploaded neither file and may read both through the message. A path that doesn't exist
  // gives him the same null that Eve gets for one that does.
  const [link, preview, missing] = await sign(bob, path, `${path}.p.jpg`, `${path}.no`)
  expect([preview, missing]).toEqual([expect.any(String), null])
  expect(await sign(eve, path)).toEqual([null])
  // Both ends of a range are included: 0-3 are four bytes, the same as `slice(0, 4)`.
  const answer = await fetch(link!, { headers: { range: 'bytes=0-3' } })
  expect([answer.status, answer.headers.get('content-range')]).toEqual([206, 'bytes 0-3/104'])
  expect(new Uint8Array(await answer.arrayBuffer())).toEqual(jpeg(7).slice(0, 4))
  expect(answer.headers.get('x-content-type-options')).toBe('nosniff')
  expect(answer.headers.get('content-security-policy')).toContain('sandbox')
  expect((await fetch(`${link}x`)).status).toBe(400)

  // Used once, and nobody's to remove while the message lives.
  expect((await photo(ann, path)).error).toMatchObject({ message: 'files_gone', code: 'VE004' })
  // Removing a file that is in use isn't an error: the answer lists what was removed, here
  // nothing.
  expect(await good(bucket(ann).remove([path, `${path}.p.jpg`]))).toEqual([])
  await bob.db.rpc('delete_message', { p_message: id })
  // The clock doesn't move, but what is due gets done: the photo and its preview are expected to
  // be gone from the disk after this. The link was signed for a week and still ends with its file.
  await server.advance(0)
  expect((await fetch(link!)).status).toBe(404)
  expect(filesOnDisk()).toBe(before - 2)
})

test('a photo that no message took goes after two days', async () => {
  const sent = await store(ann, newPath(), new Blob([jpeg(7)], { type: 'image/jpeg' }))
  await store(ann, `${sent}.p.jpg`)
  await good(photo(ann, sent))
  const unsent = await store(ann, newPath())
  // A first pass while the file is new, to show that it isn't taken too early.
  await server.advance(0)
  expect(await sign(ann, unsent)).toEqual([expect.any(String)])
  // The rows are made older instead of the clock being moved. All stored files age alike, also the
  // sent photo and its preview, so it must be the message that keeps those two. The time in
  // `app.swept` goes back as well, or the next pass might not be due.
  await server.own(async query => {
    await query("update app.stored_files set created_at = created_at - interval '2 days'")
    await query("update app.swept set at = at - interval '2 days'")
  })
  await server.advance(0)
  expect(await sign(ann, unsent, sent, `${sent}.p.jpg`)).toEqual([
    null,
    expect.any(String),
    expect.any(String),
  ])
})

test('files are stored by those who may write, where they may write', async () => {
  // Unlike `store` it hands back the refusal, as status and word, and null for success.
  const put = async (person: Somebody, path: string, name = 'attachments') => {
    const { error } = await bucket(person, name).upload(path, jpeg(), { ...kept, contentType: 'image/jpeg' })
    return error && [(error as never as { statusCode: string }).statusCode, error.message]
  }
  const path = newPath()
  expect(await put(eve, path)).toEqual(['403', 'not_member'])
  expect(await put(ann, path)).toBeNull()
  expect(await put(ann, path)).toEqual(['409', 'The resource already exists'])
  // Bob is a member of the chat, and still can't put a preview beside a photo of Ann's.
  expect(await put(bob, `${path}.p.jpg`)).toEqual(['403', 'no_access'])
  expect(await put(ann, 'elsewhere/x.jpg')).toEqual(['403', 'not_member'])
  expect(await put(ann, `${ann.id}/1.jpg`, 'velmo-avatars')).toBeNull()
  expect(await put(ann, `${bob.id}/1.jpg`, 'velmo-avatars')).toEqual(['403', 'avatar_not_allowed'])
  // An upload belongs to its uploader until it is sent: Bob can neither send nor remove it, Ann
  // can remove it.
  expect((await photo(bob, path)).error?.message).toBe('files_gone')
  expect(await good(bucket(bob).remove([path]))).toEqual([])
  expect(await good(bucket(ann).remove([path]))).toMatchObject([{ name: path }])
  // An allowance of 0 refuses the very next upload, and 50 bytes are fewer than the 104 of one
  // `jpeg()`.
  const limits: [string, number, string][] = [
    ['uploads', 0, 'VE001'],
    ['person_bytes', 50, 'VE002'],
    ['server_bytes', 50, 'VE007'],
  ]
  for (const [name, amount, code] of limits) {
    // The old amount is put back after each try. Otherwise the next case could be refused for the
    // limit before it, and with another code.
    const [old] = await server.own(query => query('select amount from app.limits where name = $1', [name]))
    await server.limit(name, amount)
    expect(await put(ann, newPath())).toEqual(['403', code])
    await server.limit(name, old!.amount)
  }
})

test('what claims to be a photo must be one', async () => {
  const page = new TextEncoder().encode('<script>alert(1)</script>')
  // The upload itself passes, though its bytes are no JPEG. The refusal comes when a message wants
  // it as a photo, and the link serves it as plain bytes, so that a browser doesn't open it as a
  // page.
  const path = await store(ann, newPath(), page)
  expect(await word(photo(ann, path))).toBe('Неизвестный тип вложения')
  const [link] = await sign(ann, path)
  expect((await fetch(link!)).headers.get('content-type')).toBe('application/octet-stream')
  const recording = await store(ann, newPath(chat, 'ogg'), voice(), 'audio/ogg')
  expect(await word(photo(ann, recording))).toBe('Неизвестный тип вложения')
  // The refusal before didn't use the recording up: the same path goes out once it is sent as
  // audio.
  expect(await word(photo(ann, recording, { p_type: 'audio', p_duration_ms: 900 }))).toBeNull()
})

test('an album holds ten photos, or nine and a text', async () => {
  const items = (paths: string[]) =>
    paths.map(path => ({ path, mime: 'image/jpeg', size: 1, width: 4, height: 3 }))
  const album = (p_body: string, paths: string[]) =>
    ann.db.rpc('send_album', { p_conversation: chat, p_body, p_items: items(paths), p_reply_to: null })
  // The uploads run side by side, but `Promise.all` keeps their order, which is the order the
  // album has to show.
  const paths = await Promise.all(Array.from({ length: 10 }, () => store(ann)))
  expect((await album('Text', paths)).error?.code).toBe('VE003')
  // `x` was never stored, yet eleven entries give VE003: the number is judged before the files.
  // Ten entries with `x` among them pass that and give VE004.
  expect((await album('', [...paths, 'x'])).error?.code).toBe('VE003')
  expect((await album('', [...paths.slice(1), 'x'])).error?.code).toBe('VE004')
  // A blank text counts as none, so ten photos fit. The refused albums before haven't used up
  // their files.
  const id = await good(album(' ', paths))
  expect((await attachments(bob, id)).map(({ storage_path }) => storage_path)).toEqual(paths)
  expect(await good(ann.db.rpc('set_message_effect', { p_message: id, p_effect: 'party' }))).toBe(true)
  expect((await bob.db.rpc('set_message_effect', { p_message: id, p_effect: 'party' })).data).toBe(false)

  const replace = (person: Somebody, p_old_path: string, p_path: string) =>
    person.db.rpc('replace_message_photo', {
      p_message: id,
      p_old_path,
      p_path,
      p_mime: 'image/jpeg',
      p_size: 1,
      p_width: 4,
      p_height: 3,
    })
  const fresh = await store(ann)
  // Bob can see the message, so he is told that it isn't his to edit. Eve, who can't see it, gets
  // `no_subject` further down.
  expect(await word(replace(bob, paths[0]!, fresh))).toBe('not_editable')
  expect(await word(replace(ann, 'nowhere', fresh))).toBe('no_subject')
  expect(await word(replace(ann, paths[0]!, fresh))).toBeNull()
  expect(await sign(ann, paths[0]!)).toEqual([null])
  const remove = (person: Somebody, p_path: string) =>
    person.db.rpc('remove_message_photo', { p_message: id, p_path })
  expect(await word(remove(eve, fresh))).toBe('no_subject')
  // Nine of the first ten go, which leaves the replacement alone. It can't be removed, as the
  // album would be empty.
  for (const path of paths.slice(1)) expect(await word(remove(ann, path))).toBeNull()
  expect(await word(remove(ann, fresh))).toBe('last_photo')
  const [message] = await good(bob.db.from('messages').select('media_rev, edited_at').eq('id', id))
  // One replacement and nine removals make 10; refused attempts don't count.
  expect(message).toEqual({ media_rev: 10, edited_at: expect.any(String) })
})

test('view-once media is seen for a while, by the other, and is gone', async () => {
  // Without an argument `p_seconds` is left out of the call altogether, so that the server's own
  // default applies, which is 30 seconds as the expiry shows.
  const once = async (p_seconds?: number) => {
    const path = await store(ann)
    const given = {
      p_conversation: chat,
      p_path: path,
      p_mime: 'image/jpeg',
      p_size: 1,
      p_width: 4,
      p_height: 3,
      p_reply_to: null,
    }
    return {
      path,
      id: await good(
        ann.db.rpc('send_attachment_once', p_seconds === undefined ? given : { ...given, p_seconds }),
      ),
    }
  }
  const { path, id } = await once()
  expect(await sign(bob, path)).toEqual([null])
  expect(await word(ann.db.rpc('open_view_once', { p_message: id }))).toBe('view_once_own')
  const asked = Date.now()
  const expiry = await good(bob.db.rpc('open_view_once', { p_message: id }))
  // Expiry less 30 seconds is the moment of opening, which must lie between the two readings of
  // the clock here. This needs a server clock that no earlier test has moved forward.
  const opened = Date.parse(expiry) - 30_000
  expect([opened >= asked, opened <= Date.now()]).toEqual([true, true])
  const { signedUrl: link } = await good(bucket(bob).createSignedUrl(path, 60))
  await server.advance(20_000)
  // Opening again after 20 seconds returns the first expiry and doesn't start the time anew.
  expect(await good(bob.db.rpc('open_view_once', { p_message: id }))).toBe(expiry)
  // That makes 31 seconds, one past the expiry. Another 60 make 91, and by then the link gives
  // 404.
  await server.advance(11_000)
  // A slow link still gets it.
  const late = await fetch(link)
  expect([late.status, late.headers.get('cache-control')]).toEqual([200, 'no-store'])
  await server.advance(60_000)
  expect((await fetch(link)).status).toBe(404)
  expect(await word(bob.db.rpc('open_view_once', { p_message: id }))).toBe('no_subject')

  // With 0 seconds it is closing that ends it: the file can't be signed right after, without the
  // clock being moved, not even by its sender.
  const long = await once(0)
  await good(bob.db.rpc('open_view_once', { p_message: long.id }))
  expect(await word(bob.db.rpc('close_view_once', { p_message: long.id }))).toBeNull()
  expect(await sign(ann, long.path)).toEqual([null])
  const saved = await good(ann.db.rpc('saved_chat'))
  const inSaved = {
    p_conversation: saved,
    p_path: 'x',
    p_mime: '',
    p_size: 1,
    p_width: 1,
    p_height: 1,
    p_reply_to: null,
  }
  // `x` isn't a stored file, but the kind of chat is judged first, so the word is about that.
  expect((await ann.db.rpc('send_attachment_once', inSaved)).error).toMatchObject({
    message: 'view_once_dm',
    code: 'VE065',
  })
  expect(
    await word(bob.db.rpc('open_view_once', { p_message: await good(photo(ann, await store(ann))) })),
  ).toBe('not_view_once')
})

test('forwarding keeps the first author, unless they are to be hidden', async () => {
  const saved = await good(bob.db.rpc('saved_chat'))
  const { id } = await good(
    ann.db.from('messages').insert({ conversation_id: chat, body: 'Pass it on' }).select('id').single(),
  )
  const forward = (person: Somebody, p_message: string, p_to: string, more = {}) =>
    person.db.rpc('forward_text', { p_message, p_to, ...more })
  const read = async (message: string) =>
    (
      await good(
        bob.db.from('messages').select('body, sender_id, forwarded_from, forward_comment').eq('id', message),
      )
    )[0]
  // The comment waits for Bob's next forward to this chat and is used up by it: `first` carries it
  // trimmed, `second` has none. What `good` makes of the answer doesn't matter, as a comment that
  // wasn't kept would show in the next read.
  await good(bob.db.rpc('stage_forward_comment', { p_to: saved, p_comment: ' Look ' })).catch(() => {})
  const first = await good(forward(bob, id, saved))
  expect(await read(first)).toEqual({
    body: 'Pass it on',
    sender_id: bob.id,
    forwarded_from: ann.id,
    forward_comment: 'Look',
  })
  // `first` was sent by Bob, but a forward of it still names Ann.
  const second = await good(forward(bob, first, saved))
  expect(await read(second)).toMatchObject({ forwarded_from: ann.id, forward_comment: null })
  expect(await read(await good(forward(bob, first, saved, { p_hide_author: true })))).toMatchObject({
    forwarded_from: null,
  })
  expect(await word(bob.db.rpc('edit_message', { p_message: second, p_body: 'Changed' }))).toBe(
    'not_editable',
  )
  expect(await word(forward(eve, id, await good(eve.db.rpc('saved_chat'))))).toBe('message_not_yours')
  expect(await word(forward(bob, crypto.randomUUID(), saved))).toBe('message_gone')
  expect(await word(forward(ann, id, saved))).toBe('not_member')
  expect(await word(bob.db.rpc('stage_forward_comment', { p_to: saved, p_comment: 'x'.repeat(4001) }))).toBe(
    'comment_too_long',
  )

  const path = await store(ann)
  const picture = await good(photo(ann, path))
  const copy = newPath(saved)
  // Copying a file takes access to its source: Eve fails although the target is her own chat.
  expect((await bucket(eve).copy(path, newPath(await good(eve.db.rpc('saved_chat'))))).error).not.toBeNull()
  expect((await bucket(bob).copy(path, copy)).error).toBeNull()
  const items = [{ path: copy, mime: 'image/jpeg', size: 1, width: 4, height: 3 }]
  // `forward_text` doesn't take a picture. `forward_album` does, with files that were copied into
  // the target chat beforehand.
  expect(await word(forward(bob, picture, saved))).toBe('message_gone')
  const album = await good(bob.db.rpc('forward_album', { p_message: picture, p_to: saved, p_items: items }))
  // The original and its file go, and the forwarded picture must still load, since it has a file
  // of its own.
  await ann.db.rpc('delete_message', { p_message: picture })
  await server.advance(0)
  const [link] = await sign(bob, (await attachments(bob, album))[0]!.storage_path)
  expect((await fetch(link!)).status).toBe(200)
})

test('a copy of a post names its channel, never who wrote it, and leads there', async () => {
  const news = await server.makeChannel('News', ann, [bob])
  await server.own(query => query("update conversations set handle = 'thenews' where id = $1", [news]))
  const { id } = await good(
    ann.db.from('messages').insert({ conversation_id: news, body: 'Post' }).select('id').single(),
  )
  const copy = await good(bob.db.rpc('forward_text', { p_message: id, p_to: chat }))
  // Ann wrote the post, but the copy is Bob's message, and so the link is his to set.
  expect(await word(ann.db.rpc('set_forward_link', { p_message: copy, p_source: id }))).toBe(
    'message_not_yours',
  )
  expect(await word(bob.db.rpc('set_forward_link', { p_message: copy, p_source: id }))).toBeNull()
  const saved = await good(ann.db.rpc('saved_chat'))
  const second = await good(ann.db.rpc('forward_text', { p_message: copy, p_to: saved }))
  // The source here is the copy, not the post. The link still leads to the post itself, as both
  // copies answer with its id.
  await good(ann.db.rpc('set_forward_link', { p_message: second, p_source: copy }))
  for (const each of [copy, second]) {
    expect(await good(ann.db.rpc('forward_link', { p_message: each }))).toEqual([
      { handle: 'thenews', post: id },
    ])
    const author = ann.db.from('messages').select('forwarded_from, forwarded_name').eq('id', each)
    expect(await good(author)).toEqual([{ forwarded_from: null, forwarded_name: 'News' }])
  }
  // The link is worked out when asked for: once the channel is no longer public, the copies made
  // before lead nowhere.
  await server.own(query => query('update conversations set is_public = false where id = $1', [news]))
  expect(await good(ann.db.rpc('forward_link', { p_message: copy }))).toEqual([])
})

test('the newest avatar is the main one, until another is chosen', async () => {
  // The result of the upload isn't looked at, since a refusal is expected from `avatar_add`, which
  // runs either way. The answer is that refusal, or the path if there was none.
  const add = async (person: Somebody, folder: string, p_conversation: string | null) => {
    const p_path = `${folder}/g/${Date.now()}-${++names}.jpg`
    await bucket(person, 'velmo-avatars').upload(p_path, jpeg(), { ...kept, contentType: 'image/jpeg' })
    const refusal = await word(
      person.db.rpc('avatar_add', { p_conversation, p_path, p_video_path: null, p_duration_ms: null }),
    )
    return refusal ?? p_path
  }
  const main = async () =>
    (await good(bob.db.from('profiles').select('avatar_path').eq('id', ann.id)))[0]!.avatar_path
  // The awaits run one after the other, so `two` is certainly the newer one. Run side by side,
  // either could be.
  const [one, two] = [await add(ann, ann.id, null), await add(ann, ann.id, null)]
  expect(await main()).toBe(two)
  expect((await fetch(bucket(ann, 'velmo-avatars').getPublicUrl(two).data.publicUrl)).status).toBe(200)
  const program = bucket(ann, 'velmo-avatars').upload(`${ann.id}/Setup.exe`, new TextEncoder().encode('MZ'))
  expect(await word(program)).toBe('no_access')
  const unused = `${ann.id}/g/unused.jpg`
  await bucket(ann, 'velmo-avatars').upload(unused, jpeg())
  // The removal takes the unused file and passes over the one in the gallery, without an error.
  expect(await good(bucket(ann, 'velmo-avatars').remove([two, unused]))).toMatchObject([{ name: unused }])
  const gallery = await good(bob.db.rpc('avatar_list', { p_user: ann.id }))
  expect(gallery.map(({ path, main }: { path: string; main: boolean }) => [path, main])).toEqual([
    [two, true],
    [one, false],
  ])
  expect(await word(bob.db.rpc('avatar_set_main', { p_id: gallery[1].id }))).toBe('avatar_not_allowed')
  expect(await good(ann.db.rpc('avatar_set_main', { p_id: gallery[1].id }))).toBe(one)
  // Removing the main one hands its place to the one that is left and answers with its path. After
  // the last is removed there is none.
  expect(await good(ann.db.rpc('avatar_remove', { p_id: gallery[1].id }))).toBe(two)
  expect(await main()).toBe(two)
  await ann.db.rpc('avatar_remove', { p_id: gallery[0].id })
  expect(await main()).toBeNull()

  const group = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
  expect(await add(ann, `c/${group}`, group)).toMatch(`c/${group}/`)
  expect(await add(bob, `c/${group}`, group)).toBe('no_access')
  // The same folder that worked for the group is refused when the avatar is meant for Ann herself.
  expect(await add(ann, `c/${group}`, null)).toBe('avatar_not_allowed')
  // The group has one avatar already, so a limit of 1 refuses the second.
  await server.limit('avatars', 1)
  expect(await add(ann, `c/${group}`, group)).toBe('too_many_avatars')
  expect(existsSync(server.copy.files)).toBe(true)
})
