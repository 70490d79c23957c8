/*
 * Exercises groups and channels as their members see them: polls, comments, topics and pins, each
 * through the database interface of a signed-in person. Ann creates the rooms and so runs them,
 * Bob is a plain member, and Eve stands outside, which gives most rules their three answers.
 * Refusals are compared as words or codes, with null for success, and some tests also listen for
 * the changes told to others. The server, its clock and its limits are shared, so the tests run
 * against what earlier ones left behind.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, listen, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let room: string
let channel: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // Set before the group is made, since Ann adds him to it directly.
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  room = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [bob.id] }))).id
  channel = await server.makeChannel('News', ann, [bob])
})
afterAll(() => server.close())

/**
 * Writes a message and gives its id. `more` adds columns, such as the topic.
 */
const say = async (person: Somebody, conversation_id: string, body: string, more = {}) =>
  (
    await good(
      person.db
        .from('messages')
        .insert({ conversation_id, body, ...more })
        .select('id')
        .single(),
    )
  ).id

// Polls ---------------------------------------------------------------------------------------------------

const newPoll = (more = {}) =>
  ann.db.rpc('create_poll', {
    p_conversation: room,
    p_question: ' Tea? ',
    p_options: ['Yes', ' ', 'No'],
    p_anonymous: false,
    p_multiple: false,
    p_correct: null,
    p_reply_to: null,
    p_topic: null,
    ...more,
  })
/**
 * The choices are positions in the stored options, counted from 0 after blank ones have been
 * dropped.
 */
const vote = (person: Somebody, p_message: string, ...p_choices: number[]) =>
  person.db.rpc('vote_poll', { p_message, p_choices })

test('a request that the browser repeats when its answer was lost is carried out once', async () => {
  // Counted as a difference, because the room may already have polls.
  const polls = async () => (await good(ann.db.from('polls').select('message_id'))).length
  const before = await polls()
  // The first request is carried out, but its answer never arrives. The caller sees an error and
  // asks again, as a browser would.
  server.fail({ on: 'create_poll', times: 1, loseAnswer: true })
  expect((await newPoll({ p_question: 'Twice?' })).error).not.toBeNull()
  const poll = await good(newPoll({ p_question: 'Twice?' }))
  expect(await polls()).toBe(before + 1)
  // The same words once more, but after an answer has arrived: this is a new wish and makes
  // another poll.
  expect(await good(newPoll({ p_question: 'Twice?' }))).not.toBe(poll)

  // The same holds for a plain insert into a table, not only for a called function.
  const newFolder = () => ann.db.from('chat_folders').insert({ title: 'Twice' }).select('id').single()
  server.fail({ on: 'chat_folders', times: 1, loseAnswer: true })
  expect((await newFolder()).error).not.toBeNull()
  const { id } = await good(newFolder())
  // Exactly one folder, and its id is the one that the repeated request was given.
  expect(await good(ann.db.from('chat_folders').select('id'))).toEqual([{ id }])
})

test('on a slow line it knows a request again by its id, and each id is a wish of its own', async () => {
  // Sent with a bare `fetch`, so that the test itself decides the request's id, which travels at
  // the end of `x-client-info`.
  const create = (id: string) =>
    fetch(`${server.url}/sb/rest/v1/rpc/create_group`, {
      method: 'POST',
      headers: {
        apikey: server.key,
        authorization: `Bearer ${ann.session.access_token}`,
        'content-type': 'application/json',
        'x-client-info': `some-library/2; request=${id}`,
      },
      body: JSON.stringify({ p_title: 'Slow line', p_member_ids: [] }),
    })
  server.fail({ on: 'create_group', times: 1, loseAnswer: true })
  await expect(create('request-one')).rejects.toThrow()
  // Three seconds pass between the two attempts, and the id still leads to the first one's group.
  await new Promise(done => setTimeout(done, 3000))
  expect((await create('request-one')).ok).toBe(true)
  const groups = async () =>
    (await good(ann.db.from('conversations').select('id').eq('title', 'Slow line'))).length
  expect(await groups()).toBe(1)
  // The body is the same as before; only the id differs, and that alone makes a second group.
  await create('request-two')
  expect(await groups()).toBe(2)
})

