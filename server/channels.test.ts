/*
 * Tests channels through the calls that people make: founding and finding them, the feed, bans,
 * coming back, badges, and copying from an outside messenger, which a small local web server
 * plays. Ann owns the channels, while Bob and Eve follow or merely read. All tests share one
 * server, its data and its clock, which moves forward from test to test. They therefore depend on
 * their order: the feed is expected to be empty at first, and later channels are expected above
 * the earlier ones.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from './database'
import { drawPicture } from './picture'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

const day = 24 * 60 * 60 * 1000

/** What the outside messenger's service answers for each channel. */
const outside = new Map<string, Row>()
/**
 * Has the 40 by 30 pixels that the albums and the outside posts state for it.
 */
const photo = drawPicture(40, 30, 200)
/**
 * A name that isn't in `outside` gets a 404, and so does any picture but `photo.png`.
 */
const service = createServer((request, response) => {
  const name = request.url!.slice(1)
  if (name === 'photo.png') return response.end(photo)
  const channel = outside.get(name)
  response.statusCode = channel ? 200 : 404
  response.end(JSON.stringify(channel ?? null))
})

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
beforeAll(async () => {
  // Port 0 lets the system choose a free one, so the address for the server is known only once
  // this is listening.
  await new Promise<void>(done => service.listen(0, 'localhost', done))
  const mirror = `http://localhost:${(service.address() as AddressInfo).port}/`
  server = await startTestServer({ grants: true, mirror })
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // Ann alone writes many dozens of posts in these tests.
  await server.limit('messages', 1000)
})
// The server goes first, since it is the one that asks the service.
afterAll(async () => {
  await server.close()
  service.close()
})

/**
 * What is in `more` comes last and may replace the defaults. The result isn't checked here, so a
 * test can expect either success or a certain refusal.
 */
const create = (p_title: string, p_handle: string, more = {}) =>
  ann.db.rpc('create_channel', { p_title, p_handle, p_description: 'All that happens', ...more })

const post = async (channel: string, body: string) =>
  (await good(ann.db.from('messages').insert({ conversation_id: channel, body }).select('id').single()))
    .id as string

/**
 * Gives the channel a picture, without which it isn't let into the feed.
 */
async function wear(channel: string) {
  const p_path = `c/${channel}/g/1.png`
  await good(ann.db.storage.from('velmo-avatars').upload(p_path, photo))
  // The call's own data is replaced by `true`, so only its error is passed on to `good`.
  await good(
    ann.db
      .rpc('avatar_add', { p_conversation: channel, p_path, p_video_path: null, p_duration_ms: null })
      .then(({ error }) => ({ data: true, error })),
  )
}

/**
 * The file has to be there before the album that names it. Both the post's id and the path are
 * returned, because access to the two is tested separately.
 */
async function postPhoto(channel: string, body: string, name: string) {
  const path = `${channel}/${name}.png`
  await good(ann.db.storage.from('attachments').upload(path, photo))
  const p_items = [{ path, width: 40, height: 30 }]
  const id = await good(
    ann.db.rpc('send_album', { p_conversation: channel, p_body: body, p_items, p_reply_to: null }),
  )
  return { id: id as string, path }
}

/** With ten posts, a week later. */
async function admitted(title: string, handle: string, more = {}) {
  // Fulfils what the feed asks for: a description from `create`, a picture, ten posts and seven
  // days.
  const channel = await good(create(title, handle, more))
  await wear(channel)
  const posts = []
  for (let n = 1; n <= 10; n++) posts.push(await post(channel, `${title} ${n}`))
  await server.advance(7 * day)
  // The request is pending at first. After `advance(0)`, which adds no time, the tests find the
  // channel in the feed.
  expect(await good(ann.db.rpc('request_channel_feed', { p_conversation: channel }))).toMatchObject({
    status: 'pending',
  })
  await server.advance(0)
  return { channel: channel as string, posts }
}

