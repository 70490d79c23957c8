// What somebody who was blocked, demoted, removed or banned can still change for others: every function and table of
// the catalogue is called as them, and what goes through needs a reason here.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Catalog, readCatalog } from './catalog'
import type { Query, Row } from './database'
import { isSqlError, Refusal } from './refusal'
import { askTable, callRoutine } from './tables'
import { good, type Somebody, samples, startTestServer, type TestServer } from './testing'

let server: TestServer
let catalog: Catalog
let changeable: { name: string; column: string }[]
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  catalog = await server.own(readCatalog)
  changeable = await server.own(query =>
    query(`select table_name as name, column_name as column from information_schema.role_column_grants
      where grantee = 'authenticated' and privilege_type = 'UPDATE'`),
  )
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  await server.limit('messages', 1000)
})
afterAll(() => server.close())

/** Rows that are the caller's alone, and what each request leaves behind by itself. */
const own =
  `member_state message_hidden forward_comments feed_hidden blocks person_notes contact_names reports people push_tokens
  direct_chats stars tries changes sessions dead_files sizes`.split(/\s+/)

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])

/** Fills a conversation with what Bob may change while he has every right, and answers what calls are given. */
async function furnish(conversation: string) {
  const say = async ({ db }: Somebody, body: string) =>
    (await good(db.from('messages').insert({ conversation_id: conversation, body }).select('id').single())).id
  const photo = async (name: string) => {
    const path = `${conversation}/${name}.jpg`
    await good(bob.db.storage.from('attachments').upload(path, jpeg))
    return { path, width: 1, height: 1 }
  }
  const p_conversation = conversation
  const [mine, hers] = [await say(bob, 'Mine'), await say(ann, 'Hers')]
  const items = [await photo('1'), await photo('2')]
  const album = await good(
    bob.db.rpc('send_album', { p_conversation, p_body: '', p_items: items, p_reply_to: null }),
  )
  const poll = await good(
    bob.db.rpc('create_poll', {
      p_conversation,
      p_question: 'Yes?',
      p_options: ['Yes', 'No'],
      p_anonymous: false,
      p_multiple: false,
      p_correct: null,
    }),
  )
  await good(bob.db.rpc('vote_poll', { p_message: poll, p_choices: [0] }))
  await good(bob.db.from('message_reactions').insert({ message_id: hers, emoji: '👍' }).select('emoji'))
  const { data: topic } = await bob.db.rpc('create_topic', { p_conversation, p_title: 'Talk' })
  const { data: comment } = await bob.db
    .from('post_comments')
    .insert({ message_id: hers, body: 'Oh' })
    .select('id')
  await bob.db.from('comment_reactions').insert({ comment_id: comment?.[0]?.id, emoji: '👍' })
  const face = `c/${conversation}/g/1.jpg`
  await bob.db.storage.from('velmo-avatars').upload(face, jpeg)
  await bob.db.rpc('avatar_add', { p_conversation, p_path: face, p_video_path: null, p_duration_ms: null })
  const { data: faces } = await bob.db.rpc('avatar_list', { p_conversation })
  await good(bob.db.rpc('pin_message', { p_message: mine }))
  const { data: invites } = await bob.db.rpc('primary_invite', { p_conversation })
  // Of what is sent here already, so that it can also be forwarded.
  const fresh = { ...items[0]!, path: `${conversation}/3.jpg` }
  await good(bob.db.storage.from('attachments').copy(items[0]!.path, fresh.path))
  const { data: call } = await ann.db
    .from('call_sessions')
    .insert({ conversation_id: conversation })
    .select('id')
    .maybeSingle()
  // One that still rings would keep everybody in a group from calling.
  await server.own(query => query('update app.call_times set talk_at = app.now()'))
  const upload = async (copyOf?: string) => {
    const sql = `insert into app.service_files (owner_id, conversation_id, kind, size, ext, mime, ready_at, receipt, copy_of)
      values ($1, $2, 'file', 1, 'bin', 'text/plain', app.now(), gen_random_uuid(), $3) returning id, receipt`
    return (await server.own(query => query(sql, [bob.id, conversation, copyOf])))[0]!
  }
  const sent = await upload()
  const document = await good(
    bob.db.rpc('send_file', { p_conversation, p_receipt: sent.receipt, p_body: '', p_reply_to: null }),
  )
  const file = await upload(sent.id)
  return {
    messages: [mine, hers, album, poll, document] as string[],
    given: {
      p_conversation,
      p_conversation_id: conversation,
      p_call_id: call?.id ?? null,
      p_to: conversation,
      p_topic: topic ?? null,
      p_id: faces?.[0]?.id,
      p_invite: invites?.[0]?.link_id ?? null,
      p_reply_to: null,
      p_path: fresh.path,
      p_receipt: file.receipt,
      p_old_path: items[0]!.path,
      p_items: [fresh],
      p_type: 'image',
      p_choices: [1],
      p_effect: 'party',
      p_seconds: 300,
      p_kind: 'ttt',
      p_state: {},
      p_options: ['A', 'B'],
      p_correct: null,
      p_poster_receipt: null,
      p_other: ann.id,
      p_user: ann.id,
      p_send_at: await server.inTime(86_400_000),
      p_publish_at: await server.inTime(86_400_000),
      conversation_id: conversation,
      comment_id: comment?.[0]?.id,
      body: 'Words',
      emoji: '🔥',
    } as Row,
  }
}