test('votes of one moment are all counted, and a deleted account takes its own along', async () => {
  const crowd = await Promise.all([1, 2, 3, 4, 5, 6].map(n => server.join(`voter_${n}`)))
  // Adds the six with the server's own rights, one row each through `unnest`, so no invitation
  // setting of theirs matters.
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])', [
      room,
      crowd.map(({ id }) => id),
    ]),
  )
  const [poll, quiz] = [await good(newPoll()), await good(newPoll({ p_correct: 2 }))]
  const state = async (message: string) =>
    (await good(ann.db.rpc('poll_states', { p_messages: [message] })))[0]
  // Two rounds, one after the other, with six simultaneous votes in each. All choose 1 and then
  // all change to 0, so a lost update or a vote counted twice would show in `[6, 0]`.
  for (const option of [1, 0]) await Promise.all(crowd.map(person => good(vote(person, poll, option))))
  expect(await state(poll)).toMatchObject({ voters: 6, counts: [6, 0] })
  // From two devices at once: only one answer counts.
  const answers = await Promise.all([0, 1, 0, 1].map(option => word(vote(crowd[0]!, quiz, option))))
  // Which of the four wins is left open; the other three must be refused.
  expect(answers.filter(answer => answer === null)).toHaveLength(1)
  expect(await state(quiz)).toMatchObject({ voters: 1 })
  // This person voted in both: the poll falls from 6 voters to 5, the quiz from 1 to 0.
  await server.own(query => query('select app.delete_account($1)', [crowd[0]!.id]))
  expect([await state(poll), await state(quiz)]).toMatchObject([
    { voters: 5, counts: [5, 0] },
    { voters: 0, counts: [0, 0] },
  ])
})

test('a poll counts the last vote of each person', async () => {
  const poll = await good(newPoll())
  // Listening starts before the first vote, so that the list compared at the end is complete.
  const told = await listen(bob, `kiv:polls:${room}:1`, {
    event: 'UPDATE',
    table: 'polls',
    filter: `conversation_id=eq.${room}`,
  })
  const [row] = await good(bob.db.from('messages').select('body, message_type').eq('id', poll))
  // The message carries the question trimmed, behind a sign of its own.
  expect(row).toEqual({ body: '📊 Tea?', message_type: 'poll' })
  await good(vote(bob, poll, 0))
  // The second vote replaces the first: the counts are `[0, 1]`, not `[1, 1]`.
  expect(await good(vote(bob, poll, 1))).toMatchObject({
    id: poll,
    question: 'Tea?',
    options: ['Yes', 'No'],
    counts: [0, 1],
    voters: 1,
    mine: [1],
    quiz: false,
    author: ann.id,
  })
  expect(await good(ann.db.rpc('poll_voters', { p_message: poll }))).toMatchObject([
    { user_id: bob.id, choices: [1] },
  ])
  expect(await good(bob.db.rpc('retract_poll_vote', { p_message: poll }))).toMatchObject({
    voters: 0,
    mine: null,
  })
  // Three options were sent, but the blank one was dropped. Positions 0 and 1 remain, so 2 does
  // not exist.
  expect(await word(vote(bob, poll, 2))).toBe('bad_choice')
  // Both positions exist, but this poll allows only one choice.
  expect(await word(vote(bob, poll, 0, 1))).toBe('bad_choice')
  // Eve is not in the room, and the answer does not even admit that there is a poll.
  expect(await word(vote(eve, poll, 0))).toBe('no_subject')
  expect(await word(bob.db.rpc('close_poll', { p_message: poll }))).toBe('not_admin')
  expect(await good(ann.db.rpc('close_poll', { p_message: poll }))).toMatchObject({ closed: true })
  expect((await vote(bob, poll, 0)).error).toMatchObject({ message: 'poll_closed', code: 'VE061' })
  // Closing is the last change, so once it has been heard the earlier ones are expected to be
  // there too.
  await until(() => told.heard.at(-1)?.new.closed_at)
  // The last test's polls may still be told.
  const heard = told.heard.map(({ new: state }) => state).filter(state => state.message_id === poll)
  // In order: the vote for 0, the vote for 1, the retraction and the closing. The refused votes in
  // between told nothing.
  expect(heard.filter(state => !('mine' in state)).map(state => state.counts)).toEqual([
    [1, 0],
    [0, 1],
    [0, 0],
    [0, 0],
  ])
  // The voter's own devices hear what was chosen, too.
  expect(heard.filter(state => 'mine' in state).map(state => state.mine)).toEqual([[0], [1], null])
})

