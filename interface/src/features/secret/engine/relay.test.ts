import { expect, test, vi } from 'vitest'
import { makeRelay } from './relay'

type Row = Record<string, unknown>
/**
 * 44 characters of base64, which decode to 32 bytes.
 */
const KEY = `${'A'.repeat(43)}=`

/** A relay as small as one can be. */
function relay() {
  const chats: Row[] = []
  // Reassigned rather than changed in place, since an acknowledgement filters out the bodies it
  // names.
  let bodies: Row[] = []
  const files = new Map<string, unknown>()
  const answers: Record<string, (me: string, given: Row) => unknown> = {
    '/chats': me => chats.filter(row => row.initiator === me || row.peer === me),
    '/inbox': me => bodies.filter(row => row.sender !== me),
    '/start'(me, { peer, key }) {
      chats.push({ id: 'c1', initiator: me, peer, initiator_key: key, peer_key: null, state: 'requested' })
      return { id: 'c1' }
    },
    '/accept': (me, { chat, key }) => ({
      ok: chats.some(
        row => row.id === chat && row.peer === me && Object.assign(row, { peer_key: key, state: 'active' }),
      ),
    }),
    '/send': (sender, { chat, body }) =>
      bodies.push({ id: `m${bodies.length}`, chat_id: chat, sender, body }),
    '/ack'(_, { ids }) {
      bodies = bodies.filter(row => !(ids as unknown[]).includes(row.id))
    },
    '/upload'(_, { data }) {
      files.set('c1/f', data)
      return { path: 'c1/f' }
    },
    '/download': (_, { path }) => ({ data: files.get(path as string) }),
  }
  return async (address: string, { body, headers }: RequestInit) => {
    const answer = answers[new URL(address).pathname.replace('/relay', '')]
    // Paths without a handler, such as /close and /remove, end here with a 400.
    if (!answer) return Response.json({ error: 'no_dm' }, { status: 400 })
    const me = (headers as Record<string, string>)['x-secret-me']!
    // Handlers such as /ack return undefined, which Response.json can't serialize, so null goes
    // out instead.
    return Response.json(answer(me, body ? JSON.parse(String(body)) : {}) ?? null)
  }
}

test('two devices reach each other by way of a relay', async () => {
  vi.stubGlobal('fetch', relay())
  const [ann, bob] = ['ann', 'bob'].map(name => makeRelay('https://velmo.example/relay', name))
  const chat = await ann!.start('bob', KEY)
  // Ann is the initiator, not the peer, so her attempt matches no row and changes nothing.
  expect([await ann!.accept(chat, KEY), await bob!.accept(chat, KEY)]).toEqual([false, true])
  expect(await ann!.chatsById([chat])).toMatchObject([{ state: 'active', peer_key: KEY }])
  await ann!.send(chat, 'sealed', false)
  const waitingFor = async (one: typeof ann, id: string) => (await one!.inbox([id])).bodies
  expect([await waitingFor(ann, chat), await waitingFor(bob, 'other')]).toEqual([[], []])
  const [waiting] = await waitingFor(bob, chat)
  expect(waiting).toMatchObject({ body: 'sealed' })
  await bob!.ack([waiting!.id])
  expect(await waitingFor(bob, chat)).toEqual([])
  const data = new Uint8Array([1, 2, 3])
  expect(await bob!.download(await ann!.upload(chat, data))).toEqual(data)
  await expect(ann!.close(chat)).rejects.toThrow('no_dm')
  // /remove is refused just like /close, but removeFile swallows the error, so this must not
  // reject.
  await ann!.removeFile('c1/f')
})