/**
 * Asks for 40 posts, the number on which the shares in the test of quiet channels rest.
 */
const feed = async (person: Somebody, p_feed = 'all') =>
  good(person.db.rpc('browse_feed', { p_limit: 40, p_language: 'en', p_feed })) as Promise<Row[]>
const bodies = (rows: Row[]) => rows.map(({ body }) => body)

test('a channel is made, found by its address, followed and left', async () => {
  expect(await word(create('N', 'news'))).toBe('bad_title')
  expect(await word(create('News', ''))).toBe('need_handle')
  expect(await word(create('News', 'No'))).toBe('bad_handle')
  expect(await word(create('News', 'news', { p_language: 'ky' }))).toBe('bad_language')
  // Spaces around both are cut off, the `@` is dropped and the address is put in small letters.
  // That is why `the_news` is taken in the next step.
  const channel = await good(create(' News ', ' @The_News'))
  expect(await word(create('Others', 'the_news'))).toBe('handle_taken')
  const closed = await good(create('Closed', 'closed', { p_public: false }))

  const find = async (p_handle: string) => good(bob.db.rpc('find_channel', { p_handle }))
  const card = {
    id: channel,
    title: 'News',
    handle: 'the_news',
    subscribers: 1,
    joined: false,
    can_post: false,
  }
  expect(await find('@THE_news ')).toMatchObject([card])
  // The refusal says that there is no such channel, not that it is closed.
  expect([await find('closed'), await word(bob.db.rpc('subscribe_channel', { p_handle: 'closed' }))]).toEqual(
    [[], 'no_channel'],
  )
  // Part of a word is enough, in capitals or not.
  const search = async () => good(bob.db.rpc('search_channels', { p_query: 'NEW' }))
  expect(await search()).toMatchObject([card])
  // A channel marked as adult disappears from Bob's search until his own profile allows such
  // channels.
  const mark = (adult: boolean) =>
    good(ann.db.from('conversations').update({ adult }).eq('id', channel).select('id'))
  await mark(true)
  expect(await search()).toEqual([])
  await good(bob.db.from('profiles').update({ show_adult: true }).eq('id', bob.id).select('id'))
  expect(await search()).toMatchObject([card])
  await mark(false)
  // The group's title matches the search too, but it isn't found before it is public.
  const group = (await good(ann.db.rpc('create_group', { p_title: 'New friends', p_member_ids: [] }))).id
  expect(await search()).toMatchObject([card])
  const open = { p_conversation: group, p_public: true, p_handle: 'new_friends' }
  await good(ann.db.rpc('set_conversation_privacy', open))
  expect(await search()).toMatchObject([{ id: group, kind: 'group' }, card])
  // Freezing takes the group out of the search again and leaves the channel there.
  await server.own(query => query('insert into app.frozen values ($1)', [group]))
  expect(await search()).toMatchObject([card])

  const follow = () => bob.db.rpc('subscribe_channel', { p_handle: 'the_news' })
  // Following twice is no error and gives the same id. The count afterwards is 2, Ann and Bob, so
  // the second time added nothing.
  expect([await good(follow()), await good(follow())]).toEqual([channel, channel])
  expect(await find('the_news')).toMatchObject([{ subscribers: 2, joined: true, can_post: false }])
  const leave = (person: Somebody, p_conversation: string) =>
    word(person.db.rpc('unsubscribe_channel', { p_conversation }))
  // Leaving twice is no error either, but the owner can't leave at all.
  expect([await leave(bob, channel), await leave(bob, channel), await leave(ann, channel)]).toEqual([
    null,
    null,
    'owner_cannot_leave',
  ])
  expect(await leave(ann, closed)).toBe('owner_cannot_leave')

  const change = (person: Somebody) =>
    person.db.from('conversations').update({ comments_off: true }).eq('id', channel).select('comments_off')
  await good(follow())
  // Bob follows the channel again by now, and still his change touches no row. He gets an empty
  // list and not an error.
  expect([await good(change(bob)), await good(change(ann))]).toEqual([[], [{ comments_off: true }]])
  expect(await word(bob.db.rpc('set_channel_language', { p_conversation: channel, p_language: 'kk' }))).toBe(
    'not_admin',
  )
})