test('a quiz keeps its answer until it can no longer help', async () => {
  // The correct answer is given as a position in the list as sent: 2 is "No" in `['Yes', ' ',
  // 'No']`. Without the blank it is stored as 1. A quiz also drops the wish for several choices,
  // as `multiple: false` shows.
  const quiz = await good(newPoll({ p_correct: 2, p_multiple: true, p_anonymous: true }))
  const seen = async (person: Somebody) =>
    (await good(person.db.rpc('poll_states', { p_messages: [quiz] })))[0]
  expect(await seen(ann)).toMatchObject({ quiz: true, multiple: false, correct: 1 })
  expect(await seen(bob)).toMatchObject({ correct: null })
  // The whole row is searched as text, so the answer could not slip out under any column whose
  // name contains the word.
  const everything = JSON.stringify(await good(bob.db.from('polls').select('*').eq('message_id', quiz)))
  expect(everything).not.toContain('correct')
  // Having answered, Bob is shown the correct option, though his own choice was wrong.
  expect(await good(vote(bob, quiz, 0))).toMatchObject({ correct: 1, mine: [0] })
  expect((await vote(bob, quiz, 1)).error).toMatchObject({ message: 'quiz_answered', code: 'VE062' })
  // Taking the answer back is refused as well; otherwise he could answer again, now knowing the
  // solution.
  expect((await bob.db.rpc('retract_poll_vote', { p_message: quiz })).error?.code).toBe('VE062')
  // The quiz is anonymous, so even its author gets no list of voters.
  expect(await good(ann.db.rpc('poll_voters', { p_message: quiz }))).toEqual([])
})

test('a poll needs a question and two to ten options', async () => {
  const many = Array.from({ length: 11 }, (_, n) => `${n}`)
  // Each case breaks one rule: a blank question, a single option left once the blank is dropped,
  // eleven options, and a question and an option that are too long.
  for (const more of [
    { p_question: ' ' },
    { p_options: ['One', ' '] },
    { p_options: many },
    { p_question: 'x'.repeat(256) },
    { p_options: ['a', 'x'.repeat(101)] },
  ]) {
    expect((await newPoll(more)).error).toMatchObject({ message: 'bad_poll', code: 'VE060' })
  }
})

// Comments ------------------------------------------------------------------------------------------------

