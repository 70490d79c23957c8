/*
 * Drives the file service over HTTP and the database's own calls, as two people in one chat would:
 * bytes go up, the receipt goes into a message, and the other person fetches the file through a
 * link. The tests share one server, chat and clock, so what one of them changes is there for the
 * next. Those that lower the limit on a person's bytes therefore raise it again before they end.
 * Some tests break things on purpose: a full disk, a killed process, a connection that falls
 * silent.
 */
import { createHash, randomBytes } from 'node:crypto'
import { rm, symlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startAlone, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  // The chat needs the other person's id, so both have to have joined first.
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

/**
 * Twelve bytes of header are enough to be recognised as mp4; the rest is random, so lost or
 * swapped pieces change the hash. The size must be at least 12.
 */
const mp4 = (size: number) => Buffer.concat([Buffer.from('\0\0\0\x18ftypisom'), randomBytes(size - 12)])
/**
 * The first three bytes make it a JPEG; it states no width or height.
 */
const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3])
const sha = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

/**
 * Takes a path or a whole URL, since uploads and links are answered with whole ones. Buffers go
 * out as they are, other bodies as JSON, and the answer has to be JSON as well. Its fields are
 * laid beside the status, so one expectation can cover both.
 */
async function ask(
  person: Somebody,
  method: string,
  path: string,
  body?: object | Buffer,
  headers: Record<string, string> = {},
) {
  const answer = await fetch(path.startsWith('http') ? path : `${server.url}${path}`, {
    method,
    headers: { authorization: `Bearer ${person.token}`, ...headers },
    body: Buffer.isBuffer(body) ? new Uint8Array(body) : body && JSON.stringify(body),
  })
  return { status: answer.status, ...(await answer.json()) }
}

/**
 * Declares the exact size and sends the bytes in one go, without an offset. The start has to
 * succeed, as there is no URL to send to otherwise; tests of refused starts call ask themselves.
 */
async function upload(person: Somebody, kind: string, bytes: Buffer, name?: string) {
  const { url } = await ask(person, 'POST', '/v1/uploads', {
    conversation: chat,
    kind,
    size: bytes.length,
    name,
  })
  return ask(person, 'PUT', url, bytes)
}

const links = async (person: Somebody, ...objects: string[]) =>
  (await ask(person, 'POST', '/v1/links', { objects })).links

/**
 * What a test passes in more comes last, so it can replace the chat as well as add fields.
 */
const send = (person: Somebody, p_receipt: string, more = {}) =>
  person.db.rpc('send_file', { p_conversation: chat, p_receipt, p_body: '', p_reply_to: null, ...more })

test('a video and its poster arrive under short-lived links', async () => {
  const bytes = mp4(5000)
  const [video, poster] = [await upload(ann, 'video', bytes), await upload(ann, 'poster', jpeg)]
  expect(video).toMatchObject({ status: 201, size: 5000, kind: 'video' })
  const id = await good(
    send(ann, video.receipt, {
      p_poster_receipt: poster.receipt,
      p_width: 640,
      p_height: 360,
      p_duration_ms: 1500,
    }),
  )
  const [row] = await good(bob.db.from('message_attachments').select('*').eq('message_id', id))
  expect(row).toMatchObject({
    storage_path: `srv/${video.object}.mp4`,
    poster_path: `srv/${poster.object}.jpg`,
    mime_type: 'video/mp4',
    width: 640,
    size_bytes: 5000,
  })
  // The random id belongs to no file: what can't be read is left out of the answer and doesn't
  // spoil the rest.
  const given = await links(bob, video.object, poster.object, crypto.randomUUID())
  expect(Object.keys(given).sort()).toEqual([video.object, poster.object].sort())
  expect(given[video.object]).toMatchObject({ message: id, expires: expect.any(Number) })
  expect(sha(Buffer.from(await (await fetch(given[video.object].url)).arrayBuffer()))).toBe(sha(bytes))
  const eve = await server.join('evelyn')
  expect(await links(eve, video.object)).toEqual({})
  expect(
    await ask(eve, 'POST', '/v1/forward', { object: video.object, to: await good(eve.db.rpc('saved_chat')) }),
  ).toMatchObject({ status: 404 })

  const saved = await good(bob.db.rpc('saved_chat'))
  // The copy is made while the message still exists. After the message is deleted, the old link
  // gives 404 although its time isn't up, but the copy has its own object and can still be sent.
  const copy = await ask(bob, 'POST', '/v1/forward', { object: video.object, to: saved })
  await ann.db.rpc('delete_message', { p_message: id })
  await server.advance(0)
  expect((await fetch(given[video.object].url)).status).toBe(404)
  const forwarded = await send(bob, copy.receipt, { p_conversation: saved })
  expect(forwarded.error).toBeNull()
  expect((await fetch((await links(bob, copy.object))[copy.object].url)).status).toBe(200)
})

