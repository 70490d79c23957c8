/*
 * Checks the rules of conversations through the same calls that a client makes, mostly by what
 * `list_conversations` then shows to each side. Annie, Bobby and Evelyn are shared by the tests,
 * and so is the one direct chat of a pair, which keeps its messages from test to test. Tests that
 * change somebody's privacy or blocks, or need people without any history, mostly join new ones.
 * The small helpers throw on an error through `good`, while `word` turns a refusal into a value to
 * compare.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // The shared people write and create groups across the whole file, so both limits are raised
  // before any test can run into them.
  await server.limit('messages', 1000)
  await server.limit('groups', 1000)
})
afterAll(() => server.close())

const open = (from: Somebody, to: Somebody) => good(from.db.rpc('open_dm', { p_other: to.id }))
const say = (from: Somebody, chat: string, body: string) =>
  good(
    from.db
      .from('messages')
      .insert({ conversation_id: chat, sender_id: from.id, body })
      .select('id, created_at')
      .single(),
  )
const list = (person: Somebody) => good(person.db.rpc('list_conversations'))
/**
 * Gives undefined where the person's list lacks the chat, which is how the tests tell that it is
 * hidden or deleted.
 */
const rowOf = async (person: Somebody, chat: string) =>
  (await list(person)).find((row: { id: string }) => row.id === chat)
const group = (owner: Somebody, title: string, people: Somebody[]) =>
  good(owner.db.rpc('create_group', { p_title: title, p_member_ids: people.map(({ id }) => id) }))

test('two people who ask at once share one chat', async () => {
  // Both directions and repeated calls run at once, so a server that looked first and created
  // afterwards could make two chats. The set shrinks to one id only if all four calls agree.
  const chats = await Promise.all([open(ann, bob), open(bob, ann), open(ann, bob), open(bob, ann)])
  expect(new Set(chats).size).toBe(1)
  expect(await word(ann.db.rpc('open_dm', { p_other: ann.id }))).toBe('Нельзя начать диалог с самим собой')
  const saved = await good(ann.db.rpc('saved_chat'))
  expect(await good(ann.db.rpc('saved_chat'))).toBe(saved)
  expect(await rowOf(ann, saved)).toMatchObject({
    kind: 'dm',
    self_chat: true,
    peer_id: null,
    can_post: true,
  })
  // Hiding takes the saved chat off the list without ending it: asking for it again brings the
  // same one back.
  await word(ann.db.rpc('hide_conversation', { p_conversation: saved }))
  expect(await rowOf(ann, saved)).toBeUndefined()
  await good(ann.db.rpc('saved_chat'))
  expect(await rowOf(ann, saved)).toMatchObject({ self_chat: true })
})

test('the list shows the last message, who wrote it and what is unread', async () => {
  const chat = await open(ann, bob)
  await say(ann, chat, 'First')
  const { created_at } = await say(ann, chat, 'Second')
  // The row is written from its reader's side. `preview_read` is null for Bobby because the last
  // message isn't his, and false for Annie until he reads it. The count of 2 needs this chat to
  // have had no messages before this test. `updated_at` has to match the second message's time to
  // the last digit, since times travel as text.
  expect(await rowOf(bob, chat)).toMatchObject({
    title: 'Annie',
    preview: 'Second',
    preview_type: 'text',
    preview_mine: false,
    preview_read: null,
    unread: 2,
    updated_at: created_at,
    members_count: 2,
    peer_id: ann.id,
    self_chat: false,
    peer_velmo_id: 'annie',
    can_post: true,
  })
  expect(await rowOf(ann, chat)).toMatchObject({ preview_mine: true, preview_read: false, unread: 0 })
  await bob.db.rpc('mark_conversation_read', { p_conversation_id: chat })
  expect(await rowOf(bob, chat)).toMatchObject({ unread: 0 })
  expect(await rowOf(ann, chat)).toMatchObject({ preview_read: true })
  // Everything has been read by now, so the 1 comes from the mark alone and not from a message.
  await bob.db.rpc('mark_conversation_unread', { p_conversation: chat })
  expect(await rowOf(bob, chat)).toMatchObject({ unread: 1 })
})