/** The names under which Bob can still change something here that isn't his alone. */
async function whatPasses({ messages, given }: Awaited<ReturnType<typeof furnish>>): Promise<string[]> {
  const passed = new Set<string>()

  async function attempt(name: string, call: (query: Query) => Promise<unknown>) {
    const undo = new Error('undo')
    const counted = async (query: Query) =>
      (
        await query(`select sum(n_tup_ins + n_tup_upd + n_tup_del) as n from pg_stat_xact_user_tables
          where relname <> all ('{${own}}')`)
      )[0]!.n
    await server
      .own(async query => {
        // What an earlier request has counted is reported now, or it would be in the middle.
        for (const sql of ['select pg_stat_force_next_flush()', 'commit', 'begin']) await query(sql)
        const before = await counted(query)
        await query('select app.enter(id, user_id) from app.sessions where user_id = $1', [bob.id])
        await call(query)
        if ((await counted(query)) > before) passed.add(name)
        throw undo
      })
      .catch(error => {
        if (error !== undo && !isSqlError(error) && !(error instanceof Refusal)) throw error
      })
  }

  const asked = { query: new URLSearchParams(), headers: {} }
  for (const { name, arguments: all } of [...catalog.routines.values()].flat()) {
    for (const message of all.some(argument => argument.name === 'p_message') ? messages : ['']) {
      const values: Row = { ...given, p_message: message, p_messages: messages, p_source: messages[1] }
      const body = Object.fromEntries(
        all.map(argument => [
          argument.name,
          argument.name in values ? values[argument.name] : samples[argument.type],
        ]),
      )
      await attempt(name, query => callRoutine(catalog, query, name, { ...asked, method: 'POST', body }))
    }
  }
  for (const table of catalog.tables.values()) {
    for (const message_id of table.columns.has('message_id') ? messages : ['']) {
      const values: Row = { ...given, message_id }
      const body = Object.fromEntries(
        [...table.columns.keys()].filter(column => column in values).map(column => [column, values[column]]),
      )
      await attempt(`insert ${table.name}`, query =>
        askTable(catalog, query, table.name, { ...asked, method: 'POST', body }),
      )
    }
    for (const { column } of changeable.filter(({ name }) => name === table.name)) {
      await attempt(`update ${table.name}`, query =>
        askTable(catalog, query, table.name, {
          ...asked,
          method: 'PATCH',
          body: { [column]: given[column] },
        }),
      )
    }
    const here = table.columns.has('message_id') ? `message_id=in.(${messages})` : ''
    await attempt(`delete ${table.name}`, query =>
      askTable(catalog, query, table.name, {
        ...asked,
        method: 'DELETE',
        query: new URLSearchParams(here),
        body: undefined,
      }),
    )
  }
  return [...passed].sort()
}

/** Reasons, each with the names that it lets through. */
type Reasons = Record<string, string>
const namesOf = (reasons: Reasons) =>
  Object.values(reasons)
    .flatMap(names => names.split(/,\s+/))
    .sort()

const outsider: Reasons = { 'makes something of their own': 'create_group, create_sticker_pack, saved_chat' }
const reader: Reasons = {
  ...outsider,
  'takes back what is theirs': 'delete message_reactions, delete_message',
  'has a place in the chat': 'mark_conversation_read',
}
const leaver: Reasons = { ...reader, 'may leave': 'unsubscribe_channel' }
const postReader: Reasons = {
  ...leaver,
  'takes back comments': 'delete comment_reactions, delete post_comments',
}
/** What an open channel lets everybody do. */
const passerBy: Reasons = { 'reads its posts': 'feed_react, see_posts' }
const member: Reasons = {
  ...leaver,
  'writes like every member': `create_poll, forward_album, forward_album_in_topic, forward_file, forward_file_in_topic,
    forward_text, forward_text_in_topic, insert call_sessions, insert messages, note_screenshot, schedule_message, send_album,
    send_album_in_topic, send_attachment, send_attachment_in_topic, send_file, send_file_in_topic, start_game`,
  'changes what is theirs': `close_poll, edit_message, rename_topic, replace_message_photo, set_message_effect,
    set_post_comments`,
  'takes part': 'answer_call, insert message_reactions, retract_poll_vote, vote_poll',
  'ends a call that nobody else is in': 'finish_call',
}
const subscriber: Reasons = {
  ...postReader,
  ...passerBy,
  'stops what they asked': 'close_poll',
  'takes part': `insert comment_reactions, insert message_reactions, insert post_comments, retract_poll_vote,
    update post_comments, vote_poll`,
}

