/*
 * Drives the moderation routines through a running test server, with two ordinary people and one
 * member of staff as its clients. The server, the people, their closed group and the report queue
 * are shared, so the tests build on each other and need their order: the first one gives the staff
 * session its second factor, without which later staff calls would be refused. Most steps act as a
 * person, then check what that person, another one or staff can still see. Waiting is done by
 * advancing the server's clock, which also adds up from test to test.
 */
import { randomBytes } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readCatalog } from './catalog'
import { makeStaff } from './staff'
import {
  authenticator,
  good,
  password,
  type Somebody,
  samples,
  startTestServer,
  type TestServer,
  word,
} from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let staff: Somebody
/** Ann's closed group with Bob, which staff are no members of. */
let group: string

const day = 86_400_000
/**
 * Seven bytes long; sendPhoto states that size and the first test expects it back on download.
 */
const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3])
const mp4 = Buffer.concat([Buffer.from('\0\0\0\x18ftypisom'), randomBytes(500)])

// The order matters: the accounts are made first, Bob then lets everyone invite him, and only
// after that does Ann create the group with him in it.
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, staff] = await Promise.all([
    server.join('annie'),
    server.join('bobby'),
    server.join('warden', 'Warden'),
  ])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  group = (await good(ann.db.rpc('create_group', { p_title: 'Closed', p_member_ids: [bob.id] }))).id
  await server.own(query => makeStaff(query, 'warden'))
})
afterAll(() => server.close())

/**
 * The default group is looked up at each call, so it is the one that beforeAll has set by then.
 */
const say = async (person: Somebody, body: string, conversation_id = group) =>
  (await good(person.db.from('messages').insert({ conversation_id, body }).select('id').single())).id

/**
 * Hands back the raw answer, so that a caller can either insist on success with good or read the
 * refusal with word.
 */
const sendPhoto = (person: Somebody, p_path: string) => {
  const given = { p_conversation: group, p_path, p_mime: 'image/jpeg', p_size: 7, p_type: 'image' }
  const sizes = { p_width: 1, p_height: 1, p_duration_ms: null, p_reply_to: null }
  return person.db.rpc('send_attachment', { ...given, ...sizes })
}

const photoOf = async (person: Somebody, name: string) => {
  const path = `${group}/${name}.jpg`
  await good(person.db.storage.from('attachments').upload(path, jpeg))
  return { path, message: await good(sendPhoto(person, path)) }
}

/**
 * Subjects left out are sent as null. The answer is rewritten so that good has a value to return
 * on success, while an error still gets through to it.
 */
const report = (person: Somebody, about: { message?: string; user?: string; conversation?: string }) =>
  good(
    person.db
      .rpc('report_content', {
        p_conversation: about.conversation ?? null,
        p_message: about.message ?? null,
        p_user: about.user ?? null,
        p_reason: 'spam',
        p_details: '',
      })
      .then(({ error }) => ({ data: true, error })),
  )

const mod = (name: string, given: object = {}, person = staff) => person.db.rpc(`mod_${name}`, given)
/**
 * The queue holds what earlier tests have left open too, so tests pick out their own cards by a
 * field instead of counting all of them.
 */
const queue = async () =>
  (await good(mod('open_reports', { p_limit: 100 }))) as { id: string; [key: string]: unknown }[]
const about = async (key: string, value: string) => (await queue()).filter(each => each[key] === value)

/**
 * Takes a path on the server or a full address, such as the one an upload is given. The token is
 * read from the session at each call, so a renewed one is used at once. A Buffer goes out as it
 * is, everything else as JSON.
 */
async function ask(person: Somebody, method: string, path: string, body: object | Buffer) {
  const answer = await fetch(path.startsWith('http') ? path : `${server.url}${path}`, {
    method,
    headers: { authorization: `Bearer ${(await person.db.auth.getSession()).data.session!.access_token}` },
    body: Buffer.isBuffer(body) ? new Uint8Array(body) : JSON.stringify(body),
  })
  return answer.json()
}
/**
 * Gives a map from object to its link. An object the person may not have is simply missing from
 * it, so a full refusal shows as an empty map.
 */
const links = async (person: Somebody, ...objects: string[]) =>
  (await ask(person, 'POST', '/v1/links', { objects })).links
const sign = async (person: Somebody, path: string) =>
  (await person.db.storage.from('attachments').createSignedUrl(path, 600)).data?.signedUrl ?? null

