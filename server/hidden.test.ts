// What is hidden in one list may show in another: all that somebody can call or read is looked through for it. Whatever
// they must not learn here begins with "hidden_".
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Catalog, readCatalog } from './catalog'
import type { Row } from './database'
import { good, type Somebody, samples, startTestServer, type TestServer } from './testing'

let server: TestServer
let catalog: Catalog
let ann: Somebody
let bob: Somebody
// The server must be up before anything else, and Bob's setting must stand before a test puts him
// into a group by `p_member_ids`. The limit on messages is raised because `whereFound` calls
// nearly every routine in the catalog, among them any that write messages.
beforeAll(async () => {
  server = await startTestServer()
  catalog = await server.own(readCatalog)
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  await server.limit('messages', 1000)
})
afterAll(() => server.close())

/**
 * The database client hands errors back instead of throwing them. Without this check a failed
 * preparation would go unnoticed, and a later `toEqual([])` would pass merely because there was
 * nothing to find.
 */
const done = async (call: PromiseLike<{ error: unknown }>) => {
  const { error } = await call
  if (error) throw error
}

const write = async (conversation_id: string, body: string): Promise<string> =>
  (await good(ann.db.from('messages').insert({ conversation_id, body }).select('id').single())).id

/** Where somebody finds such a word, by the name of the function or table. `about`: what is asked for. */
async function whereFound(person: Somebody, about: Row) {
  const found = new Set<string>()
  // With a body it calls a function by POST, without one it reads a table by GET. The status is
  // not looked at: a refusal is searched like any other answer, so a word that slips into an error
  // text counts too.
  async function look(name: string, path: string, body?: Row) {
    const headers = { authorization: `Bearer ${person.token}` }
    const asked = body ? { method: 'POST', headers, body: JSON.stringify(body) } : { headers }
    const words = (await (await fetch(`${server.url}/sb/rest/v1/${path}`, asked)).text()).match(/hidden_\w+/g)
    for (const word of words ?? []) found.add(`${word} in ${name}`)
  }
  const { p_conversation, p_message } = about
  const given: Row = {
    p_conversation_id: p_conversation,
    p_to: p_conversation,
    p_messages: [p_message],
    p_ids: [p_conversation],
    p_user: ann.id,
    p_author: ann.id,
    // One function takes an id by this name, and would repeat the words.
    'p_query text': 'hidden_words',
    p_limit: 20,
    ...about,
  }
  // These would end what the others look at.
  const ending = /^(delete_conversation|hide_|unsubscribe_channel|set_velmo_id|revoke_)/
  // One name may stand for several functions with different arguments, hence the lists that are
  // flattened here. Each of them is called with its own arguments.
  for (const { name, arguments: all } of [...catalog.routines.values()].flat()) {
    if (ending.test(name)) continue
    // The most exact value wins: first by name and type, then by name, then a sample for the type.
    // So `p_query` gets 'hidden_words' where it is text, and the sample where it is an id. An
    // argument for which nothing is found is undefined, and `JSON.stringify` leaves it out.
    const values = all.map(({ name, type }) => [
      name,
      given[`${name} ${type}`] ?? given[name] ?? samples[type],
    ])
    // One call after the other, since a function may change what the next one reads.
    await look(name, `rpc/${name}`, Object.fromEntries(values))
  }
  // A star does not bring computed columns, so they are asked for by name.
  for (const { name, computed } of catalog.tables.values())
    await look(name, `${name}?select=${['*', ...computed]}`)
  // Sorted, so that a test can compare the whole list whatever the order of the catalog.
  return [...found].sort()
}

