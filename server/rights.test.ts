import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Argument, type Catalog, readCatalog } from './catalog'
import type { Row } from './database'
import { good, type Somebody, samples, startTestServer, type TestServer, until } from './testing'

let server: TestServer
let catalog: Catalog
let stranger: Somebody
/** What the arguments of that name are given: all of it is other people's. */
let theirs: Row
/** Every row of every table, but for what a request leaves behind by itself. */
let snapshot: () => Promise<Record<string, string>>

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])

beforeAll(async () => {
  server = await startTestServer()
  catalog = await server.own(readCatalog)
  const [ann, bob, eve] = await Promise.all([
    server.join('annie'),
    server.join('bobby'),
    server.join('evelyn'),
  ])
  stranger = eve
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const room = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [bob.id] }))).id
  const topic = await good(ann.db.rpc('create_topic', { p_conversation: room, p_title: 'Talk' }))
  const news = await server.makeChannel('News', ann, [bob], false)
  const write = async (conversation_id: string) =>
    (await good(ann.db.from('messages').insert({ conversation_id, body: 'Private' }).select('id').single()))
      .id
  const [message, post] = [await write(chat), await write(news)]
  const photo = `${chat}/1-a.jpg`
  await ann.db.storage.from('attachments').upload(photo, jpeg)
  const media = {
    p_conversation: chat,
    p_path: photo,
    p_mime: '',
    p_size: 1,
    p_width: 1,
    p_height: 1,
    p_reply_to: null,
  }
  const once = await good(ann.db.rpc('send_attachment_once', media))
  const poll = await good(
    ann.db.rpc('create_poll', {
      p_conversation: chat,
      p_question: 'Yes?',
      p_options: ['Yes', 'No'],
      p_anonymous: false,
      p_multiple: false,
      p_correct: 0,
    }),
  )
  await good(bob.db.from('message_reactions').insert({ message_id: message, emoji: '👍' }).select('emoji'))
  const comment = await good(
    bob.db.from('post_comments').insert({ message_id: post, body: 'Nice' }).select('id').single(),
  )
  await good(ann.db.from('comment_reactions').insert({ comment_id: comment.id, emoji: '👍' }).select('emoji'))
  await bob.db.rpc('see_posts', { p_messages: [post] })
  await bob.db.rpc('hide_messages', { p_messages: [poll] })
  await ann.db.from('person_notes').insert({ person_id: eve.id, note: 'Odd' })
  await ann.db.from('contact_names').insert({ person_id: eve.id, name: 'Eve' })
  await good(ann.db.from('chat_folders').insert({ title: 'Close' }).select('id'))
  const call = await good(
    ann.db.from('call_sessions').insert({ conversation_id: chat }).select('id').single(),
  )
  const secret = await good(ann.db.rpc('start_secret_chat', { p_peer: bob.id, p_key: `${'A'.repeat(43)}=` }))
  await bob.db.rpc('accept_secret_chat', { p_chat: secret, p_key: `${'B'.repeat(43)}=` })
  await ann.db.from('secret_messages').insert({ chat_id: secret, body: 'sealed' })
  await server.own(query => query("insert into message_translations values ($1, 'en', 'Private')", [message]))
  await ann.db.rpc('report_content', {
    p_conversation: chat,
    p_message: message,
    p_user: bob.id,
    p_reason: 'spam',
    p_details: '',
  })
  const avatar = `${ann.id}/g/1.jpg`
  await ann.db.storage.from('velmo-avatars').upload(avatar, jpeg)
  await ann.db.rpc('avatar_add', {
    p_conversation: null,
    p_path: avatar,
    p_video_path: null,
    p_duration_ms: null,
  })
  const [{ id: p_id }] = await good(ann.db.rpc('avatar_list', { p_user: ann.id }))
  const picture = `${ann.id}/1.jpg`
  await ann.db.storage.from('stories').upload(picture, jpeg)
  const story = await good(ann.db.from('stories').insert({ storage_path: picture }).select('id').single())
  const bot = await good(ann.db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'my_bot' } }))
  const sticker = crypto.randomUUID()
  await ann.db.storage.from('stickers').upload(sticker, new TextEncoder().encode('GIF89a'))
  const pack = await good(ann.db.rpc('create_sticker_pack', { p_title: 'Foxes' }))
  await good(ann.db.rpc('create_sticker', { p_id: sticker, p_emoji: '🦊', p_pack: pack }).select())
  const [invite] = await good(ann.db.rpc('primary_invite', { p_conversation: room }))
  theirs = {
    p_bot: bot.id,
    p_invite: invite!.link_id,
    p_sticker: sticker,
    p_pack: pack,
    p_author: ann.id,
    p_story: story.id,
    p_conversation: chat,
    p_conversation_id: chat,
    p_call_id: call.id,
    p_chat: secret,
    p_to: chat,
    p_topic: topic,
    p_message: message,
    p_source: post,
    p_messages: [message, once, poll, post],
    p_reply_to: message,
    p_id,
    p_path: photo,
    p_old_path: photo,
    p_choices: [0],
    p_items: [{ path: photo, mime: '', size: 1, width: 1, height: 1 }],
    p_options: ['A', 'B'],
    p_effect: 'party',
    p_send_at: await server.inTime(86_400_000),
    p_publish_at: await server.inTime(86_400_000),
  }

  // What the server translates by itself would come in the middle.
  await server.advance(5000)
  await until(async () => !(await server.own(query => query('select from app.to_translate'))).length)

  const tables = await server.own(query =>
    query<{ name: string }>(
      `select format('%I.%I', schemaname, tablename) as name from pg_tables where schemaname in ('public', 'app')
        and tablename not in ('tries', 'changes', 'sessions', 'dead_files')`,
    ),
  )
  const sql = tables
    .map(
      ({ name }) =>
        `select '${name}' as name, md5(string_agg(t::text, '|' order by t::text)) as content from ${name} t`,
    )
    .join(' union all ')
  snapshot = async () =>
    Object.fromEntries((await server.own(query => query(sql))).map(({ name, content }) => [name, content]))
})
afterAll(() => server.close())

