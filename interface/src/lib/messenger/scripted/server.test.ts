/*
 * Checks the scripted server through two connected people, Ann and Bob, who share one chat. Each
 * test gets a new server, then steers its link: what becomes of a request, when changes arrive,
 * and whether anything gets through. What a page hears comes later than the answer to a call, so
 * the tests wait a moment before they look at it.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessageView } from '@/lib/messenger/records/message'
import { createScriptedServer, type ScriptedServer } from './server'

let server: ScriptedServer
let ann: MessengerApi
let bob: MessengerApi

beforeEach(() => {
  server = createScriptedServer()
  server.addPerson('ann', 'Ann Lee')
  server.addPerson('bob', 'Bob Ray')
  server.addChat({ id: 'c', members: ['ann', 'bob'] })
  ann = server.connect('ann')
  bob = server.connect('bob')
})
/**
 * Real time, and longer than the longest delay set here, which is 20 ms.
 */
const quiet = () => new Promise(done => setTimeout(done, 30))
const bodies = (messages: MessageView[]) => messages.map(({ body }) => body)

it('carries messages, edits, reactions and read marks between two people', async () => {
  const heard = { insert: vi.fn(), patch: vi.fn(), reaction: vi.fn(), read: vi.fn(), list: vi.fn() }
  bob.watchMessages('c', heard.insert, heard.patch, heard.reaction)
  bob.watchConversations(heard.list)
  const sent = await ann.sendMessage('c', 'Hello')
  await quiet()
  expect(heard.insert).toHaveBeenCalledWith(expect.objectContaining({ body: 'Hello', mine: false }))
  const [matters, preview] = heard.list.mock.calls[0]!
  expect(preview).toMatchObject({ conversationId: 'c', body: 'Hello', mine: false, authorName: 'Ann Lee' })
  const [row] = await bob.listConversations()
  expect(row).toMatchObject({ title: 'Ann Lee', preview: 'Hello', unread: 1, peerId: 'ann' })
  // A list without the row has to be loaded again. The row just fetched already includes the
  // message, so the same change no longer matters to it.
  expect([matters(() => undefined), matters(() => row)]).toEqual([true, false])

  ann.watchMessages('c', () => {}, undefined, undefined, heard.read)
  await bob.toggleReaction(sent.id, '👍', true)
  await bob.markRead('c')
  await ann.editMessage(sent.id, 'Hello!')
  await expect(bob.editMessage(sent.id, 'Bye')).rejects.toThrow('not_yours')
  await quiet()
  // The refused edit leaves no patch behind, and Bob's page hears his own reaction as well.
  expect([heard.read, heard.patch, heard.reaction].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1])
  expect(await ann.listMessages('c')).toMatchObject([
    { body: 'Hello!', status: 'read', reactions: [{ emoji: '👍', count: 1, mine: false }] },
  ])
})

it('stores a message once when its first answer was lost', async () => {
  // The fixed client id makes the second call a repeat of the first and not another message.
  const send = () => ann.sendMessage('c', 'Once', null, null, null, null, 'client-1')
  // The message is stored before the answer is lost. With "there", further down, the server never
  // gets it.
  server.link.fateOf = () => ({ lost: 'back' })
  await expect(send()).rejects.toThrow('Failed to fetch')
  server.link.fateOf = () => ({ lost: 'there' })
  await expect(ann.sendMessage('c', 'Never')).rejects.toThrow('Failed to fetch')
  server.link.fateOf = () => ({})
  expect((await send()).id).toBe('client-1')
  expect(bodies(await bob.listMessages('c'))).toEqual(['Once'])
  // Lost requests count too, because the link notes each one before its fate is decided.
  expect(server.link.requests.filter(({ operation }) => operation === 'sendMessage')).toHaveLength(3)
})

it('lets answers overtake each other, and changes get lost or come twice', async () => {
  const heard: string[] = []
  bob.watchMessages('c', ({ body }) => heard.push(body))
  // The first answer takes 20 ms and the second none, so the second overtakes it.
  const delays = [20, 0]
  server.link.fateOf = () => ({ back: delays.shift() })
  const order: string[] = []
  // News of the first message never arrives, and that of the second comes at 0 and at 5 ms.
  const arrivals = [[], [0, 5]]
  // Ann's page is told of the same changes, so without the check on the person it would use up
  // Bob's entries.
  server.link.arrivalsOf = person => (person === 'bob' ? arrivals.shift()! : [])
  await Promise.all(
    ['first', 'second'].map(async body => order.push((await ann.sendMessage('c', body)).body)),
  )
  await quiet()
  expect([order, heard]).toEqual([
    ['second', 'first'],
    ['second', 'second'],
  ])
})

it('answers nothing while it is frozen', async () => {
  const answered = vi.fn()
  const changed = vi.fn()
  ann.watchConversations(changed)
  server.link.freeze()
  void ann.listConversations().then(answered)
  // This write doesn't pass through the link: the message is stored at once and only the news of
  // it waits.
  server.write('c', 'bob', 'Hello')
  await quiet()
  expect([answered, changed].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
  server.link.thaw()
  await quiet()
  // Thawing lets through what was held back, each thing once; nothing failed meanwhile.
  expect([answered, changed].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})