test('staff get nowhere without the second factor of this very session', async () => {
  const { path, message } = await photoOf(bob, 'reported')
  // Never reported, to show below that staff reach only the photo a report is about.
  const other = await photoOf(bob, 'other')
  await report(ann, { message, user: bob.id, conversation: group })
  const catalog = await server.own(readCatalog)
  const all = [...catalog.routines.values()].flat().filter(({ name }) => name.startsWith('mod_'))
  // The routines are read from the database itself, and the exact count makes this fail when one
  // is added or lost, until someone has looked at it.
  expect(all).toHaveLength(19)
  // Calls each routine with a sample value for each of its arguments and gathers the answers in a
  // set. A set of one word therefore means that all of them refused for that same reason.
  const refusals = async (person: Somebody) => {
    const words = all.map(({ name, arguments: given }) => {
      const values = given.map(({ name: key, type }) => [key, samples[type]])
      return word(person.db.rpc(name, Object.fromEntries(values)))
    })
    return new Set(await Promise.all(words))
  }
  expect(await refusals(ann)).toEqual(new Set(['not_staff']))
  expect(await refusals(staff)).toEqual(new Set(['need_second_factor']))
  expect(await sign(staff, path)).toBeNull()

  const app = await authenticator(server, staff)
  await good(staff.db.auth.mfa.challengeAndVerify({ factorId: app.id, code: await app.fresh() }))
  // Only this one word must be gone. The sample values name nothing real, so other refusals may
  // well remain.
  expect(await refusals(staff)).not.toContain('need_second_factor')
  expect(await (await fetch((await sign(staff, path))!)).arrayBuffer()).toHaveProperty('byteLength', 7)
  expect(await sign(staff, other.path)).toBeNull()
  // The same account signed in anew is refused again: the factor belongs to the session that gave
  // it, not to the person.
  expect(await refusals(await server.signIn('warden'))).toEqual(new Set(['need_second_factor']))

  // The proof has to outlast both a restart of the server and a renewed token.
  await server.restart(0)
  await good(staff.db.auth.refreshSession())
  expect(await word(mod('open_reports'))).toBeNull()
})

test('a message that was taken down comes back whole, and erased it leaves nothing', async () => {
  // Works in two steps: the first request announces kind and size and is answered with an address,
  // the second puts the bytes there and brings the receipt for sending.
  const upload = async (kind: string, bytes: Buffer) => {
    const { url } = await ask(ann, 'POST', '/v1/uploads', { conversation: group, kind, size: bytes.length })
    return ask(ann, 'PUT', url, bytes)
  }
  const [film, poster] = [await upload('video', mp4), await upload('poster', jpeg)]
  const message = await good(
    ann.db.rpc('send_file', {
      p_conversation: group,
      p_receipt: film.receipt,
      p_poster_receipt: poster.receipt,
      p_body: 'Look',
      p_reply_to: null,
    }),
  )
  await good(bob.db.from('message_reactions').insert({ message_id: message, emoji: '👍' }).select('emoji'))
  // Two reports about one message: the first is closed along with the deletion below, the second
  // has to stay open.
  for (const _ of [1, 2]) await report(bob, { message, user: ann.id })
  const read = async () =>
    good(
      bob.db
        .from('messages')
        .select('body, deleted_at, message_attachments(storage_path, poster_path), message_reactions(emoji)')
        .eq('id', message)
        .single(),
    )
  const pinned = () => good(bob.db.rpc('pinned_message', { p_conversation: group }))
  await ann.db.rpc('pin_message', { p_message: message })
  const before = await read()
  // Links handed out before the deletion. They must stop working with it, so it is not enough to
  // refuse new ones.
  const early = Object.values(await links(bob, film.object, poster.object)) as { url: string }[]
  const statuses = (from: { url: string }[]) =>
    Promise.all(from.map(async ({ url }) => (await fetch(url)).status))
  expect(await statuses(early)).toEqual([200, 200])
  const [card, again] = await about('message_id', message)
  expect(card).toMatchObject({ same_subject: 2, message_body: 'Look', reported_name: 'Annie' })

  expect(await word(mod('delete_message', { p_message: message, p_report: card!.id }))).toBeNull()
  // A second deletion is refused, unlike a second erasure further down, which passes.
  expect(await word(mod('delete_message', { p_message: message, p_report: card!.id }))).toBe('VE006')
  expect(await read()).toMatchObject({ body: '', message_attachments: [], message_reactions: [] })
  expect(await links(bob, film.object)).toEqual({})
  expect(await statuses(early)).toEqual([404, 404])
  // Staff still get both files while the message is down, though Bob's links to them are dead.
  expect(await statuses(Object.values(await links(staff, film.object, poster.object)))).toEqual([200, 200])
  // Files that nothing uses are looked for meanwhile.
  await server.advance(3 * day)
  // The report named in the deletion has left the queue, and the count for the same subject has
  // dropped from 2 to 1.
  expect(await about('message_id', message)).toMatchObject([{ id: again!.id, same_subject: 1 }])

  expect(await word(mod('restore_message', { p_message: message }))).toBeNull()
  // Compared with the whole earlier answer, so text, files and reactions must all be back, and
  // deleted_at must be as it was.
  expect(await read()).toEqual(before)
  expect(await pinned()).toMatchObject([{ id: message }])
  const handed = await links(bob, film.object, poster.object)
  expect(await statuses(Object.values(handed))).toEqual([200, 200])

  // The reply carries its own copy of the words. Erasing the message has to clear that quote too,
  // or the text would live on in it.
  const answer = { conversation_id: group, body: 'No', reply_to: message, reply_quote: 'Look' }
  const { id } = await good(bob.db.from('messages').insert(answer).select('id').single())
  await good(mod('delete_message', { p_message: message }).then(({ error }) => ({ data: true, error })))
  for (const _ of [1, 2]) expect(await word(mod('erase_message', { p_message: message }))).toBeNull()
  expect(await good(bob.db.from('messages').select('reply_quote').eq('id', id))).toEqual([
    { reply_quote: null },
  ])
  expect(await word(mod('restore_message', { p_message: message }))).toBe('VE006')
  // No time is added, so the files of an erased message must go without any days of grace.
  await server.advance(0)
  expect(await statuses(Object.values(handed))).toEqual([404, 404])
  const left = await server.own(query =>
    query('select from app.service_files where id = any ($1)', [[film.object, poster.object]]),
  )
  expect(left).toEqual([])
})