const ask = async (method: string, path: string, token: string, body?: unknown) => {
  const answer = await fetch(`${server.url}/sb/rest/v1/${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, prefer: method === 'GET' ? '' : 'return=representation' },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  const text = await answer.text()
  return { status: answer.status, json: text ? JSON.parse(text) : null }
}

const sampleFor = ({ name, type }: Argument) =>
  theirs[name] ?? samples[type] ?? expect.fail(`no sample for ${name} ${type}`)

test('nobody gets as far as a table or function', async () => {
  const paths = [...catalog.tables.keys(), ...[...catalog.routines.keys()].map(name => `rpc/${name}`)]
  expect(paths.length).toBeGreaterThan(90)
  for (const path of paths) {
    for (const token of ['', server.key]) {
      const { status, json } = await ask('POST', path, token, {})
      expect([path, status, json.message]).toEqual([path, 401, 'Authentication required'])
    }
  }
})

test('a stranger reads and changes no row of others’', async () => {
  const open = ['profiles']
  const before = await snapshot()
  for (const table of catalog.tables.values()) {
    const { json } = await ask('GET', table.name, stranger.token)
    if (!open.includes(table.name))
      expect([table.name, Array.isArray(json) ? json : []]).toEqual([table.name, []])
    const [column] = table.columns.keys()
    await ask('DELETE', table.name, stranger.token)
    for (const name of table.columns.keys()) await ask('PATCH', table.name, stranger.token, { [name]: null })
    await ask('POST', table.name, stranger.token, { [column!]: null })
  }
  expect(await snapshot()).toEqual(before)
})

test('a stranger’s call of a function about others answers and changes nothing', async () => {
  // About the caller alone, or open to everybody.
  const own = new Set(
    `touch_presence set_privacy my_privacy set_group_invites set_region set_velmo_id my_devices revoke_other_devices
    has_recovery_phrase list_conversations saved_chat create_group search_profiles support_contact blocked_people
    link_preview_cached avatar_list set_my_star claim_push_token create_sticker_pack add_sticker add_sticker_pack
    sticker_pack_for bot_info`.split(/\s+/),
  )
  const neutral = [null, false, 0]
  const before = await snapshot()
  for (const { name, arguments: all } of [...catalog.routines.values()].flat()) {
    if (own.has(name)) continue
    const given = Object.fromEntries(all.map(argument => [argument.name, sampleFor(argument)]))
    const { status, json } = await ask('POST', `rpc/${name}`, stranger.token, given)
    const silent = status >= 400 || neutral.includes(json) || (Array.isArray(json) && !json.length)
    expect([name, silent || json]).toEqual([name, true])
    // A refusal must be about the caller, not about a sample that makes no sense.
    if (status >= 400)
      expect([name, json.code]).toEqual([name, expect.stringMatching(/^(P0001|VE\d{3}|42501)$/)])
  }
  expect(await snapshot()).toEqual(before)
})
