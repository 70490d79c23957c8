// A copy that names somebody says and shows what they have sent, and nothing else.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let saved: string
beforeAll(async () => {
  // The order matters: Bob's id is needed to open the chat, and both chat ids are needed before
  // the first upload, because they are the folders of the paths.
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  saved = await good(bob.db.rpc('saved_chat'))
})
afterAll(() => server.close())

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])
const bucket = ({ db }: Somebody) => db.storage.from('attachments')
let names = 0
/**
 * The default folder is read when the function is called, not when it is defined, since `saved`
 * has no value until `beforeAll` has run. The counter keeps two calls from naming the same path.
 */
const newPath = (folder = saved) => `${folder}/${++names}.jpg`

async function upload(person: Somebody, path: string) {
  await good(bucket(person).upload(path, jpeg, { contentType: 'image/jpeg' }))
  return path
}

/** A photo of Ann's with its preview. */
async function photo() {
  // The preview lies at the photo's own path plus `.p.jpg`, so `5.jpg` has `5.jpg.p.jpg`.
  const path = await upload(ann, newPath(chat))
  await upload(ann, `${path}.p.jpg`)
  const items = [{ path, width: 1, height: 1 }]
  const album = { p_conversation: chat, p_body: 'Look', p_items: items, p_reply_to: null }
  return { path, id: await good(ann.db.rpc('send_album', album)) }
}

const copyOf = async (source: string, path = newPath()) => {
  await good(bucket(bob).copy(source, path))
  return path
}

test('with a photo that its author has not sent nothing is forwarded', async () => {
  const [hers, other] = [await photo(), await photo()]
  const said = await good(
    ann.db.from('messages').insert({ conversation_id: chat, body: 'I said' }).select('id').single(),
  )
  // Named in two cases below: refused under her words, then accepted under her photo.
  const copied = await copyOf(hers.path)
  // Makes a fresh copy and tries to lay a preview beside it. A refused preview is swallowed, so
  // that the case still goes on to forward the photo without one.
  const withPreview = async (preview: (path: string) => Promise<string>) => {
    const path = await copyOf(hers.path)
    await preview(`${path}.p.jpg`).catch(() => {})
    return path
  }
  const cases: [what: string, message: string, path: string, refusal: string | null][] = [
    ['a photo of Bob’s', hers.id, await upload(bob, newPath()), 'files_gone'],
    ['another one of Ann’s', hers.id, await copyOf(other.path), 'files_gone'],
    ['a photo under her words', said.id, copied, 'files_gone'],
    [
      'another preview',
      hers.id,
      await withPreview(path => copyOf(`${other.path}.p.jpg`, path)),
      'files_gone',
    ],
    ['the photo', hers.id, copied, null],
    ['with its preview', hers.id, await withPreview(path => copyOf(`${hers.path}.p.jpg`, path)), null],
    // A preview of his own is refused before.
    ['without one', hers.id, await withPreview(path => upload(bob, path)), null],
  ]
  // One after the other, with the label inside the comparison, so that a failure names its case. A
  // refusal of null means that the forwarding went through.
  for (const [what, p_message, path, refusal] of cases) {
    const items = [{ path, width: 1, height: 1 }]
    const asked = bob.db.rpc('forward_album', { p_message, p_to: saved, p_items: items })
    expect([what, await word(asked)]).toEqual([what, refusal])
  }
  // Nor is one laid over it afterwards.
  for (const late of [upload(bob, `${copied}.p.jpg`), copyOf(`${other.path}.p.jpg`, `${copied}.p.jpg`)])
    await expect(late).rejects.toThrow('no_access')
})

test('a message leads to a post only as its copy', async () => {
  const news = await server.makeChannel('News', ann, [bob])
  const post = async (body: string) =>
    (await good(ann.db.from('messages').insert({ conversation_id: news, body }).select('id').single())).id
  const [one, other] = [await post('One'), await post('Other')]
  const copy = await good(bob.db.rpc('forward_text', { p_message: one, p_to: saved }))
  // The answer of `set_forward_link` is not looked at: a source that was not accepted shows as an
  // empty list.
  const links = async (p_source: string) => {
    await bob.db.rpc('set_forward_link', { p_message: copy, p_source })
    return (await good(bob.db.rpc('forward_link', { p_message: copy }))).map(
      ({ post }: { post: string }) => post,
    )
  }
  // The wrong post has to be tried first. After the right one the copy would already have a link,
  // and the empty list could not show that the other was turned down.
  expect([await links(other), await links(one)]).toEqual([[], [one]])
})