test('a poll comes back with its votes, and a post with its comments', async () => {
  const channel = await server.makeChannel('Polls', ann, [bob])
  const given = { p_conversation: channel, p_question: 'Tea?', p_options: ['Yes', 'No'], p_correct: null }
  const post = await good(ann.db.rpc('create_poll', { ...given, p_anonymous: false, p_multiple: false }))
  await good(bob.db.rpc('vote_poll', { p_message: post, p_choices: [1] }))
  const said = await good(
    bob.db.from('post_comments').insert({ message_id: post, body: 'Coffee' }).select('id').single(),
  )
  await good(ann.db.from('comment_reactions').insert({ comment_id: said.id, emoji: '👍' }).select('emoji'))
  // Three views of the post: the poll's state, the comments with their reactions, and the message
  // row with all its columns. After the restoration the three are compared whole.
  const read = async () => [
    await good(bob.db.rpc('poll_states', { p_messages: [post] })),
    await good(bob.db.from('post_comments').select('*, comment_reactions(*)').eq('message_id', post)),
    await good(bob.db.from('messages').select('*').eq('id', post)),
  ]
  const before = await read()
  await mod('delete_message', { p_message: post })
  // The message row, third in the list, is left out here; only the votes and comments must have
  // vanished from Bob's view.
  expect((await read()).slice(0, 2)).toEqual([[], []])
  await mod('restore_message', { p_message: post })
  expect(await read()).toEqual(before)
})

