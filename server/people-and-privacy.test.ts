/*
 * Three people use one running server, and the tests check what each may find, read or change of
 * the others' things. `good` hands on what a call answered, `word` gives the name of a refusal, or
 * null when there is none. Server, people and the chat between Ann and Bob are made once and
 * shared, so the order counts: the timer test expects that chat to hold no messages yet, and a
 * block or a protection is undone before its test ends. Time is moved on by `server.advance`, not
 * waited for.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, listen, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([
    server.join('annie'),
    server.join('bobby'),
    server.join('evelyn', 'Evelyn Стоун'),
  ])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

const say = async (person: Somebody, body: string, conversation_id = chat) =>
  (await good(person.db.from('messages').insert({ conversation_id, body }).select('id').single())).id
/**
 * Leaves out rows with `deleted_at`, because a message that has gone keeps its row and would still
 * be listed with an empty text.
 */
const bodies = async (person: Somebody) =>
  (
    await good(
      person.db
        .from('messages')
        .select('body')
        .eq('conversation_id', chat)
        .is('deleted_at', null)
        .order('created_at'),
    )
  ).map(({ body }) => body)

test('people are found by name and ID', async () => {
  const find = async (p_query: string) =>
    (await good(ann.db.rpc('search_profiles', { p_query }))).map(
      (person: { velmo_id: string }) => person.velmo_id,
    )
  // Capitals don't matter, in Cyrillic either: the name was given as Стоун. An @ before the ID is
  // skipped, and the beginning of an ID is enough.
  expect(await find('СТОУН')).toEqual(['evelyn'])
  expect(await find('@eve')).toEqual(['evelyn'])
  expect(await find('annie')).toEqual([])
  // An empty query lists people Ann has a chat with; Eve, with whom she has none yet, is missing.
  expect(await find('')).toEqual(['bobby'])
  await eve.db.from('blocks').insert({ blocked_id: ann.id })
  expect(await find('evelyn')).toEqual([])
  await eve.db.from('blocks').delete().eq('blocked_id', ann.id)
})

test('people are found by the names that I gave them, and a long list begins with those I write to', async () => {
  const find = async (p_query: string) =>
    (await good(ann.db.rpc('search_profiles', { p_query }))).map(({ id }: { id: string }) => id)
  await ann.db.from('contact_names').insert({ person_id: eve.id, name: 'Plumber' })
  // The same word finds nobody for Bob: a name that Ann gave works in her searches alone.
  expect([await find('plumb'), await good(bob.db.rpc('search_profiles', { p_query: 'plumb' }))]).toEqual([
    [eve.id],
    [],
  ])
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Crowd', p_member_ids: [] }))
  await server.own(query =>
    query(
      `with crowd as (
        insert into app.people (velmo_id, display_name) select 'a_crowd' || n, 'Aa' from generate_series(1, 2000) n returning id
      ) insert into conversation_members (conversation_id, user_id) select $1, id from crowd`,
      [id],
    ),
  )
  // The 2000 strangers and Bob are more than the list holds. He comes last and still isn't cut
  // off, so who is kept is decided by another order than the one shown.
  const known = await find('')
  expect([known.length, known.at(-1)]).toEqual([2000, bob.id])
  // Replaces the data of the answer by `true` and passes the error on, so that what `good` sees
  // depends on the error alone.
  await good(
    ann.db.rpc('delete_conversation', { p_conversation: id }).then(({ error }) => ({ data: true, error })),
  )
})

test('a hidden person’s direct chat leaves my list, a common group stays', async () => {
  const tom = await server.join('tommy')
  await tom.db.rpc('set_group_invites', { p_value: 'everyone' })
  await good(ann.db.rpc('open_dm', { p_other: tom.id }))
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Both', p_member_ids: [tom.id] }))
  const others = async (person: Somebody) =>
    (await good(person.db.rpc('list_conversations'))).filter(
      (row: { peer_id: string; id: string }) => row.peer_id === tom.id || row.id === id,
    ).length
  expect(await others(ann)).toBe(2)
  expect(await word(ann.db.rpc('hide_person', { p_other: tom.id }))).toBeNull()
  expect(await others(ann)).toBe(1)
  // Hiding works on one side: Tom, who did nothing, keeps both.
  expect(await good(tom.db.rpc('list_conversations'))).toHaveLength(2)
})