test('posts are written by those with the right, and commented by subscribers', async () => {
  // Bob is subscribed, but writing posts takes a right that he lacks.
  expect(await word(bob.db.from('messages').insert({ conversation_id: channel, body: 'Mine too' }))).toBe(
    'cannot_post',
  )
  const post = await say(ann, channel, 'Snails sleep for three years')
  const comment = (person: Somebody, row: object) =>
    person.db
      .from('post_comments')
      .insert({ message_id: post, body: 'Nice', reply_to: null, ...row })
      .select('id, author_id, body, reply_quote')
      .single()
  // With no `reply_to` the quote belongs to the post, which does contain "three years".
  const first = await good(comment(bob, { body: ' Goals ', reply_quote: 'three years' }))
  expect(first).toMatchObject({ author_id: bob.id, body: 'Goals', reply_quote: 'three years' })
  // Here the quote would have to come from the first comment, which says only "Goals". The comment
  // is accepted, but its quote is dropped.
  const answer = await good(comment(ann, { reply_to: first.id, reply_quote: 'three years' }))
  expect(answer.reply_quote).toBeNull()
  expect(await word(comment(eve, {}))).toBe('no_subject')
  // A message in a group is not a post, so it cannot be commented on, even by a member.
  expect(await word(comment(bob, { message_id: await say(ann, room, 'No post') }))).toBe('no_subject')
  expect(await word(comment(bob, { body: 'x'.repeat(4001) }))).toBe('body_too_long')
  // `42501` is PostgreSQL's code for a missing privilege: nobody may name the author of a comment
  // themselves.
  expect((await comment(bob, { author_id: ann.id })).error?.code).toBe('42501')

  const react = (person: Somebody) =>
    person.db.from('comment_reactions').insert({ comment_id: first.id, emoji: '❤️' })
  expect(await word(react(ann))).toBeNull()
  // `23505` is a violated unique constraint: the same person cannot give the same reaction twice.
  expect((await react(ann)).error?.code).toBe('23505')
  expect(await word(react(eve))).toBe('no_subject')
  // The insert named only the comment. That the row is found by `message_id` shows that the post
  // was filled in for it.
  expect(
    await good(bob.db.from('comment_reactions').select('comment_id, user_id, emoji').eq('message_id', post)),
  ).toEqual([{ comment_id: first.id, user_id: ann.id, emoji: '❤️' }])

  const count = async () =>
    (await good(bob.db.from('messages').select('comments_count').eq('id', post)))[0]!.comments_count
  expect(await count()).toBe(2)
  const edit = (person: Somebody) =>
    person.db.from('post_comments').update({ body: 'Life goals' }).eq('id', first.id).select('edited_at')
  // Editing somebody else's comment is no error: the update simply finds no row.
  expect(await good(edit(ann))).toEqual([])
  expect(await good(edit(bob))).toEqual([{ edited_at: expect.any(String) }])
  // Moves the server's clock past the time in which a comment may be edited; the same edit
  // succeeded just before.
  await server.advance(11 * 60_000)
  expect(await word(bob.db.from('post_comments').update({ body: 'Too late' }).eq('id', first.id))).toBe(
    'comment_edit_window',
  )
  // Ann may remove Bob's comment from her channel, and the count falls from 2 to 1.
  await ann.db.from('post_comments').delete().eq('id', first.id)
  expect(await count()).toBe(1)
  // It has not become an answer to the post.
  expect(await good(bob.db.from('post_comments').select('id, reply_to').eq('message_id', post))).toEqual([
    { id: answer.id, reply_to: first.id },
  ])

  expect(await word(bob.db.rpc('set_post_comments', { p_message: post, p_off: true }))).toBe('not_admin')
  expect(await word(ann.db.rpc('set_post_comments', { p_message: post, p_off: true }))).toBeNull()
  // With comments switched off, the insert fails for want of a privilege and not with a word of
  // its own.
  expect((await comment(bob, {})).error?.code).toBe('42501')
})

test('too many comments in a row', async () => {
  const post = await say(ann, channel, 'Discuss')
  // Low enough for a third comment to exceed it.
  await server.limit('comments', 2)
  const results = []
  for (let n = 0; n < 3; n++)
    results.push(await word(eve.db.from('post_comments').insert({ message_id: post, body: 'x' })))
  // Eve is turned away three times for having no access; even the attempt beyond the limit is not
  // called a flood.
  expect(results).toEqual(['no_subject', 'no_subject', 'no_subject'])
  for (let n = 0; n < 3; n++)
    results.push(await word(bob.db.from('post_comments').insert({ message_id: post, body: 'x' })))
  // Two are let through and the third is refused, so Eve's failed attempts have not used up Bob's
  // allowance.
  expect(results.slice(3)).toEqual([null, null, 'comment_flood'])
  await server.limit('comments', 100)
})

