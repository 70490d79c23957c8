import { expect, it, vi } from 'vitest'
import { good, until } from '../../../../../server/testing'
import { listening, type RemotePerson, twoPeople } from './core/testing'

const here = twoPeople()

const say = (person: RemotePerson, body: string, conversation_id = here.chat) =>
  good(person.db.from('messages').insert({ conversation_id, body }).select('id').single())

const rowOf = async ({ api }: RemotePerson, id = here.chat) =>
  (await api.listConversations()).find(row => row.id === id)

it('lists a direct chat as each of the two sees it', async () => {
  const { ann, bob, chat } = here
  await say(ann, 'Coming?')
  expect(await rowOf(bob)).toMatchObject({
    kind: 'dm',
    title: 'Ann Lee',
    initials: 'AL',
    preview: 'Coming?',
    previewMine: false,
    unread: 1,
    peerId: ann.id,
    peerKivId: 'annie',
    selfChat: false,
    canPost: true,
  })
  expect(await rowOf(ann)).toMatchObject({ previewMine: true, previewRead: false, unread: 0 })
  await bob.api.markRead(chat)
  expect(await rowOf(bob)).toMatchObject({ unread: 0 })
  expect(await rowOf(ann)).toMatchObject({ previewRead: true })
  expect(await ann.api.getConversation(chat)).toMatchObject({
    title: 'Bob Ray',
    peerReadAt: await bob.api.myReadAt(chat),
    canPost: true,
    myRole: undefined,
  })
})

it('opens a group with what the quickest of the others has read', async () => {
  const { server, ann, bob } = here
  const fay = await server.join('fay_fox')
  // Only acquaintances can be added.
  await Promise.all([say(bob, 'Hi'), say(fay, 'Hi', await fay.api.openDm(ann.id))])
  const { id } = await ann.api.createGroup('Trip', [bob.id, fay.id])
  const readUpTo = async () => (await ann.api.getConversation(id))!.peerReadAt
  await say(ann, 'Coming?', id)
  await ann.api.markRead(id)
  expect(await readUpTo()).toBeNull()
  for (const quickest of [bob, fay, bob]) {
    await say(ann, 'And now?', id)
    await quickest.api.markRead(id)
    expect(await readUpTo()).toBe(await quickest.api.myReadAt(id))
  }
})

it('opens a channel with the number of all its followers, and says who may post', async () => {
  const { server, ann, bob } = here
  const news = await server.makeChannel('News', ann, [bob, await server.join('carla')])
  const [mine, theirs] = [await ann.api.getConversation(news), await bob.api.getConversation(news)]
  expect(mine).toMatchObject({ myRole: 'owner', canPost: true, canManage: true, membersCount: 3 })
  expect(theirs).toMatchObject({ myRole: 'member', canPost: false, canManage: false, membersCount: 3 })
})

it('opens a group and a channel of which an answer holds only a part', async () => {
  const { server, ann, bob } = here
  const group = (await ann.api.createGroup('Crowd', [])).id
  const news = await server.makeChannel('News', ann, [bob])
  const [seen] = await server.own(async query => {
    await query(
      `with crowd as (
        insert into app.people (velmo_id, display_name) select 'crowd' || n, 'Crowd' from generate_series(1, 100) n returning id
      ) insert into conversation_members (conversation_id, user_id, last_read_at)
      select place, id, app.now() from crowd, unnest($1::uuid[]) place`,
      [[group, news]],
    )
    return query(
      'select max(last_read_at)::text as at from conversation_members where conversation_id = $1',
      [group],
    )
  })
  await server.limit('answer_bytes', 2000)
  const open = (person: RemotePerson, id: string) => person.api.getConversation(id, { strict: true })
  expect(await open(ann, group)).toMatchObject({ myRole: 'owner', membersCount: 101, adminsCount: 1 })
  expect(Date.parse((await open(ann, group))!.peerReadAt!)).toBe(Date.parse(seen!.at))
  expect(await open(ann, news)).toMatchObject({ myRole: 'owner', canPost: true, membersCount: 102 })
  expect(await open(bob, news)).toMatchObject({ myRole: 'member', canPost: false, membersCount: 102 })
  await server.limit('answer_bytes', 4_194_304)
})