test('a document is a download under its own name', async () => {
  const { receipt, object } = await upload(
    ann,
    'file',
    Buffer.from('<script>alert(1)</script>'),
    'Отчёт (1).html',
  )
  await good(send(ann, receipt, { p_mime: 'text/html' }))
  const { url } = (await links(bob, object))[object]
  const answer = await fetch(url)
  // The link ends in .bin although the name ends in .html and the sender claimed text/html, so a
  // browser saves the script instead of running it.
  expect(url).toContain(`/f/${object}.bin`)
  expect(answer.headers.get('content-type')).toBe('application/octet-stream')
  // encodeURIComponent leaves brackets as they are, so they are written here in their encoded
  // form.
  expect(answer.headers.get('content-disposition')).toBe(
    `attachment; filename*=UTF-8''${encodeURIComponent('Отчёт ')}%281%29.html`,
  )
})

test('a receipt works once, for its person, chat and kind, and for a day', async () => {
  const file = await upload(ann, 'file', Buffer.from('text'))
  expect(await word(send(bob, file.receipt))).toBe('bad_receipt')
  expect(await word(send(ann, file.receipt, { p_conversation: await good(ann.db.rpc('saved_chat')) }))).toBe(
    'bad_receipt',
  )
  expect(await word(send(ann, 'nonsense'))).toBe('bad_receipt')
  const poster = await upload(ann, 'poster', jpeg)
  expect(await word(send(ann, poster.receipt))).toBe('bad_kind')
  // A poster is accepted only beside a video, and this file isn't one.
  expect(await word(send(ann, file.receipt, { p_poster_receipt: poster.receipt }))).toBe(
    'poster_without_video',
  )
  // The same receipt was refused three times above and still works: a refusal doesn't use it up, a
  // sent message does.
  expect(await word(send(ann, file.receipt))).toBeNull()
  expect(await word(send(ann, file.receipt))).toBe('bad_receipt')
  const old = await upload(ann, 'file', Buffer.from('text'))
  // 25 hours, one more than the day a receipt lasts.
  await server.advance(25 * 3600_000)
  expect(await word(send(ann, old.receipt))).toBe('receipt_expired')
})

test('uploads are refused in words', async () => {
  const begin = (more: object, person = ann) =>
    ask(person, 'POST', '/v1/uploads', { conversation: chat, kind: 'file', size: 5, ...more })
  // Exactly 1 GiB is still allowed, one byte more is not.
  expect(await begin({ size: 1_073_741_824 })).toHaveProperty('url')
  expect(await begin({ size: 1_073_741_825 })).toMatchObject({ status: 413, code: 'too_large' })
  expect(await begin({ kind: 'game' })).toMatchObject({ code: 'bad_kind' })
  expect(await begin({ conversation: crypto.randomUUID() })).toMatchObject({
    code: 'not_member',
    db: 'P0001',
  })
  await server.limit('person_bytes', 10)
  expect(await begin({ size: 11 })).toMatchObject({ code: 'quota', db: 'VE002' })
  await server.limit('person_bytes', 1e12)
  expect(await upload(ann, 'video', Buffer.from('no video at all'))).toMatchObject({
    status: 400,
    code: 'bad_kind',
  })
  const { url } = await begin({})
  expect(await ask(ann, 'PUT', url, Buffer.from('too long'))).toMatchObject({ code: 'size_mismatch' })
  // The five bytes have the right size, so the refusal is about the person: somebody else's upload
  // looks like none.
  expect(await ask(bob, 'PUT', url, Buffer.from('12345'))).toMatchObject({ status: 404, code: 'no_upload' })
  const nobody = await fetch(`${server.url}/v1/links`, { method: 'POST', body: '{"objects":[]}' })
  expect(nobody.status).toBe(401)
})