test('each person’s view of a post counts once', async () => {
  const post = await say(ann, channel, 'Look')
  const see = (person: Somebody, ...p_messages: string[]) => good(person.db.rpc('see_posts', { p_messages }))
  // Twice in one call and then once more: Bob still counts once, and Ann's own view makes it 2.
  await see(bob, post, post)
  await see(bob, post)
  expect(await see(ann, post)).toEqual([{ post, seen: 2 }])
  // A message in a group is not a post, so no count comes back.
  expect(await see(bob, await say(ann, room, 'Private'))).toEqual([])
})

test('in a channel plain members see themselves and the admins', async () => {
  const other = await server.join('another')
  const news = await server.makeChannel('More news', ann, [bob, other])
  const members = async (person: Somebody) =>
    (await good(person.db.from('conversation_members').select('user_id').eq('conversation_id', news))).map(
      ({ user_id }) => user_id,
    )
  expect((await members(ann)).length).toBe(3)
  // Bob sees himself and Ann but not the other subscriber. Both sides are sorted because the order
  // of the rows is not promised.
  expect((await members(bob)).sort()).toEqual([ann.id, bob.id].sort())
  // The number of members is no secret, although the list is shortened.
  expect(await good(bob.db.rpc('member_count', { p_conversation: news }))).toBe(3)
  // The search must not give away what the member list hides.
  expect(
    (await good(bob.db.rpc('search_profiles', { p_query: '' }))).map(({ id }: { id: string }) => id),
  ).not.toContain(other.id)
})

// Topics and pins -------------------------------------------------------------------------------------------

test('topics are opened by those who run the group, then by everybody', async () => {
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Forum', p_member_ids: [bob.id] }))).id
  const create = (person: Somebody, p_title = 'Talk', more = {}) =>
    person.db.rpc('create_topic', { p_conversation: group, p_title, ...more })
  // Has to come before Ann's first topic: the same call succeeds for Bob once one exists.
  expect(await word(create(bob))).toBe('not_admin')
  const rules = await good(create(ann, ' Rules ', { p_closed: true }))
  const talk = await good(create(bob))
  // Opening a topic that is closed from the start remains with those who run the group.
  expect(await word(create(bob, 'Secret', { p_closed: true }))).toBe('not_admin')
  expect(await word(create(bob, ' '))).toBe('bad_title')
  expect(await word(create(bob, 'x'.repeat(61)))).toBe('bad_title')
  expect(await word(ann.db.rpc('create_topic', { p_conversation: channel, p_title: 'No' }))).toBe(
    'topics_group_only',
  )
  expect(await word(create(eve))).toBe('no_access')

  // A null topic puts the message into the general part of the group.
  const write = (person: Somebody, topic_id: string | null) =>
    person.db.from('messages').insert({ conversation_id: group, body: `in ${topic_id}`, topic_id })
  // In a closed topic only those who run the group may write.
  expect(await word(write(bob, rules))).toBe('topic_closed')
  expect(await word(write(ann, rules))).toBeNull()
  expect(await word(write(bob, talk))).toBeNull()
  expect(await word(write(bob, null))).toBeNull()
  const topics = async () =>
    (await good(bob.db.rpc('list_topics', { p_conversation: group }))).map(
      (topic: { title: string; messages_count: number }) => [topic.title, topic.messages_count],
    )
  // The general part has no title and comes first.
  expect(await topics()).toEqual([
    [null, 1],
    ['Talk', 1],
    ['Rules', 1],
  ])

  // Bob may rename the topic that he began, but neither rename Ann's nor close his own.
  expect(await word(bob.db.rpc('rename_topic', { p_topic: talk, p_title: 'Chatter' }))).toBeNull()
  expect(await word(bob.db.rpc('rename_topic', { p_topic: rules, p_title: 'No rules' }))).toBe('not_admin')
  expect(await word(bob.db.rpc('set_topic_closed', { p_topic: talk, p_closed: true }))).toBe('not_admin')
  expect(await word(ann.db.rpc('delete_topic', { p_topic: talk }))).toBeNull()
  // Deleting the topic has not deleted its message: it moved to the general part, which now counts
  // 2.
  expect(await topics()).toEqual([
    [null, 2],
    ['Rules', 1],
  ])
})