test('a blocked person changes nothing in the direct chat', async () => {
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const there = await furnish(chat)
  const key = `${'A'.repeat(43)}=`
  const secret = await good(ann.db.rpc('start_secret_chat', { p_peer: bob.id, p_key: key }))
  await good(bob.db.rpc('accept_secret_chat', { p_chat: secret, p_key: key }))
  await ann.db.from('secret_messages').insert({ chat_id: secret, body: 'sealed' })
  Object.assign(there.given, { p_chat: secret, chat_id: secret })
  const rights = `edit_message, insert message_reactions, insert secret_messages, pin_message, set_auto_delete,
    unpin_message`
  expect(await whatPasses(there)).toEqual(expect.arrayContaining(rights.split(/,\s+/)))
  await ann.db.from('blocks').insert({ blocked_id: bob.id })
  const both = {
    'belongs to both, whatever happened': 'close_secret_chat',
    'takes what was sent to them': 'delete secret_messages',
  }
  expect(await whatPasses(there)).toEqual(namesOf({ ...reader, ...both }))
  await ann.db.from('blocks').delete().eq('blocked_id', bob.id)
  await ann.db.rpc('close_secret_chat', { p_chat: secret })
})

test.each([
  {
    kind: 'group',
    rights: 'pin_message, set_topics, avatar_remove',
    demoted: member,
    banned: leaver,
    left: outsider,
  },
  {
    kind: 'channel',
    rights: 'edit_message, insert messages',
    demoted: subscriber,
    banned: postReader,
    left: { ...outsider, ...passerBy },
  },
])(
  'a former admin of a $kind keeps what every member has, then less',
  async ({ kind, rights, demoted, banned, left }) => {
    const place =
      kind === 'channel'
        ? await server.makeChannel('News', ann, [bob])
        : (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [bob.id] }))).id
    const put = (sql: string) => server.own(query => query(sql, [place, bob.id]))
    const his = 'where conversation_id = $1 and user_id = $2'
    await put(`update conversation_members set role = 'admin' ${his}`)
    const there = await furnish(place)
    expect(await whatPasses(there)).toEqual(expect.arrayContaining(rights.split(', ')))
    await put(`update conversation_members set role = 'member' ${his}`)
    expect(await whatPasses(there)).toEqual(namesOf(demoted))
    await put('insert into app.bans values ($1, $2)')
    expect(await whatPasses(there)).toEqual(namesOf(banned))
    await put(`delete from app.bans ${his}`)
    await put(`delete from conversation_members ${his}`)
    expect(await whatPasses(there)).toEqual(namesOf(left))
  },
)

const runner: Reasons = {
  ...reader,
  'runs the place': `avatar_remove, avatar_set_main, delete_conversation, pin_message, remove_member,
    reset_primary_invite, set_auto_delete, set_conversation_handle, set_conversation_privacy, set_member_rights, set_protected,
    transfer_ownership, unpin_message, update conversations, update_invite`,
}

test.each([
  {
    kind: 'group',
    left: { ...runner, 'runs its topics': 'delete_topic, set_topic_closed, set_topics, unpin_topic' },
  },
  {
    kind: 'channel',
    left: {
      ...runner,
      'takes away what others said': 'delete comment_reactions, delete post_comments',
      'runs the channel': 'drop_badge, see_posts',
      'waits until it opens again': 'schedule_post',
    },
  },
])('in a frozen $kind nobody writes, its owner neither', async ({ kind, left }) => {
  await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  const place =
    kind === 'channel'
      ? await server.makeChannel('Shut', bob, [ann])
      : (await good(bob.db.rpc('create_group', { p_title: 'Shut', p_member_ids: [] }))).id
  await server.own(query =>
    query(
      `insert into conversation_members (conversation_id, user_id, role) values ($1, $2, 'admin')
      on conflict (conversation_id, user_id) do update set role = 'admin'`,
      [place, ann.id],
    ),
  )
  const there = await furnish(place)
  await server.own(query => query('insert into app.frozen values ($1)', [place]))
  expect(await whatPasses(there)).toEqual(namesOf(left))
})