test('a channel comes into the feed once it is ready, and its posts are read there by everybody', async () => {
  const channel = await good(create('Small news', 'small_news'))
  const ask = () => ann.db.rpc('request_channel_feed', { p_conversation: channel })
  // One post short of ten, so that the first request fails even after a week.
  for (let n = 1; n <= 9; n++) await post(channel, `Small ${n}`)
  await server.advance(7 * day)
  expect(await word(ask())).toBe('feed_requirements')
  const shown = await postPhoto(channel, 'Small 10', 'first')
  // The tenth post is there now, and the picture is still missing.
  expect(await word(ask())).toBe('feed_requirements')
  await wear(channel)
  expect(await word(bob.db.rpc('request_channel_feed', { p_conversation: channel }))).toBe('not_admin')
  expect(await good(ask())).toMatchObject({
    status: 'pending',
    checklist: { posts: 10, days: 7, has_description: true, has_avatar: true },
  })
  // A request that is still pending shows nothing to readers.
  expect(await feed(bob)).toEqual([])
  await server.advance(0)
  const [newest, ...others] = await feed(bob)
  // Newest first: `n` from 0 to 8 gives Small 9 down to Small 1. The tenth, with the photo, was
  // taken off as `newest`.
  expect(bodies(others)).toEqual(Array.from({ length: 9 }, (_, n) => `Small ${9 - n}`))
  expect(newest).toMatchObject({
    message_id: shown.id,
    joined: false,
    photos: [shown.path],
    views: 0,
    likes: 0,
    comments: 0,
    top_reply: null,
  })

  expect(await good(bob.db.rpc('see_posts', { p_messages: [shown.id] }))).toEqual([
    { post: shown.id, seen: 1 },
  ])
  expect((await feed(bob))[0]).toMatchObject({ message_id: shown.id, views: 1 })

  const like = (p_on: boolean) => word(bob.db.rpc('feed_react', { p_message: shown.id, p_on }))
  // The second like must not count again: the feed shows 1 afterwards.
  expect([await like(true), await like(true)]).toEqual([null, null])
  // Bob doesn't follow the channel, so he can't put a reaction into the table himself.
  // `feed_react` is the way for readers like him.
  const { error } = await bob.db.from('message_reactions').insert({ message_id: shown.id, emoji: '🔥' })
  expect(error?.message).toBe('no_subject')
  expect((await feed(bob))[0]).toMatchObject({ likes: 1, liked: true })
  await like(false)
  // Written one after another, so that First is surely the oldest. The feed then shows that one,
  // counts four and names two repliers, although all four are by the same person.
  for (const body of ['First', 'Second', 'Third', 'Fourth'])
    await good(ann.db.from('post_comments').insert({ message_id: shown.id, body }).select('id'))
  expect((await feed(bob))[0]).toMatchObject({
    likes: 0,
    liked: false,
    comments: 4,
    top_reply: { body: 'First', author_id: ann.id, name: 'Annie' },
    repliers: [{ name: 'Annie' }, { name: 'Annie' }],
  })

  // The change is sent when it is awaited here, and the feed is read after that.
  const isThere = async (change: PromiseLike<unknown>) => {
    await change
    return (await feed(bob)).length > 0
  }
  const hide = bob.db.from('feed_hidden')
  expect(await isThere(hide.upsert({ user_id: bob.id, conversation_id: channel }))).toBe(false)
  expect(await good(bob.db.rpc('hidden_feed_channels'))).toMatchObject([{ id: channel }])
  expect(await isThere(hide.delete().match({ user_id: bob.id, conversation_id: channel }))).toBe(true)
  const set = (p_in_feed: boolean) =>
    ann.db.rpc('set_channel_in_feed', { p_conversation: channel, p_in_feed })
  // The entries of the list are worked out in turn, so the channel is out of the feed before it is
  // put back.
  expect([await isThere(set(false)), await isThere(set(true))]).toEqual([false, true])
})