test('nobody begins more than ten topics an hour, and nobody uses up those of others', async () => {
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Busy', p_member_ids: [bob.id] }))).id
  // Without an argument it is Ann who creates.
  const create = ({ db } = ann) => word(db.rpc('create_topic', { p_conversation: group, p_title: 'Talk' }))
  for (let n = 0; n < 10; n++) expect(await create()).toBeNull()
  expect(await create()).toBe('too_many_topics')
  // Bob's first topic goes through although Ann has just used up hers: the count is kept per
  // person.
  expect(await create(bob)).toBeNull()
  // One minute more than the hour, so that all ten topics have left the count.
  await server.advance(61 * 60_000)
  expect(await create()).toBeNull()
})

test('a pin goes to the message’s topic, or to the chat', async () => {
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Pins', p_member_ids: [bob.id] }))).id
  const topic = await good(ann.db.rpc('create_topic', { p_conversation: group, p_title: 'Talk' }))
  const [general, inside] = [
    await say(bob, group, 'General'),
    await say(bob, group, 'Inside', { topic_id: topic }),
  ]
  // Only the conversation's row is watched, so a pin inside a topic should not be heard here.
  const told = await listen(bob, `kiv:pinned:${group}:chat:1`, {
    event: 'UPDATE',
    table: 'conversations',
    filter: `id=eq.${group}`,
  })
  expect(await word(bob.db.rpc('pin_message', { p_message: general }))).toBe('not_admin')
  for (const p_message of [general, inside])
    expect(await word(ann.db.rpc('pin_message', { p_message }))).toBeNull()
  const pinned = async () => [
    (await good(bob.db.rpc('pinned_message', { p_conversation: group })))[0]?.body,
    (await good(bob.db.rpc('topic_pinned_message', { p_topic: topic })))[0]?.body,
  ]
  expect(await pinned()).toEqual(['General', 'Inside'])
  // The two pins go in different ways: one because its message is deleted, the other because it is
  // unpinned.
  await bob.db.rpc('delete_message', { p_message: general })
  await ann.db.rpc('unpin_topic', { p_topic: topic })
  expect(await pinned()).toEqual([undefined, undefined])
  await until(() => told.heard.length === 2)
  // Two changes for the chat, set and cleared. Pinning and unpinning in the topic left the
  // conversation's own pin alone.
  expect(told.heard.map(({ new: row }) => row.pinned_message_id)).toEqual([general, null])
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  // In a chat of two there is nobody in charge, so Bob may pin there, and Ann may take his pin
  // away.
  expect(await word(bob.db.rpc('pin_message', { p_message: await say(ann, chat, 'Both may') }))).toBeNull()
  expect(await good(ann.db.rpc('pinned_message', { p_conversation: chat }))).toMatchObject([
    { body: 'Both may', can_unpin: true },
  ])
})

test('whatever has a name can be seen in a list', async () => {
  // These characters show nothing, yet `trim()` leaves them in place, so a check for an empty
  // title would let them pass.
  const p_title = '\u3164\u2800\u3164'
  // A group with a proper title, needed as the place for the topic and as the one to be renamed.
  const own = (await good(ann.db.rpc('create_group', { p_title: 'Seen', p_member_ids: [] }))).id
  const given = { p_handle: null, p_description: '', p_public: false }
  // This one goes through a called function, whose refusal has to be read from the response kept
  // in `error.context`.
  const made = await ann.db.functions.invoke('create-bot', { body: { name: p_title, handle: 'blank_bot' } })
  expect([
    await word(ann.db.rpc('create_group', { p_title, p_member_ids: [] })),
    await word(ann.db.rpc('create_channel', { p_title, ...given })),
    await word(ann.db.rpc('create_topic', { p_conversation: own, p_title })),
    await word(ann.db.from('conversations').update({ title: p_title }).eq('id', own)),
    (await made.error.context.json()).code,
  ]).toEqual(['bad_title', 'bad_title', 'bad_title', 'bad_title', 'BT003'])
})