test('a full disk is said in words, and what could not be written is tried again later', async () => {
  const piece = Buffer.alloc(3_000_000)
  const { url } = await ask(ann, 'POST', '/v1/uploads', { conversation: chat, kind: 'file', size: 6_000_000 })
  const file = `${server.copy.files}/${url.split('/').at(-1)}`
  // On Linux, writing to /dev/full fails for lack of space, so this one file meets a full disk
  // while the rest of the server works on.
  await symlink('/dev/full', file)
  const put = (from: number) => ask(ann, 'PUT', url, piece, { 'upload-offset': String(from) })
  expect(await put(0)).toMatchObject({ status: 507, code: 'storage_full' })
  await rm(file)
  // Nothing was stored the first time, so the same piece is sent again from 0 and the upload goes
  // on.
  expect(await put(0)).toEqual({ status: 200, offset: 3_000_000 })

  // Buckets name the next file themselves.
  const next = crypto.randomUUID()
  // The link has to lie there before the upload, so the column's default is set to an id known in
  // advance. It is made random again afterwards, or the next file would get the same id.
  await symlink('/dev/full', `${server.copy.files}/${next}`)
  const column = 'alter table app.stored_files alter file set default'
  await server.own(query => query(`${column} '${next}'`))
  const photo = ann.db.storage.from('attachments').upload(`${chat}/1.jpg`, new Uint8Array(jpeg))
  expect((await photo).error?.message).toBe('VE007')
  await server.own(query => query(`${column} gen_random_uuid()`))

  // Not a word of the database's own.
  await server.own(query =>
    query(`create function app.no_space() returns trigger language plpgsql as $$ begin
      raise exception 'could not extend file' using errcode = '53100'; end $$;
      create trigger no_space before insert on messages for each row execute function app.no_space()`),
  )
  const text = { conversation_id: chat, body: 'Hello' }
  const { error, status } = await ann.db.from('messages').insert(text)
  expect([status, error!.code, error!.message]).toEqual([503, '08006', 'network_failed'])
  await server.own(query => query('drop trigger no_space on messages'))
  expect((await ann.db.from('messages').insert(text)).error).toBeNull()
})

test('an infected file goes no further', async () => {
  const virus = Buffer.from(
    'WDVPIVAlQEFQWzRcUFpYNTQoUF4pN0NDKTd9JEVJQ0FSLVNUQU5EQVJELUFOVElWSVJVUy1URVNULUZJTEUhJEgrSCo=',
    'base64',
  )
  const begin = () =>
    ask(ann, 'POST', '/v1/uploads', { conversation: chat, kind: 'file', size: virus.length })
  const { url } = await begin()
  expect(await ask(ann, 'PUT', url, virus)).toEqual({ status: 400, code: 'infected' })
  // The finding deletes the upload, so there is nothing left to ask about or to continue.
  expect(await ask(ann, 'GET', url)).toMatchObject({ code: 'no_upload' })
})

test('pieces go on where the stored ones end', async () => {
  const bytes = mp4(300)
  const { url } = await ask(ann, 'POST', '/v1/uploads', { conversation: chat, kind: 'video', size: 300 })
  const piece = (from: number, to: number) =>
    ask(ann, 'PUT', url, bytes.subarray(from, to), { 'upload-offset': String(from) })
  expect(await piece(0, 100)).toEqual({ status: 200, offset: 100 })
  // A repeated piece isn't written twice; the refusal names the offset to go on from.
  expect(await piece(0, 100)).toEqual({ status: 409, code: 'offset', offset: 100 })
  expect(await ask(ann, 'GET', url)).toEqual({ status: 200, offset: 100 })
  const done = await piece(100, 300)
  expect(done).toMatchObject({ status: 201, receipt: expect.any(String) })
  const { status: _, ...result } = done
  // Whoever lost the last answer can ask for it: the result holds the same receipt as the answer
  // to the final piece.
  expect(await ask(ann, 'GET', url)).toEqual({ status: 200, result })
})

test('a 40 MB upload goes on at the stored offset after the server was killed', async () => {
  const bytes = mp4(40 * 1024 * 1024)
  const piece = 4 * 1024 * 1024
  // A process of its own, so that it can be killed while the shared server lives on with the same
  // data.
  let { child, url } = await startAlone(server.copy)
  try {
    const upload = await ask(ann, 'POST', `${url}/v1/uploads`, {
      conversation: chat,
      kind: 'video',
      size: bytes.length,
    })
    const put = (from: number) =>
      ask(ann, 'PUT', upload.url, bytes.subarray(from, from + piece), { 'upload-offset': String(from) })
    for (const from of [0, piece, 2 * piece]) expect((await put(from)).offset).toBe(from + piece)
    // The request dies with the server, and its error is expected. It is awaited so that it is
    // over before the restart.
    const interrupted = put(3 * piece).catch(() => null)
    child.kill('SIGKILL')
    await interrupted
    ;({ child, url } = await startAlone(server.copy, Number(new URL(url).port)))
    let answer = await ask(ann, 'GET', upload.url)
    // Three pieces were confirmed; of the fourth, anything from nothing to all may have reached
    // the disk.
    expect(answer.offset).toBeGreaterThanOrEqual(3 * piece)
    // The server's offset leads, not the client's count, so a piece may start in the middle of an
    // earlier one. The receipt comes with the last byte.
    while (!answer.receipt) answer = await put(answer.offset)
    await good(send(ann, answer.receipt))
    const arrived = await fetch((await links(bob, answer.object))[answer.object].url)
    expect(sha(Buffer.from(await arrived.arrayBuffer()))).toBe(sha(bytes))
  } finally {
    child.kill('SIGKILL')
  }
})