test('notes and names are mine alone, one for each person', async () => {
  for (const note of ['Met at school', 'Met at work']) {
    expect(
      await word(ann.db.from('person_notes').upsert({ owner_id: ann.id, person_id: bob.id, note })),
    ).toBeNull()
  }
  expect(
    await word(ann.db.from('contact_names').upsert({ owner_id: ann.id, person_id: bob.id, name: 'Bobby B' })),
  ).toBeNull()
  expect(await good(ann.db.from('person_notes').select('person_id, note'))).toEqual([
    { person_id: bob.id, note: 'Met at work' },
  ])
  expect(await good(bob.db.from('person_notes').select('*'))).toEqual([])
  // Bob writes a name for himself into Ann's list by naming her as the owner. 42501 is
  // PostgreSQL's code for a missing privilege, so the database itself turns him away.
  const forged = await bob.db
    .from('contact_names')
    .upsert({ owner_id: ann.id, person_id: bob.id, name: 'The best' })
  expect(forged.error?.code).toBe('42501')
})

test('reports are checked, and read by nobody', async () => {
  const report = (more: object) =>
    ann.db.rpc('report_content', {
      p_conversation: chat,
      p_message: null,
      p_user: bob.id,
      p_reason: 'spam',
      p_details: '',
      ...more,
    })
  // A message in Eve's own saved chat. Reporting it is refused like a report about nothing,
  // although Bob and the common chat are still named.
  const foreign = await say(eve, 'Private', await good(eve.db.rpc('saved_chat')))
  const cases: [string | null, object][] = [
    [null, {}],
    ['self_report', { p_user: ann.id }],
    ['bad_reason', { p_reason: 'boring' }],
    ['details_too_long', { p_details: 'x'.repeat(1001) }],
    ['no_subject', { p_user: null, p_conversation: null }],
    ['no_subject', { p_message: foreign }],
  ]
  for (const [refusal, more] of cases) expect(await word(report(more))).toBe(refusal)
  // The same report written past the function, straight into the table: the reason is checked
  // there too, and nobody reports in another's name. Reading fails even for Ann, who has just
  // written one.
  const direct = (row: object) =>
    ann.db.from('reports').insert({
      reporter_id: ann.id,
      reported_user_id: bob.id,
      message_id: null,
      reason: 'spam',
      details: '',
      ...row,
    })
  expect(await word(direct({}))).toBeNull()
  expect(await word(direct({ reason: 'boring' }))).toBe('bad_reason')
  expect((await direct({ reporter_id: eve.id })).error?.code).toBe('42501')
  expect((await ann.db.from('reports').select('*')).error?.code).toBe('42501')
})

test('messages with a timer leave open chats when it runs out', async () => {
  const set = (person: Somebody, p_seconds: number) =>
    person.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds })
  expect((await set(bob, 60)).error).toMatchObject({ message: 'bad_timer', code: 'VE064' })
  expect(await word(set(eve, 3600))).toBe('no_access')
  // Written while no timer was set, so it outlives the other one.
  await say(ann, 'Stays')
  expect(await word(set(bob, 3600))).toBeNull()
  const id = await say(ann, 'Goes')
  // Turning the timer off doesn't free what was written under it: `Goes` keeps the hour it got
  // when it was sent.
  await set(bob, 0)
  // Listening begins before the clock moves, or the change could pass unheard.
  const told = await listen(bob, `kiv:messages:${chat}:1`, {
    event: 'UPDATE',
    table: 'messages',
    filter: `conversation_id=eq.${chat}`,
  })
  // 3599 of the 3600 seconds are over, and both texts are still there; two more make 3601, and one
  // is gone.
  await server.advance(3_599_000)
  expect(await bodies(bob)).toEqual(['Stays', 'Goes'])
  await server.advance(2000)
  expect(await bodies(bob)).toEqual(['Stays'])
  await until(() => told.heard.length > 0)
  // The row is emptied and marked, not removed, so an open chat hears an update with the ID of the
  // message to drop.
  expect(told.heard[0]!.new).toMatchObject({ id, body: '', deleted_at: expect.any(String) })
})

