/*
 * Checks the life of secret chats: starting, accepting, writing, sharing files and closing, and
 * who is kept out of each step. Ann and Bob have a direct chat, and Eve is the outsider who tries
 * the same calls. The server only sees keys and bodies as text here, so the tests are about
 * rights, limits and what is left afterwards. Each test opens a chat of its own; the last one
 * deletes Bob's account and so must stay last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, listen, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // A secret chat needs a direct one first. Eve gets none, which is why starting one with her is
  // refused with no_dm.
  await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

/**
 * 43 signs and one '=' are the length of 32 bytes in base64; a key of another shape, like 'short'
 * below, is refused.
 */
const key = (letter: string) => `${letter.repeat(43)}=`
const start = (from: Somebody, to: Somebody, p_key = key('A')) =>
  from.db.rpc('start_secret_chat', { p_peer: to.id, p_key })
const accept = async ({ db }: Somebody, p_chat: string) =>
  (await db.rpc('accept_secret_chat', { p_chat, p_key: key('B') })).data
const close = ({ db }: Somebody, p_chat: string) => db.rpc('close_secret_chat', { p_chat })
const send = ({ db }: Somebody, chat_id: string, body = 'sealed', silent?: true) =>
  db.from('secret_messages').insert({ chat_id, body, silent })
const bodies = async ({ db }: Somebody) =>
  (await good(db.from('secret_messages').select('id, body').order('created_at'))).map(({ body }) => body)

/**
 * Started by Ann and accepted by Bob, so in the tests that use it the chat is active from the
 * first line.
 */
async function open() {
  const chat = await good(start(ann, bob))
  expect(await accept(bob, chat)).toBe(true)
  return chat as string
}

test('a chat starts from a direct chat, is accepted once, and stays closed', async () => {
  expect(await word(start(ann, ann))).toBe('bad_peer')
  expect(await start(ann, eve)).toMatchObject({ error: { code: 'VE093', message: 'no_dm' } })
  expect(await word(start(ann, bob, 'short'))).toBeTruthy()
  const chat = await good(start(ann, bob))
  // Until the other person has accepted, even the one who started the chat can't write.
  expect(await word(send(ann, chat))).toBe('no_access')
  // The order matters: Ann can't accept her own chat, Eve is a stranger, Bob succeeds, and his
  // second try finds the chat already accepted.
  for (const [who, works] of [
    [ann, false],
    [eve, false],
    [bob, true],
    [bob, false],
  ] as const) {
    expect(await accept(who, chat)).toBe(works)
  }
  // Eve's call has no effect, which the state 'active' read by Bob proves.
  await close(eve, chat)
  const read = async (who: Somebody) =>
    (await who.db.from('secret_chats').select('state, closed_by, peer_key').eq('id', chat)).data
  expect(await read(bob)).toEqual([{ state: 'active', closed_by: null, peer_key: key('B') }])
  await close(bob, chat)
  // Closing again changes nothing: closed_by still names Bob, who was first.
  await close(ann, chat)
  expect(await read(ann)).toEqual([{ state: 'closed', closed_by: bob.id, peer_key: key('B') }])
  expect(await read(eve)).toEqual([])
})

test('bodies wait for the other person alone, who takes them; closing erases them', async () => {
  const chat = await open()
  // Listening starts before the first message is sent, or its event could be missed.
  const { heard } = await listen(bob, `secret-${bob.id}`, { table: 'secret_messages', event: 'INSERT' })
  for (const body of ['1', '2', '3']) await good(send(ann, chat, body).select('id'))
  await until(() => heard.length === 3)
  expect([await bodies(bob), await bodies(eve)]).toEqual([['1', '2', '3'], []])
  expect(await word(send(eve, chat))).toBe('no_access')
  // Nobody can write under another's name.
  expect(
    await word(ann.db.from('secret_messages').insert({ chat_id: chat, body: '', sender: bob.id })),
  ).toBeTruthy()
  // Ann can't take back what waits for Bob, so nothing goes here; Bob's own delete is how a body
  // is taken.
  await ann.db.from('secret_messages').delete().eq('chat_id', chat)
  await bob.db.from('secret_messages').delete().eq('body', '2')
  expect(await bodies(bob)).toEqual(['1', '3'])

  // Two bodies still wait, '1' and '3', so the mailbox is now full for ordinary messages.
  await server.limit('secret_mailbox', 2)
  expect(await word(send(ann, chat))).toBe('mailbox_full')
  // Silent ones have limits of their own, three marks and ten letters in all. 'read' makes 4
  // letters, 'too long' would make 12 and is refused, 'more' makes 8 and 'a' 9. 'b' would fit by
  // its letters but is the fourth mark.
  await server.limit('secret_marks', 3)
  await server.limit('secret_mark_letters', 10)
  const marks = ['read', 'too long', 'more', 'a', 'b']
  const refusals = []
  for (const mark of marks) refusals.push(await word(send(ann, chat, mark, true)))
  expect(refusals).toEqual([null, 'mailbox_full', null, null, 'mailbox_full'])
  // Ann's full mailbox for Bob doesn't keep Bob from writing to her.
  expect(await word(send(bob, chat))).toBeNull()
  await close(bob, chat)
  expect(await bodies(bob)).toEqual([])
})

test('both reach the files of their active chat; nobody else does, and nothing is overwritten', async () => {
  const chat = await open()
  const bucket = ({ db }: Somebody) => db.storage.from('secret-files')
  const path = `${chat}/${'a1'.repeat(16)}`
  const bytes = crypto.getRandomValues(new Uint8Array(60_000))
  await good(bucket(ann).upload(path, bytes))
  // Even the person who uploaded the file can't replace it.
  expect(await word(bucket(ann).upload(path, bytes, { upsert: true }))).toBe('The resource already exists')
  expect(await word(bucket(eve).upload(`${chat}/${'b2'.repeat(16)}`, bytes))).toBe('no_access')
  expect(await word(bucket(bob).upload(`${chat}/../x`, bytes))).toBeTruthy()
  expect(await word(bucket(eve).createSignedUrl(path, 600))).toBeTruthy()
  const { signedUrl } = await good(bucket(bob).createSignedUrl(path, 600))
  expect(new Uint8Array(await (await fetch(signedUrl)).arrayBuffer())).toEqual(bytes)
  // Eve's removal isn't checked by its answer but by what follows: Bob can still get a link. Bob's
  // own removal works, although Ann uploaded the file.
  await bucket(eve).remove([path])
  expect(await word(bucket(bob).createSignedUrl(path, 600))).toBeNull()
  await bucket(bob).remove([path])
  expect(await word(bucket(ann).createSignedUrl(path, 600))).toBeTruthy()
})

test('a block ends the writing, and an account that goes closes its chats for the other person', async () => {
  const chat = await open()
  await good(bob.db.from('blocks').insert({ blocked_id: ann.id }).select('blocked_id'))
  // The block stops messages in the open chat as well as new chats, but it doesn't close the chat:
  // once it is lifted, the same one goes on.
  expect(await word(send(ann, chat))).toBe('blocked')
  expect(await word(start(ann, bob))).toBe('blocked')
  await bob.db.from('blocks').delete().eq('blocked_id', ann.id)
  expect(await word(send(ann, chat))).toBeNull()
  // Ann's row must outlive Bob's account, so that she sees a closed chat and not a missing one.
  await server.own(query => query('select app.delete_account($1)', [bob.id]))
  const { data } = await ann.db.from('secret_chats').select('state').eq('id', chat)
  expect(data).toEqual([{ state: 'closed' }])
})