it('tells a chat that is gone from one that can’t be read', async () => {
  const { server, ann, chat } = here
  const eve = await server.join('evelyn')
  expect(await eve.api.getConversation(chat, { strict: true })).toBeNull()
  server.fail({ on: 'GET .*conversations', answer: { status: 500, json: { message: 'Down' } } })
  expect(await ann.api.getConversation(chat)).toBeNull()
  await expect(ann.api.getConversation(chat, { strict: true })).rejects.toMatchObject({
    message: 'Down',
    status: 500,
  })
})

it.each([
  [['topics_on of conversations'], { topicsOn: undefined, decoration: null, inFeed: true }],
  [['decoration of conversations', 'translate of conversations'], { topicsOn: false, inFeed: true }],
  [['in_feed of conversations', 'rights of conversation_members'], { title: 'Trip', membersCount: 1 }],
])('opens a group on a backend without %s, and learns from it', async (hidden, view) => {
  const { server, ann } = here
  const { id } = await ann.api.createGroup('Trip', [])
  server.hide('membership of conversations', ...hidden)
  expect(await ann.api.getConversation(id, { strict: true })).toMatchObject(view)
  if (hidden[0]!.startsWith('in_feed')) return
  const sent = vi.spyOn(globalThis, 'fetch')
  await ann.api.getConversation(id)
  const answers = await Promise.all(sent.mock.results.map(({ value }) => value as Promise<Response>))
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
})

it('tells one’s own chat from one whose other account is gone', async () => {
  const { ann } = here
  const { id } = await ann.api.createBot('Gone', 'gone_bot')
  const chats = [await ann.api.openDm(id), await ann.api.savedChat()]
  await ann.api.sendMessage(chats[0]!, 'Hi')
  await ann.api.deleteMyBot(id)
  const views = await Promise.all(chats.map(chat => ann.api.getConversation(chat)))
  expect(views.map(view => view?.selfChat)).toEqual([false, true])
})

it('knows a bot by what it tells where the backend doesn’t say who is one', async () => {
  const { server, ann } = here
  const { id } = await ann.api.createBot('Weather', 'weather_bot')
  const chats = [await ann.api.openDm(id), await ann.api.openDm((await server.join('abbot')).id)]
  server.hide('membership of conversations', 'is_bot of profiles')
  const views = await Promise.all(chats.map(chat => ann.api.getConversation(chat)))
  expect(views.map(view => view?.peerIsBot)).toEqual([true, undefined])
})

it('hears of new messages, and of everything after the line was down', async () => {
  const { server, ann, bob, chat } = here
  const heard: unknown[][] = []
  const stop = bob.api.watchConversations((...told) => heard.push(told))
  await listening(bob)
  heard.length = 0
  await say(ann, 'Now?')
  await until(() => heard.some(([, preview]) => preview))
  expect(heard.find(([, preview]) => preview)![1]).toMatchObject({
    conversationId: chat,
    body: 'Now?',
    mine: false,
  })
  expect(heard.filter(told => !told.length)).toEqual([])
  server.cutSockets()
  await until(() => heard.some(told => !told.length))
  stop()
  expect(bob.db.getChannels()).toEqual([])
})

it('tells an open group of another name and of my new role, but not of what is written and read there', async () => {
  const { ann, bob } = here
  await say(bob, 'Hi')
  const { id } = await ann.api.createGroup('Trip', [bob.id])
  await bob.api.getConversation(id)
  const changed = vi.fn()
  const stop = bob.api.watchMembers(id, changed)
  await listening(bob)
  // The group is so new that its first answer may have missed something.
  changed.mockClear()
  await say(ann, 'Coming?', id)
  await bob.api.markRead(id)
  await ann.api.updateConversation(id, { title: 'Lake' })
  await until(() => changed.mock.calls.length === 1)
  expect(await bob.api.getConversation(id)).toMatchObject({ title: 'Lake', myRole: 'member' })
  await ann.api.setMemberRole(id, bob.id, 'admin')
  await until(() => changed.mock.calls.length === 2)
  stop()
})