test('a direct chat stays in the list when all its messages have run out', async () => {
  const own = await good(ann.db.rpc('open_dm', { p_other: eve.id }))
  // Reading `preview_type` throws when the chat isn't in the list, so each call also proves that
  // it is still there.
  const shown = async () =>
    (await good(eve.db.rpc('list_conversations'))).find(({ id }: { id: string }) => id === own).preview_type
  await good(ann.db.rpc('set_auto_delete', { p_conversation: own, p_seconds: 3600 }))
  expect(await shown()).toBeNull()
  await good(ann.db.from('messages').insert({ conversation_id: own, sender_id: ann.id, body: 'Goes' }))
  await server.advance(3_601_000)
  expect(await shown()).toBe('gone')
})

test('what was written under protection goes with it', async () => {
  const protect = (p_on: boolean) => good(ann.db.rpc('set_protected', { p_conversation: chat, p_on }))
  await protect(true)
  await protect(true)
  const inside = await say(bob, 'Between us')
  // Bob wrote the message himself, and his own saved chat is the target; the protection holds it
  // back all the same.
  const forward = await bob.db.rpc('forward_text', {
    p_message: inside,
    p_to: await good(bob.db.rpc('saved_chat')),
  })
  expect(forward.error).toMatchObject({ message: 'protected_chat', code: 'VE063' })
  expect((await bodies(bob)).slice(-2)).toEqual(['🔒', 'Between us'])
  const photos = bob.db.storage.from('attachments')
  const p_path = `${chat}/1.jpg`
  await good(photos.upload(p_path, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])))
  const photo = { p_conversation: chat, p_path, p_mime: '', p_size: 5, p_type: 'image', p_reply_to: null }
  await good(bob.db.rpc('send_attachment', { ...photo, p_width: 1, p_height: 1, p_duration_ms: null }))
  expect(await word(photos.copy(p_path, `${chat}/2.jpg`))).toBe('protected_chat')
  await protect(false)
  // The text and the photo were both sent between the two notices; now the notices stand side by
  // side.
  expect((await bodies(bob)).slice(-2)).toEqual(['🔒', '🔓'])
  await bob.db.rpc('note_screenshot', { p_conversation: chat, p_view_once: false })
  expect((await bodies(ann)).at(-1)).toBe('📸')
})

test('in a group the settings take the right to them', async () => {
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [bob.id] }))
  const may = () =>
    Promise.all([
      word(bob.db.rpc('set_auto_delete', { p_conversation: id, p_seconds: 300 })),
      word(bob.db.rpc('set_protected', { p_conversation: id, p_on: true })),
    ])
  expect(await may()).toEqual(['not_admin', 'not_admin'])
  // Rights limit an admin to what they name: with `pin` alone both settings are refused, while
  // `null` sets no limit and both go through.
  const promote = (rights: string[] | null) =>
    server.own(query =>
      query(
        "update conversation_members set role = 'admin', rights = $3 where conversation_id = $1 and user_id = $2",
        [id, bob.id, rights],
      ),
    )
  await promote(['pin'])
  expect(await may()).toEqual(['not_admin', 'not_admin'])
  await promote(null)
  expect(await may()).toEqual([null, null])
})

test('example pages have previews', async () => {
  const cached = async (p_url: string) => await good(ann.db.rpc('link_preview_cached', { p_url }))
  expect(await cached('https://example.com/')).toMatchObject({
    title: 'Example Domain',
    parser: 1,
    failed: false,
  })
  expect(await cached('https://example.com/missing')).toMatchObject({ failed: true })
  expect((await cached('https://unknown.example/')).url).toBeNull()
  const invoke = async (url: string) =>
    (await ann.db.functions.invoke('link-preview?forceFunctionRegion=ap-northeast-1', { body: { url } })).data
  expect(await invoke('https://example.com/')).toMatchObject({ preview: { title: 'Example Domain' } })
  expect(await invoke('https://unknown.example/')).toEqual({ preview: null })
})