test('a subscriber learns nothing of those who only read, and of what the admins keep to themselves', async () => {
  const [reader, asking, rude] = await Promise.all(
    ['hidden_reader', 'hidden_asking', 'hidden_rude'].map(id => server.join(id, id)),
  )
  const p_conversation = await server.makeChannel('News', ann, [bob, reader!], false)
  const post = await write(p_conversation, 'Post')
  await server.own(query =>
    query('update conversations set suggestions_on = true where id = $1', [p_conversation]),
  )
  await done(reader!.db.rpc('suggest_post', { p_conversation, p_body: 'hidden_suggestion' }))
  await done(reader!.db.rpc('mark_conversation_read', { p_conversation_id: p_conversation }))
  await done(reader!.db.rpc('see_posts', { p_messages: [post] }))
  // A day ahead in milliseconds, so the plan is still unpublished while Bob looks around.
  const later = { p_items: [], p_publish_at: await server.inTime(86_400_000) }
  await done(ann.db.rpc('schedule_post', { p_conversation, p_body: 'hidden_plan', ...later }))
  const link = { p_title: 'hidden_link', p_needs_approval: true, p_expires_at: null, p_usage_limit: null }
  const p_token = await good(ann.db.rpc('create_invite', { p_conversation, ...link }))
  await done(asking!.db.rpc('join_by_invite', { p_token }))
  await done(ann.db.rpc('ban_member', { p_conversation, p_user: rude!.id, p_reason: 'hidden_reason' }))
  await done(ann.db.from('person_notes').insert({ person_id: bob.id, note: 'hidden_note' }))
  // Bob's empty list says something only together with Ann's below: the same search finds the
  // words for her, so they are there to be found.
  expect(await whereFound(bob, { p_conversation, p_message: post })).toEqual([])
  expect(await whereFound(ann, { p_conversation, p_message: post })).toEqual(
    expect.arrayContaining(['hidden_reader in list_members', 'hidden_reason in list_bans']),
  )
})

test('whoever was removed reads nothing of a group any more', async () => {
  const group = { p_title: 'hidden_group', p_member_ids: [bob.id] }
  const p_conversation = (await good(ann.db.rpc('create_group', group))).id
  const message = await write(p_conversation, 'hidden_words')
  await done(ann.db.rpc('create_topic', { p_conversation, p_title: 'hidden_topic' }))
  await done(ann.db.rpc('pin_message', { p_message: message }))
  await done(bob.db.from('message_reactions').insert({ message_id: message, emoji: '👍' }))
  // The look before the removal shows that these calls do reach the group. After it the same calls
  // must find nothing at all.
  expect(await whereFound(bob, { p_conversation, p_message: message })).toEqual(
    expect.arrayContaining(['hidden_group in list_conversations', 'hidden_words in pinned_message']),
  )
  await done(ann.db.rpc('remove_member', { p_conversation, p_user: bob.id }))
  expect(await whereFound(bob, { p_conversation, p_message: message })).toEqual([])
})

test('whoever is banned from an open channel reads it nowhere', async () => {
  const p_conversation = await server.makeChannel('Open', ann, [])
  const { handle } = await good(
    ann.db.from('conversations').select('handle').eq('id', p_conversation).single(),
  )
  await server.own(query =>
    query("insert into app.admissions (conversation_id, status) values ($1, 'approved')", [p_conversation]),
  )
  // Names given here go to every argument of that name, so `p_handle` and `p_feed` open the ways
  // by which somebody who is no member gets to the channel.
  const about = {
    p_conversation,
    p_message: await write(p_conversation, 'hidden_words'),
    p_handle: handle,
    p_feed: 'en',
  }
  // Bob was not put into this channel, so what he finds here is what it shows to outsiders.
  expect(await whereFound(bob, about)).toEqual(
    expect.arrayContaining(['hidden_words in browse_feed', 'hidden_words in channel_preview']),
  )
  await done(ann.db.rpc('ban_member', { p_conversation, p_user: bob.id }))
  expect(await whereFound(bob, about)).toEqual([])
})

test('whoever is blocked sees no story', async () => {
  const p_conversation = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const p_message = await write(p_conversation, 'Hello')
  const storage_path = `${ann.id}/1.jpg`
  await done(ann.db.storage.from('stories').upload(storage_path, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])))
  await done(ann.db.from('stories').insert({ storage_path, caption: 'hidden_caption' }))
  // The whole list is compared: 'Hello' does not begin with the marker, so the caption is the only
  // word to find, and in one place only.
  expect(await whereFound(bob, { p_conversation, p_message })).toEqual(['hidden_caption in author_stories'])
  await done(ann.db.from('blocks').insert({ blocked_id: bob.id }))
  expect(await whereFound(bob, { p_conversation, p_message })).toEqual([])
})