test('a mark on a direct chat with nothing left in it is counted nowhere, one on whatever the list shows is', async () => {
  const gwen = await server.join('gwenny')
  const chat = await open(gwen, bob)
  const marked = async (id: string) => {
    await bob.db.rpc('mark_conversation_unread', { p_conversation: id })
    return (await rowOf(bob, id)).unread
  }
  const { id } = await say(gwen, chat, 'Only one')
  expect(await marked(chat)).toBe(1)
  await gwen.db.rpc('delete_message', { p_message: id })
  // The mark is set again, but the only message is gone, so the row is still returned and counts
  // 0. The saved chat below is empty as well and yet counts 1, because the rule is for direct
  // chats with somebody else.
  expect(await marked(chat)).toBe(0)
  expect(await marked(await good(bob.db.rpc('saved_chat')))).toBe(1)
})

test('without read receipts nobody learns that I have read', async () => {
  const chat = await open(eve, bob)
  await eve.db.rpc('set_privacy', {
    p_show_last_seen: null,
    p_send_read_receipts: false,
    p_who_can_message: null,
  })
  await say(bob, chat, 'Read this')
  await eve.db.rpc('mark_conversation_read', { p_conversation_id: chat })
  // Her own count falls to 0, so the reading is stored for her, while neither the tick nor
  // `last_read_at` gives it away to Bobby.
  expect(await rowOf(eve, chat)).toMatchObject({ unread: 0 })
  expect(await rowOf(bob, chat)).toMatchObject({ preview_read: false })
  const members = await good(bob.db.from('conversation_members').select('last_read_at').eq('user_id', eve.id))
  expect(members.every(({ last_read_at }) => last_read_at === null)).toBe(true)
})

test('the tick of a message turns for whoever joined after it, too', async () => {
  const { id } = await group(ann, 'Rowers', [])
  await say(ann, id, 'Is anybody coming?')
  // The row goes in with the server's own rights, after the message was sent. So it is not unread
  // for Bobby, and nobody but Annie was in the group when she wrote. His reading must still turn
  // her tick.
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) values ($1, $2)', [id, bob.id]),
  )
  expect([await rowOf(bob, id), await rowOf(ann, id)]).toMatchObject([{ unread: 0 }, { preview_read: false }])
  await bob.db.rpc('mark_conversation_read', { p_conversation_id: id })
  expect(await rowOf(ann, id)).toMatchObject({ preview_read: true })
})

test('five chats can be pinned, the last pinned on top; archiving unpins', async () => {
  const chats: string[] = []
  for (const title of ['P1', 'P2', 'P3', 'P4', 'P5', 'P6']) chats.push((await group(ann, title, [])).id)
  const pin = (chat: string, p_pinned = true) =>
    ann.db.rpc('pin_conversation', { p_conversation: chat, p_pinned })
  for (const chat of chats.slice(0, 5)) expect(await word(pin(chat))).toBeNull()
  expect(await word(pin(chats[5]!))).toBe('too_many_pins')
  // Pinning a chat that is pinned already is no sixth pin, so it passes with five in place. It
  // moves the chat to the top, which is why P1 comes before P5 in the list below.
  expect(await word(pin(chats[0]!))).toBeNull()
  const titles = async () =>
    (await list(ann))
      .filter((row: { pinned: boolean }) => row.pinned)
      .map((row: { title: string }) => row.title)
  expect(await titles()).toEqual(['P1', 'P5', 'P4', 'P3', 'P2'])
  await ann.db.rpc('archive_conversation', { p_conversation: chats[4], p_archived: true })
  expect(await rowOf(ann, chats[4]!)).toMatchObject({ archived: true, pinned: false })
  // Leaving the archive doesn't bring the pin back: P5 stays out, and the other four keep their
  // order.
  await ann.db.rpc('archive_conversation', { p_conversation: chats[4], p_archived: false })
  expect(await titles()).toEqual(['P1', 'P4', 'P3', 'P2'])
})

test('a hidden chat comes back with something new', async () => {
  const chat = await open(ann, bob)
  await bob.db.rpc('hide_conversation', { p_conversation: chat })
  expect(await rowOf(bob, chat)).toBeUndefined()
  expect(await rowOf(ann, chat)).toBeDefined()
  await say(ann, chat, 'Still there?')
  expect(await rowOf(bob, chat)).toBeDefined()
})