test('half of the feed is kept for quiet channels that one follows', async () => {
  // Its ten posts are a week older than those of the loud channel. By time alone none would be
  // among the newest 40.
  await admitted('Quiet', 'quiet_one', { p_language: 'kk' })
  await bob.db.rpc('subscribe_channel', { p_handle: 'quiet_one' })
  const loud = await admitted('Loud', 'loud_one', { p_language: 'de' })
  for (let n = 11; n <= 45; n++) await post(loud.channel, `Loud ${n}`)
  // Loud 45 down to Loud 6.
  const newest = Array.from({ length: 40 }, (_, n) => `Loud ${45 - n}`)
  expect(bodies(await feed(eve))).toEqual(newest)
  // Half of 40 would be 20 places, but the quiet channel has ten posts. The loud one fills the
  // other 30, with Loud 45 down to Loud 16.
  expect(bodies(await feed(bob))).toEqual([
    ...newest.slice(0, 30),
    ...Array.from({ length: 10 }, (_, n) => `Quiet ${10 - n}`),
  ])
  // Asking for one language leaves out the loud channel, which is in another.
  expect(bodies(await feed(eve, 'kk'))).toEqual(Array.from({ length: 10 }, (_, n) => `Quiet ${10 - n}`))
  expect((await good(eve.db.rpc('featured_channels'))).map(({ handle }: Row) => handle)[0]).toBe('quiet_one')
})

test('nobody reads closed channels, groups they aren’t in, or a channel that has banned them', async () => {
  const open = await good(create('Open', 'open_news'))
  // A closed channel may do without an address, which a public one may not.
  const closed = await good(create('Closed', '', { p_public: false }))
  const room = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
  // The group is public and has an address, and still its posts must stay shut to Eve, who isn't
  // in it.
  await server.own(query =>
    query("update conversations set is_public = true, handle = 'the_room' where id = $1", [room]),
  )
  const preview = async () =>
    (await good(eve.db.rpc('channel_preview', { p_handle: 'open_news', p_language: 'en' }))).length
  /** Whether Eve gets a link to a post's photo, is counted as a reader, and may like and report it. */
  async function opens({ id, path }: { id: string; path: string }) {
    const { data } = await eve.db.storage.from('attachments').createSignedUrl(path, 60)
    const seen = await good(eve.db.rpc('see_posts', { p_messages: [id] }))
    const liked = await word(eve.db.rpc('feed_react', { p_message: id, p_on: true }))
    const about = { p_conversation: null, p_message: id, p_user: null, p_reason: 'spam', p_details: '' }
    const reported = await word(eve.db.rpc('report_content', about))
    // Copying the file into her own chat would get round the check on the link, and reading the
    // table round the other calls. Both have to fail even where the post itself is open to her.
    const copy = await eve.db.storage
      .from('attachments')
      .copy(path, `${await good(eve.db.rpc('saved_chat'))}/${id}.png`)
    expect([copy.data, (await eve.db.from('messages').select('id').eq('id', id)).data]).toEqual([null, []])
    return [Boolean(data), seen.length > 0, liked === null, reported === null]
  }
  // Each is finished before the next begins.
  const [inOpen, inClosed, inRoom] = [
    await postPhoto(open, 'Open', 'a'),
    await postPhoto(closed, 'Closed', 'b'),
    await postPhoto(room, 'Room', 'c'),
  ]
  expect([await preview(), await opens(inOpen)]).toEqual([1, [true, true, true, true]])
  expect([await opens(inClosed), await opens(inRoom)]).toEqual([
    [false, false, false, false],
    [false, false, false, false],
  ])
  // Eve still knows the id and the path from before. Neither may be of use to her after the ban.
  await server.own(query => query('insert into app.bans values ($1, $2)', [open, eve.id]))
  expect([await preview(), await opens(inOpen)]).toEqual([0, [false, false, false, false]])
  expect(await word(eve.db.rpc('subscribe_channel', { p_handle: 'open_news' }))).toBe('banned_here')
})