test('staff read all that a message says, not its harmless body alone', async () => {
  const { data: harmless } = await ann.db
    .from('messages')
    .insert({ conversation_id: group, body: 'Good morning' })
    .select('id')
    .single()
  // Staged ahead of the forward into the same group. The expected text below has it on the line
  // above the forwarded 'Good morning', which is harmless alone.
  await good(bob.db.rpc('stage_forward_comment', { p_to: group, p_comment: 'You fool' })).catch(() => {})
  const insult = await good(bob.db.rpc('forward_text', { p_message: harmless!.id, p_to: group }))
  const asked = { p_conversation: group, p_question: 'Tea?', p_options: ['Yes', 'You fool'], p_correct: null }
  const poll = await good(bob.db.rpc('create_poll', { ...asked, p_anonymous: true, p_multiple: false }))
  const inline_keyboard = [[{ text: 'Prize', url: 'https://fraud.example' }]]
  const advert = await say(bob, 'Hello')
  // The button is written straight into the table, past the calls a person has. Its label and
  // address must show up in what staff read.
  await server.own(query =>
    query('update messages set reply_markup = $2 where id = $1', [advert, { inline_keyboard }]),
  )
  const sticker = 'velmi-cloud/facepalm'
  const { data: picture } = await bob.db
    .from('messages')
    .insert({ conversation_id: group, body: sticker, message_type: 'sticker' })
    .select('id')
    .single()
  // Each entry holds the message, the text staff should see and its stickers. The list stands in
  // the order of sending and serves as the expected result for the queue, the peek and the
  // context.
  const said = [
    [insult, 'You fool\nGood morning', null],
    [poll, '📊 Tea?\n• Yes\n• You fool', null],
    [advert, 'Hello\n[Prize] https://fraud.example', null],
    [picture!.id, null, [sticker]],
  ]
  for (const [message] of said) await report(ann, { message })
  // Looks the cards up by message and returns them in the order of said, whatever order the queue
  // has.
  const read = async () => {
    const cards = new Map((await queue()).map(card => [card.message_id, card]))
    return said.map(([id]) => [id, cards.get(id)!.message_body, cards.get(id)!.message_stickers])
  }
  expect(await read()).toEqual(said)
  const posts = (await good(mod('peek', { p_conversation: group, p_limit: 4 }))) as {
    [key: string]: unknown
  }[]
  // Peek lists the newest first, hence the reversed list.
  expect(posts.map(({ id, body, stickers }) => [id, body, stickers])).toEqual(said.toReversed())
  await report(ann, { user: bob.id, conversation: group })
  // This report names a person and a group but no message, which tells its card from the others of
  // the same group.
  const [card] = (await about('conversation_id', group)).filter(({ message_id }) => !message_id)
  const context = (await good(mod('report_context', { p_report: card!.id }))) as { [key: string]: unknown }[]
  expect(context.slice(0, 4).map(({ message_id, body }) => [message_id, body])).toEqual(
    said.toReversed().map(([id, words]) => [id, words]),
  )
  for (const [p_message] of said) await mod('delete_message', { p_message })
  // Taking the messages down must not blank the cards: staff still need the words to decide.
  expect(await read()).toEqual(said)
  // Closes all that is still open, so that later tests do not meet these cards.
  for (const { id } of await queue()) await mod('resolve', { p_report: id, p_verdict: 'resolved' })
})

test('nobody is reported for what others wrote', async () => {
  const given = { p_message: await say(ann, 'Vile'), p_reason: 'fraud', p_details: '' }
  const blame = (p_user: string | null, p_conversation: string | null) =>
    word(ann.db.rpc('report_content', { ...given, p_user, p_conversation }))
  // Ann wrote the message, so a report that pins it on Bob has no subject. Without a name it
  // passes, and the card below gets its group from the message itself.
  expect(await blame(bob.id, group)).toBe('no_subject')
  expect(await blame(null, null)).toBeNull()
  expect(await about('message_id', given.p_message)).toMatchObject([{ conversation_id: group }])
})

test('a report stays at hand for a day after something was done, and undoing it opens it again', async () => {
  const message = await say(bob, 'Buy now')
  await report(ann, { message, user: bob.id })
  await report(staff, { user: bob.id })
  const [card] = await about('message_id', message)
  await mod('delete_message', { p_message: message, p_report: card!.id })
  // Half a day is within the day for which a settled report is kept, so the restoration still
  // finds it. The full day added next would outlast that term, had the report not been opened
  // again.
  await server.advance(day / 2)
  await mod('restore_message', { p_message: message })
  await server.advance(day)
  expect(await about('message_id', message)).toMatchObject([{ message_body: 'Buy now' }])
  expect(await word(mod('resolve', { p_report: card!.id, p_verdict: 'maybe' }))).toBe('bad_verdict')
  // Giving the same verdict twice is no error.
  for (const _ of [1, 2])
    expect(await word(mod('resolve', { p_report: card!.id, p_verdict: 'rejected' }))).toBeNull()
  expect(await about('message_id', message)).toEqual([])
})