test('“people I know” share a conversation with me; chats that exist go on', async () => {
  const [shy, pal, stranger] = await Promise.all([
    server.join('shyone'),
    server.join('palone'),
    server.join('strange'),
  ])
  const old = await open(stranger, shy)
  await say(stranger, old, 'Hello')
  await shy.db.rpc('set_privacy', {
    p_show_last_seen: null,
    p_send_read_receipts: null,
    p_who_can_message: 'known',
  })
  expect(await open(stranger, shy)).toBe(old)
  expect(await word(pal.db.rpc('open_dm', { p_other: shy.id }))).toBe('writes_closed')
  // Lets both groups below take this person in. Otherwise `create_group` could skip them, and the
  // last step would have no shared conversation to rest on.
  await shy.db.rpc('set_group_invites', { p_value: 'everyone' })
  // A group with the stranger changes nothing for the third person, who isn't in it. Only the next
  // group, which holds both, opens the way.
  await group(stranger, 'Meeting', [shy])
  expect(await word(pal.db.rpc('open_dm', { p_other: shy.id }))).toBe('writes_closed')
  await group(pal, 'Also meeting', [shy])
  expect(await open(pal, shy)).toBeTypeOf('string')
})

test('a chat that a stranger opened without a word makes them nobody I know', async () => {
  const [shy, pushy] = await Promise.all([server.join('shytwo'), server.join('pushy')])
  const chat = await open(pushy, shy)
  const known = async (person: Somebody) =>
    (await good(person.db.rpc('search_profiles', { p_query: '' }))).map(({ id }: { id: string }) => id)
  // An empty search lists the people one knows. Opening the chat makes the other known to the one
  // who opened it, but not the other way round.
  expect([await known(pushy), await known(shy)]).toEqual([[shy.id], []])
  await shy.db.rpc('set_privacy', {
    p_show_last_seen: null,
    p_send_read_receipts: null,
    p_who_can_message: 'known',
  })
  const row = { conversation_id: chat }
  // Four ways to reach somebody: the chat, a message, a call and a secret chat. The results keep
  // this order, so each refusal can be compared with its own way.
  const tries = () =>
    Promise.all([
      word(pushy.db.rpc('open_dm', { p_other: shy.id })),
      word(pushy.db.from('messages').insert({ ...row, body: 'Buy now' })),
      word(pushy.db.from('call_sessions').insert({ ...row, started_by: pushy.id, status: 'active' })),
      word(pushy.db.rpc('start_secret_chat', { p_peer: shy.id, p_key: `${'A'.repeat(43)}=` })),
    ])
  expect(await tries()).toEqual(['writes_closed', 'cannot_post', 'cannot_post', 'no_dm'])
  // The shy one opens the same chat themselves, and that counts as consent: the same four tries
  // now pass, and the other person becomes known. In the test before, a message written earlier
  // was what kept a chat open.
  expect(await open(shy, pushy)).toBe(chat)
  expect(await tries()).toEqual([null, null, null, null])
  expect(await known(shy)).toEqual([pushy.id])
})

test('a group takes those who let me add them', async () => {
  const [host, friend, reserved] = await Promise.all([
    server.join('hosting'),
    server.join('friendly'),
    server.join('reserved1'),
  ])
  // Writing to the host first is what lets the host add this person. The third has no tie to the
  // host and ends up in `skipped` without failing the group.
  await say(friend, await open(friend, host), 'Hello')
  // The title is trimmed before it is stored, and the host's own id is neither counted twice nor
  // skipped, which leaves 2 members. Trimming comes before the check of length too, so ' A ' is a
  // single letter and refused.
  const made = await group(host, ' Picnic ', [friend, reserved, host])
  expect(made.skipped).toEqual([reserved.id])
  expect(await rowOf(friend, made.id)).toMatchObject({ title: 'Picnic', members_count: 2, kind: 'group' })
  const create = (p_title: string, p_member_ids: string[] = []) =>
    host.db.rpc('create_group', { p_title, p_member_ids })
  expect(await word(create(' A '))).toBe('bad_title')
  expect(
    await word(
      create(
        'Crowd',
        Array.from({ length: 201 }, () => crypto.randomUUID()),
      ),
    ),
  ).toBe('too_many_members')
  expect(await word(friend.db.rpc('delete_conversation', { p_conversation: made.id }))).toBe(
    'Удалить группу может только владелец',
  )
  expect(await word(host.db.rpc('delete_conversation', { p_conversation: made.id }))).toBeNull()
  expect(await rowOf(friend, made.id)).toBeUndefined()
})