test('a ban reaches whoever is coming in at that moment, and what they are writing', async () => {
  const p_conversation = await good(create('Door', 'the_door'))
  const news = await post(p_conversation, 'News')
  const room = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
  await server.own(query =>
    query("update conversations set is_public = true, handle = 'door_room' where id = $1", [room]),
  )
  const about = { p_conversation, p_user: eve.id }
  const inRoom = { ...about, p_conversation: room }
  const come = (p_handle: string) => eve.db.rpc('subscribe_channel', { p_handle })
  // Which request arrives first differs from try to try, so one round alone would prove little.
  for (let tries = 0; tries < 10; tries++) {
    // Whichever of the two wins, Eve must not be in the channel afterwards: a ban that comes
    // second has to put her out, and one that comes first has to keep her out.
    await Promise.all([come('the_door'), ann.db.rpc('ban_member', about)])
    expect(await good(eve.db.from('conversations').select('id').eq('id', p_conversation))).toEqual([])

    // From the second round on the group still has its ban from the round before. Eve has to get
    // into both places to write there.
    for (const each of [about, inRoom]) await ann.db.rpc('unban_member', each)
    await Promise.all([come('the_door'), come('door_room')])
    // Ten writes, half of them in the group and half under the channel's post. The client sends a
    // request only when it is awaited, so this merely prepares them.
    const writing = Array.from({ length: 5 }, () => [
      eve.db.from('messages').insert({ conversation_id: room, body: 'Buy' }),
      eve.db.from('post_comments').insert({ message_id: news, body: 'Buy' }),
    ]).flat()
    // With `p_wipe` the ban also removes what she wrote. A message that is being stored at that
    // moment must be either wiped or refused.
    const bans = [about, inRoom].map(each => ann.db.rpc('ban_member', { ...each, p_wipe: true }))
    // Here all twelve set off together.
    await Promise.all([...writing, ...bans])
    // Read directly in the tables, so that nothing is missed because some person may not see it.
    const left = await server.own(query =>
      query(
        "select body from messages where body = 'Buy' union all select body from post_comments where body = 'Buy'",
      ),
    )
    expect(left).toEqual([])
    await ann.db.rpc('unban_member', about)
  }
})