test('a dead connection keeps nobody from going on, and a silent one ends', async () => {
  const bytes = mp4(40 * 1024 * 1024)
  const piece = 4 * 1024 * 1024
  const { url } = await ask(ann, 'POST', '/v1/uploads', {
    conversation: chat,
    kind: 'video',
    size: bytes.length,
  })
  const put = (from: number) =>
    ask(ann, 'PUT', url, bytes.subarray(from, from + piece), { 'upload-offset': String(from) })
  expect(await put(0)).toMatchObject({ offset: piece })

  /** Sends half a piece and then nothing, without a goodbye. */
  const hang = async (from: number) => {
    // A raw socket can promise 4 MiB, send 2 and stay open; fetch would send the whole buffer.
    const { hostname, port, pathname } = new URL(url)
    const socket = connect(Number(port), hostname).on('error', () => {})
    socket.write(
      `PUT ${pathname} HTTP/1.1\r\nhost: x\r\nauthorization: Bearer ${ann.token}\r\nupload-offset: ${from}\r\ncontent-length: ${piece}\r\n\r\n`,
    )
    socket.write(bytes.subarray(from, from + piece / 2))
    await until(async () => (await ask(ann, 'GET', url)).offset === from + piece / 2)
    return socket
  }
  await server.limit('silent_upload_ms', 3000)
  // Starts at 4 MiB and stops at 6, which is where the second one goes on.
  const silent = await hang(piece)
  await until(() => silent.closed)
  // Longer than this test may take.
  await server.limit('silent_upload_ms', 600_000)
  // This one stops at 8 MiB and is still open when the next request comes. That request names 4
  // MiB, so it is told 8 MiB at once, long before the silent connection would time out.
  await hang(piece * 1.5)
  let answer = await put(piece)
  expect(answer).toMatchObject({ status: 409, offset: piece * 2 })
  while (!answer.receipt) answer = await put(answer.offset)
  await good(send(ann, answer.receipt))
  const arrived = await fetch((await links(bob, answer.object))[answer.object].url)
  expect(sha(Buffer.from(await arrived.arrayBuffer()))).toBe(sha(bytes))
})

test('an upload takes the room of its bytes, until an hour after the last', async () => {
  const begin = (size: number) => ask(ann, 'POST', '/v1/uploads', { conversation: chat, kind: 'file', size })
  // Files from the tests before would count towards the limit.
  await server.own(query => query('delete from app.service_files'))
  await server.limit('person_bytes', 1000)
  // Four uploads of 900 fit under 1000, since a declared size takes no room until bytes arrive.
  for (let n = 0; n < 3; n++) expect(await begin(900)).toHaveProperty('url')
  const { url } = await begin(900)
  const put = (from: number, to: number) =>
    ask(ann, 'PUT', url, Buffer.alloc(to - from), { 'upload-offset': `${from}` })
  expect(await put(0, 200)).toMatchObject({ offset: 200 })
  // 200 stored bytes and 900 new ones would make 1100.
  expect(await begin(900)).toMatchObject({ code: 'quota' })
  await server.advance(50 * 60_000)
  expect(await put(200, 300)).toMatchObject({ offset: 300 })
  await server.advance(50 * 60_000)
  // 100 minutes after the first bytes but 50 after the last, so the upload is still there.
  expect(await ask(ann, 'GET', url)).toMatchObject({ offset: 300 })
  await server.limit('person_bytes', 299)
  expect(await put(300, 400)).toMatchObject({ code: 'quota' })
  await server.limit('person_bytes', 1000)
  await server.advance(11 * 60_000)
  // 61 minutes after the last stored bytes. The refused piece in between didn't start the hour
  // anew.
  expect(await ask(ann, 'GET', url)).toMatchObject({ code: 'no_upload' })
  expect(await begin(900)).toHaveProperty('url')
  await server.limit('person_bytes', 1e12)
})

test('a file’s name leads through no folders', async () => {
  const cases = [
    ['../../x.bin', 'x.bin'],
    ['C:\\Users\\ann\\Отчёт.pdf', 'Отчёт.pdf'],
    ['..', null],
    ['vivid.mov', 'vivid.mov'],
  ] as const
  // Backslashes part folders like slashes do, and a name of dots alone leaves none.
  for (const [given, kept] of cases) {
    expect(await upload(ann, 'file', Buffer.from('x'), given)).toMatchObject({ name: kept })
  }
})