test('a banned person is signed out and stays out until the ban is over', async () => {
  const tom = await server.join('tommy')
  const ban = { p_user: tom.id, p_reason: 'spam' }
  const bot = await good(tom.db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'tom_bot' } }))
  const botAnswers = async () => (await fetch(`${server.url}/botapi/bot${bot.token}/getMe`)).status
  expect(await botAnswers()).toBe(200)
  expect(await word(mod('ban', { ...ban, p_days: 31 }))).toBe('bad_days')
  expect(await word(mod('ban', { ...ban, p_user: staff.id, p_days: 7 }))).toBe('self_ban')
  expect(await word(mod('ban', { ...ban, p_days: 7 }))).toBeNull()
  // A shorter ban on top must not cut the longer one. After two days the one-day ban would be
  // over, yet entry is still refused; after 2 + 5 = 7 days it opens.
  expect(await word(mod('ban', { ...ban, p_days: 1 }))).toBeNull()
  expect(await word(tom.db.rpc('list_conversations'))).toBe('session_revoked')
  // Both ways of going on are closed: the session at hand is revoked, and its refresh gets no new
  // one.
  expect((await tom.db.auth.refreshSession()).error?.code).toBe('user_banned')
  // Or they would go on through it.
  expect(await botAnswers()).toBe(401)
  // Turns a sign-in into one value: null when it worked, otherwise the code of the refusal.
  const enter = async (secret = password) =>
    server.signIn('tommy', secret).then(
      () => null,
      ({ code }) => code,
    )
  // A wrong password gets the usual answer even during the ban, so only someone who knows the
  // right one learns of it.
  expect(await enter('wrong horse')).toBe('invalid_credentials')
  await server.advance(2 * day)
  expect(await enter()).toBe('user_banned')
  await server.advance(5 * day)
  expect(await enter()).toBeNull()
  expect(await word(mod('ban_forever', ban))).toBeNull()
  const [found] = await good(mod('find_people', { p_query: '@tommy' }))
  expect(found).toMatchObject({ id: tom.id, banned_until: expect.stringMatching(/^9999/) })
  expect(await word(mod('unban', { p_user: tom.id }))).toBeNull()
  // Lifting the ban also revives the bot, under the token it had before.
  expect([await enter(), await botAnswers()]).toEqual([null, 200])
})

test('a frozen group is read, and neither written in nor entered', async () => {
  const handle = `g_${randomBytes(6).toString('hex')}`
  // Made public so that the handle would let Eve in if the group were not frozen. The invitation
  // further down tries the other way in.
  await good(
    ann.db.rpc('set_conversation_privacy', { p_conversation: group, p_public: true, p_handle: handle }),
  )
  const message = await say(ann, 'Before')
  expect(await word(mod('freeze', { p_conversation: group, p_frozen: true }))).toBeNull()
  const insert = (conversation_id: string) =>
    word(ann.db.from('messages').insert({ conversation_id, body: 'Now' }))
  expect(await insert(group)).toBe('cannot_post')
  expect(await word(ann.db.rpc('edit_message', { p_message: message, p_body: 'After' }))).toBe('not_editable')
  const eve = await server.join('evelyn')
  expect(await word(eve.db.rpc('subscribe_channel', { p_handle: handle }))).toBe('no_channel')
  const [{ link_token: p_token }] = await good(ann.db.rpc('primary_invite', { p_conversation: group }))
  expect(await word(eve.db.rpc('join_by_invite', { p_token }))).toBe('invite_invalid')
  // Shows two things: Bob can still read, and the refused edit has left the text alone.
  expect((await good(bob.db.from('messages').select('body').eq('id', message)))[0]?.body).toBe('Before')
  expect(await word(mod('freeze', { p_conversation: group, p_frozen: false }))).toBeNull()
  expect(await insert(group)).toBeNull()
})

test('a post that falls due while its channel is frozen goes out afterwards', async () => {
  const p_conversation = await server.makeChannel('Slow news', ann, [])
  const p_publish_at = await server.inTime(day)
  await good(ann.db.rpc('schedule_post', { p_conversation, p_body: 'Late', p_items: [], p_publish_at }))
  const posts = () => good(ann.db.from('messages').select('body').eq('conversation_id', p_conversation))
  await mod('freeze', { p_conversation, p_frozen: true })
  await server.advance(2 * day)
  // The time for the post has come and gone, but the freeze keeps it off the list of due work. It
  // is held back, not dropped, and appears once the freeze ends.
  expect(await server.own(query => query('select * from app.due()'))).toEqual([])
  await mod('freeze', { p_conversation, p_frozen: false })
  await server.advance(0)
  expect(await posts()).toEqual([{ body: 'Late' }])
})