test('who comes back within five minutes has all that was theirs, unless they were put out meanwhile', async () => {
  const p_conversation = await good(create('Undone', 'undone_news'))
  const come = () => good(eve.db.rpc('subscribe_channel', { p_handle: 'undone_news' }))
  const leave = () => word(eve.db.rpc('unsubscribe_channel', { p_conversation }))
  // The time of joining is left out, as it may differ after a return. The last reading is
  // included, so what was unread has to stay unread.
  const mine = async () =>
    (
      await server.own(query =>
        query(
          `select role, rights, last_read_at, to_jsonb(s) - 'joined_at' as state from conversation_members m
          join app.member_state s using (conversation_id, user_id) where conversation_id = $1 and user_id = $2`,
          [p_conversation, eve.id],
        ),
      )
    )[0]
  await come()
  // How a newcomer looks, kept to compare with the returns that must restore nothing.
  const plain = await mine()
  const admin = { p_conversation, p_user: eve.id, p_role: 'admin' }
  await good(ann.db.rpc('set_member_role', admin))
  // Comes after Eve joined, so a reading time set anew on her return would differ from the one
  // kept.
  await post(p_conversation, 'Unread')
  await good(eve.db.rpc('pin_conversation', { p_conversation, p_pinned: true }))
  await good(eve.db.rpc('set_muted', { p_conversation, p_muted: true }))
  const before = await mine()
  expect(before).toMatchObject({ role: 'admin', state: { muted: true, pinned_at: expect.any(String) } })
  await leave()
  await come()
  // No time was added between leaving and coming back, so role, rights, pin, silence and last
  // reading are all as before.
  expect(await mine()).toEqual(before)

  await leave()
  const about = { p_conversation, p_user: eve.id }
  // The ban is lifted again before she returns, and the five minutes aren't over. Having been
  // banned is enough to lose what was kept.
  await good(ann.db.rpc('ban_member', about))
  await good(ann.db.rpc('unban_member', about))
  await come()
  const fresh = { role: 'member', rights: null, state: { muted: false, pinned_at: null } }
  expect([plain, await mine()]).toMatchObject([fresh, fresh])

  await good(ann.db.rpc('set_member_role', admin))
  await leave()
  // She comes back by another way, the invitation, and is then removed. What was kept when she
  // left before must not give her the admin's role again.
  const [invite] = await good(ann.db.rpc('primary_invite', { p_conversation }))
  await good(eve.db.rpc('join_by_invite', { p_token: invite!.link_token }))
  await good(ann.db.rpc('remove_member', about))
  await come()
  expect(await mine()).toMatchObject(fresh)

  await good(ann.db.rpc('set_member_role', admin))
  await leave()
  // One minute more than is allowed.
  await server.advance(6 * 60_000)
  await come()
  expect(await mine()).toMatchObject(fresh)
})

test('a badge is given to whoever meets its conditions', async () => {
  // Valid except for its conditions. Each test replaces or adds just the field that it is about.
  const request = (more = {}) =>
    ann.db.rpc('request_badge', { p_badge: 'writer', p_link: 'https://example.com/me', p_note: '', ...more })
  expect(await word(request({ p_badge: 'king' }))).toBe('badge_unknown')
  expect(await word(request({ p_link: 'example.com' }))).toBe('badge_bad_link')
  // The badge and the link are in order here, but no channel that meets the conditions is named.
  expect(await word(request())).toBe('badge_requirements')
  const { channel } = await admitted('Books', 'books_daily')
  const given = { p_conversation: channel }
  expect(await good(request(given))).toMatchObject({
    badge: null,
    request: { badge: 'writer', status: 'pending' },
  })
  // While one request waits, a second for the same channel is refused.
  expect(await word(request(given))).toBe('badge_pending')
  await server.advance(0)
  expect(await good(ann.db.rpc('badge_state', given))).toEqual({
    badge: 'writer',
    request: null,
    checklist: { kind: 'channel', in_feed: true },
  })
  // Ann has no badge herself, so she is missing from the answer instead of standing there with an
  // empty one.
  expect(await good(eve.db.rpc('badges_for', { p_ids: [channel, ann.id] }))).toEqual([
    { id: channel, badge: 'writer' },
  ])
  expect(await word(eve.db.rpc('drop_badge', given))).toBe('not_admin')
  // Asked for while the first badge is still worn. Dropping that one leaves the new request in
  // place.
  await good(request({ ...given, p_badge: 'media' }))
  expect(await good(ann.db.rpc('drop_badge', given))).toMatchObject({
    badge: null,
    request: { badge: 'media' },
  })
})