test('a block closes the direct chat for both', async () => {
  const [one, other] = await Promise.all([server.join('blocker'), server.join('blockee')])
  const chat = await open(one, other)
  const { id: p_message } = await say(other, chat, 'Hello')
  const block = { blocker_id: one.id, blocked_id: other.id }
  // Blocking twice is no error, so a repeated request does no harm.
  for (let i = 0; i < 2; i++) expect(await word(one.db.from('blocks').upsert(block))).toBeNull()
  for (const person of [one, other]) {
    expect(await rowOf(person, chat)).toMatchObject({ can_post: false })
    expect(await word(person.db.from('messages').insert({ conversation_id: chat, body: 'Hi' }))).toBe(
      'cannot_post',
    )
  }
  // Editing would be a way to go on talking in a closed chat, so even one's own earlier message is
  // fixed.
  expect(await word(other.db.rpc('edit_message', { p_message, p_body: 'Answer me!' }))).toBe('not_editable')
  // The blocked person reads an empty table instead of an error or the row that names them.
  expect(await good(other.db.from('blocks').select('*'))).toEqual([])
  expect(await good(one.db.rpc('blocked_people'))).toMatchObject([{ velmo_id: 'blockee' }])
  await one.db.from('blocks').delete().eq('blocked_id', other.id)
  expect(await rowOf(other, chat)).toMatchObject({ can_post: true })
})

test('what the other person wrote, the chat and when they were here a blocked person takes from themselves alone', async () => {
  const [one, other] = await Promise.all([server.join('keeper'), server.join('eraser')])
  const chat = await open(one, other)
  const [theirs, own] = [await say(one, chat, 'Keep this'), await say(other, chat, 'My own')]
  // Without a first visit the times could be null before the block, and the check after it would
  // prove nothing.
  await one.db.rpc('touch_presence')
  const seen = async () => [
    (await rowOf(other, chat)).peer_last_seen_at,
    (await good(other.db.from('profiles').select('last_seen_at').eq('id', one.id).single())).last_seen_at,
    (await good(other.db.rpc('list_members', { p_conversation: chat }))).find(
      ({ id }: { id: string }) => id === one.id,
    ).last_seen_at,
  ]
  expect(await seen()).not.toContain(null)
  await one.db.from('blocks').insert({ blocked_id: other.id })
  expect(await seen()).toEqual([null, null, null])

  // Deleting the other's message removes it for the blocked person alone, while their own is
  // emptied for both. So one side has [''] and the other ['Keep this', '']. The preview further
  // down passes over the emptied message, though it is the later one.
  for (const { id } of [theirs, own])
    expect(await word(other.db.rpc('delete_message', { p_message: id }))).toBeNull()
  const bodies = async ({ db }: Somebody) =>
    (await good(db.from('messages').select('body').eq('conversation_id', chat).order('created_at'))).map(
      ({ body }) => body,
    )
  expect(await bodies(other)).toEqual([''])
  expect(await bodies(one)).toEqual(['Keep this', ''])
  // It deletes only this person's side, as the last line shows: the other still has the chat and
  // its text.
  expect(await word(other.db.rpc('delete_conversation', { p_conversation: chat }))).toBeNull()
  expect(await rowOf(other, chat)).toBeUndefined()
  expect(await rowOf(one, chat)).toMatchObject({ preview: 'Keep this' })
})

test('one conversation comes with its members and their profiles in one request', async () => {
  const chat = await open(ann, bob)
  const members =
    'conversation_members(user_id, role, rights, last_read_at, profiles:user_id(id, velmo_id, display_name, avatar_color, avatar_path, decoration, last_seen_at))'
  const columns =
    'id, kind, title, handle, description, avatar_path, decoration, language, updated_at, comments_off, is_public, adult, in_feed, topics_on, translate, suggestions_on'
  const read = (person: Somebody) =>
    person.db.from('conversations').select(`${columns}, ${members}`).eq('id', chat).maybeSingle()
  const view = (await good(read(bob))) as never as {
    conversation_members: { profiles: { display_name: string } }[]
  }
  expect(view.conversation_members.map(({ profiles }) => profiles.display_name).sort()).toEqual([
    'Annie',
    'Bobby',
  ])
  // To somebody outside, the chat looks as if it didn't exist. `maybeSingle` turns no rows into
  // null data, where `single` would report an error.
  expect(await read(eve)).toMatchObject({ data: null, error: null })
})