test('staff decide about a channel, over its own admins', async () => {
  const channel = await server.makeChannel('Loud news', ann, [bob])
  const post = await say(ann, 'First', channel)
  const [row] = await good(mod('find_conversations', { p_query: 'loud' }))
  expect(row).toMatchObject({ id: channel, members: 2, adult_locked: false, feed_blocked: false })
  await mod('set_rating', { p_conversation: channel, p_adult: true, p_locked: true })
  // Ann tries to change the rating of her own channel: refused while staff have locked it, allowed
  // once they unlock it.
  const rate = () => word(ann.db.from('conversations').update({ adult: false }).eq('id', channel))
  expect(await rate()).toBe('rating_locked')
  await mod('set_rating', { p_conversation: channel, p_adult: true, p_locked: false })
  expect(await rate()).toBeNull()
  const apply = () => word(ann.db.rpc('request_channel_feed', { p_conversation: channel }))
  await mod('feed_block', { p_conversation: channel, p_blocked: true })
  expect(await apply()).toBe('feed_blocked')
  await mod('feed_block', { p_conversation: channel, p_blocked: false })
  // Still refused, but for another reason: the channel does not meet the requirements. The changed
  // word is what shows that the block is gone.
  expect(await apply()).toBe('feed_requirements')
  await mod('delete_message', { p_message: post })
  const strikes = async () =>
    (await good(ann.db.rpc('channel_feed_state', { p_conversation: channel }))).strikes
  // Taking down a post counts as one strike against its channel, and restoring the post takes the
  // strike back.
  expect(await strikes()).toBe(1)
  await mod('restore_message', { p_message: post })
  expect(await strikes()).toBe(0)
  await report(bob, { message: post })
  expect(await word(mod('delete_conversation', { p_conversation: channel }))).toBeNull()
  // With the channel deleted, the report about its post has left the queue too.
  expect(await about('message_id', post)).toEqual([])
})

test('chats that removed people are listed, first those that removed a moderator', async () => {
  const make = (title: string, ...members: Somebody[]) => server.makeChannel(title, ann, members, false)
  const [plain, hiding] = [await make('Plain', bob), await make('Hiding', bob, staff)]
  const quiet = (await good(ann.db.rpc('create_group', { p_title: 'Quiet', p_member_ids: [bob.id] }))).id
  await ann.db.rpc('remove_member', { p_conversation: hiding, p_user: staff.id })
  await ann.db.rpc('ban_member', { p_conversation: plain, p_user: bob.id, p_reason: 'Rude' })
  // Bob leaves of his own accord, which must not count as a removal: the list below has one kick
  // for this channel, that of the moderator.
  await bob.db.rpc('unsubscribe_channel', { p_conversation: hiding })
  // The array has to match in length as well, so the group that removed nobody must be absent. The
  // channel with the ban comes second, as the other one removed staff.
  expect(await good(mod('removals', { p_days: 30 }))).toMatchObject([
    { conversation_id: hiding, staff_removed: true, bans: 0, kicks: 1, last_reason: null },
    { conversation_id: plain, staff_removed: false, bans: 1, kicks: 0, last_reason: 'Rude' },
  ])
  await say(bob, 'Psst', quiet)
  // Being staff is not enough to look into a chat: this is refused until someone has reported it.
  expect(await word(mod('peek', { p_conversation: quiet }))).toBe('not_allowed')
  await report(ann, { conversation: quiet })
  expect(await good(mod('peek', { p_conversation: quiet }))).toMatchObject([{ body: 'Psst' }])
})

test('all that a person has written goes, wherever it stands', async () => {
  const channel = await server.makeChannel('Talk', ann, [bob])
  const post = await say(ann, 'Well?', channel)
  await good(bob.db.from('post_comments').insert({ message_id: post, body: 'Rubbish' }).select('id'))
  const { path, message } = await photoOf(bob, 'last')
  // Signed while the message still stands, to test that an address already handed out dies with
  // it.
  const link = (await sign(ann, path))!
  await mod('delete_message', { p_message: message })
  // Its sender has no other way to it either.
  expect([(await fetch(link)).status, await sign(bob, path)]).toEqual([404, null])
  // The uploaded file cannot be sent again under a new message to get round the deletion.
  expect(await word(sendPhoto(bob, path))).toBe('files_gone')
  // Leaves Bob with a message that still stands, next to one taken down and a comment under a
  // post, so that the wipe has all three to deal with.
  await say(bob, 'More')
  expect(await word(mod('wipe_user', { p_user: bob.id }))).toBeNull()
  await server.advance(0)
  expect((await fetch(link)).status).toBe(404)
  expect(await good(ann.db.from('post_comments').select('id').eq('message_id', post))).toEqual([])
  // The count covers what he wrote in the earlier tests too, not only the messages made here.
  expect(await good(mod('find_people', { p_query: 'bobby' }))).toMatchObject([{ messages: 0 }])
})