test('new posts of an outside channel are copied once it is proved', async () => {
  const [mine, other] = [
    await good(create('Mirror', 'mirror_one')),
    await good(create('Other', 'mirror_two')),
  ]
  // Takes a whole link by default. The state later shows just the name from its end, with its
  // capitals kept.
  const connect = (p_conversation: string, p_channel = 'https://example.com/Outside_News') =>
    ann.db.rpc('tg_mirror_set', { p_conversation, p_channel })
  const state = async (p_conversation = mine) =>
    (await good(ann.db.rpc('tg_mirror_get', { p_conversation })))[0]
  const posts = async () =>
    bodies(await good(ann.db.from('messages').select('body').eq('conversation_id', mine).order('created_at')))
  expect(await word(connect(mine, 'a b'))).toBe('tg_mirror_bad_channel')
  expect(await word(eve.db.rpc('tg_mirror_set', { p_conversation: mine, p_channel: 'outside' }))).toBe(
    'tg_mirror_not_allowed',
  )
  // This code has to appear in the outside channel's description, which proves that it belongs to
  // whoever connected it.
  const code = await good(connect(mine))
  // As long as nothing is proved, two channels may name the same outside one.
  await good(connect(other))
  // The service knows no such channel yet and answers 404, which shows up as `not_public`.
  await server.advance(10 * 60_000)
  expect(await state()).toMatchObject({
    tg_channel: 'Outside_News',
    verified_at: null,
    last_error: 'not_public',
  })

  // The server's clock has been moved on by weeks, so times have to be reckoned from it and not
  // from the real one.
  const [{ now }] = (await server.own(query => query('select app.now() as now'))) as [Row]
  const at = (minutes: number) => new Date(Date.parse(now) + minutes * 60_000).toISOString()
  // From an hour before now, so it must not be copied although the service lists it.
  const old = { id: 1, text: 'Old', at: at(-60), photos: [] }
  // Only the first of them can ever be had.
  const photos = ['/photo.png', '/gone.png', 'https://elsewhere.example/photo.png', 'https://'].map(url => ({
    url,
    width: 40,
    height: 30,
  }))
  const first = { id: 2, text: 'First', at: at(1), photos }
  // Has no text, and none of its photos can be had, so nothing is left to post.
  const bare = { id: 9, at: at(0.5), photos: photos.slice(1) }
  // Listed out of order on purpose: the copies have to come in the order of their times, First
  // before Second.
  outside.set('Outside_News', {
    description: `Ours: ${code}`,
    posts: [{ ...first, id: 3, text: 'Second', at: at(2) }, first, bare, old],
  })
  await server.advance(10 * 60_000)
  await server.advance(10 * 60_000)
  // The service repeats the same posts whenever it is asked, and still each is there once.
  expect([await posts(), await state()]).toMatchObject([['First', 'Second'], { posted: 3, last_error: null }])
  // The description holds the code of the first channel only, so the second isn't proved and can
  // no longer connect.
  expect((await state(other)).verified_at).toBeNull()
  expect(await word(connect(other))).toBe('tg_mirror_taken')

  // With no room left a post goes on without its photos.
  await server.limit('person_bytes', 0)
  // Twenty minutes have gone by since `now`, and ten more follow, so a post from minute 25 is due
  // in the next round.
  outside.get('Outside_News')!.posts.push({ ...first, id: 5, text: 'Bare', at: at(25) })
  await server.advance(10 * 60_000)
  expect([(await posts()).at(-1), (await state()).last_error]).toEqual(['Bare', null])

  // Whoever connected it leaves the channel to somebody else.
  await server.own(query =>
    query("update conversation_members set role = 'member' where conversation_id = $1", [mine]),
  )
  // Its number is lower than that of the post before, but its time is later.
  outside.get('Outside_News')!.posts.push({ id: 4, text: 'Third', at: at(30) })
  await server.advance(10 * 60_000)
  // Ann is a plain member by now, so this is read from the table and not asked for in her name.
  const [left] = await server.own(query =>
    query('select last_error from app.mirrors where conversation_id = $1', [mine]),
  )
  // First, Second and Bare remain, and Third wasn't copied.
  expect([left, (await posts()).length]).toEqual([{ last_error: 'not_admin' }, 3])
})
