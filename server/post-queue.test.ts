/*
 * Readers offer posts to a channel, and its admins publish, plan, cancel or decline them; the
 * tests follow such posts over days by moving the server's clock. A suggestion waits in
 * `channel_suggestions`, an admin's plan puts it into `scheduled_posts`, and at its time it
 * becomes a message; `waiting`, `planned` and `posts` read these three places as a given person
 * sees them. One channel serves all tests, and none leaves a suggestion waiting, because later
 * ones take the first in the list for their own.
 */
import { readdirSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from './database'
import { good, type Somebody, startTestServer, type TestServer, until, word } from './testing'

const minute = 60_000
const day = 86_400_000

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let dan: Somebody
/** Ann's; Bob may post there too, Eve and Dan read it. */
let channel: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve, dan] = await Promise.all([
    server.join('annie'),
    server.join('bobby'),
    server.join('evelyn'),
    server.join('danny'),
  ])
  channel = await server.makeChannel('News', ann, [bob, eve, dan], false)
  await server.own(query =>
    query("update conversation_members set role = 'admin', rights = '{post}' where user_id = $1", [bob.id]),
  )
})
afterAll(() => server.close())

const inTime = (ms: number) => server.inTime(ms)
const filesOnDisk = () => readdirSync(server.copy.files).length
const bucket = ({ db }: Somebody) => db.storage.from('attachments')

/**
 * Counts on through all tests, so that no path is used twice.
 */
let names = 0
/**
 * Uploads two files for each photo, the photo and its preview beside it. What the items say about
 * type and size isn't what was uploaded.
 */
async function photos(person: Somebody, folder: string, count: number) {
  const items: Row[] = []
  for (let n = 0; n < count; n++) {
    const path = `${folder}/${++names}.jpg`
    await good(
      bucket(person).upload(path, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, n]), { contentType: 'image/jpeg' }),
    )
    await good(bucket(person).upload(`${path}.p.jpg`, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, n])))
    items.push({ path, mime: 'image/gif', size: 1, width: 4, height: 3 })
  }
  return items
}
/**
 * Counts the files that this person may open; a refused one comes back without a signed address.
 */
const open = async (person: Somebody, items: Row[]) =>
  (
    await good(
      bucket(person).createSignedUrls(
        items.map(({ path }) => path),
        60,
      ),
    )
  ).filter(({ signedUrl }) => signedUrl).length

const allow = (on: boolean) =>
  ann.db.from('conversations').update({ suggestions_on: on }).eq('id', channel).select('id')
const suggest = (person: Somebody, p_body: string, p_items: Row[] = []) =>
  person.db.rpc('suggest_post', { p_conversation: channel, p_body, p_items })
const decide = (person: Somebody, p_id: string, p_action: string, more = {}) =>
  person.db.rpc('decide_suggestion', {
    p_id,
    p_action,
    p_credit: true,
    p_publish_at: null,
    p_body: null,
    ...more,
  })
const manage = (person: Somebody, p_id: string, p_action: string, p_publish_at: string | null = null) =>
  person.db.rpc('manage_scheduled_post', { p_id, p_action, p_publish_at })
const waiting = async (person: Somebody): Promise<Row[]> =>
  good(
    person.db
      .from('channel_suggestions')
      .select('id, body, author:author_id(velmo_id)')
      .eq('status', 'pending')
      .order('created_at'),
  )
const planned = async (person: Somebody) =>
  good(
    person.db
      .from('scheduled_posts')
      .select('id, body, publish_at, credit:credit_id(velmo_id)')
      .order('publish_at'),
  )
const posts = async (person: Somebody) =>
  good(
    person.db
      .from('messages')
      .select('body, message_type, suggested_name, sender_id')
      .eq('conversation_id', channel)
      .order('created_at'),
  )

test('ten photos of a reader go out once, days later, whichever admin decides first', async () => {
  expect(await word(suggest(eve, 'Look'))).toBe('VE040')
  // A reader's folder in the channel, named after their ID. It is closed while suggestions are
  // off, and when they are on, a reader still can't upload beside it.
  const folder = `${channel}/s/${eve.id}`
  expect(await word(bucket(eve).upload(`${folder}/0.jpg`, new Uint8Array([0xff, 0xd8, 0xff])))).toBe(
    'cannot_post',
  )
  await good(allow(true))
  const items = await photos(eve, folder, 10)
  expect(await word(bucket(eve).upload(`${channel}/0.jpg`, new Uint8Array([0xff, 0xd8, 0xff])))).toBe(
    'cannot_post',
  )
  // Ten photos can't carry words, though two can in the next test; and Dan can't send Eve's files
  // as his own.
  expect(await word(suggest(eve, 'With words', items))).toBe('VE003')
  expect(await word(suggest(dan, '', items))).toBe('files_gone')
  await good(suggest(eve, '', items))

  const [post] = await waiting(bob)
  expect(post).toMatchObject({ body: '', author: { velmo_id: 'evelyn' } })
  // Until it is published the suggestion is for admins: Dan neither sees it nor opens one of its
  // photos, while Bob opens all ten.
  expect([await waiting(dan), await open(dan, items), await open(bob, items)]).toEqual([[], 0, 10])
  expect(await word(decide(dan, post!.id, 'publish'))).toBe('not_admin')

  expect(await word(decide(ann, post!.id, 'schedule', { p_publish_at: await inTime(30_000) }))).toBe('VE044')
  const at = await inTime(3 * day)
  await good(decide(ann, post!.id, 'schedule', { p_publish_at: at }))
  // Ann's decision has settled it; a second one by Bob would put the post out twice.
  expect(await word(decide(bob, post!.id, 'publish'))).toBe('VE043')
  expect([await waiting(bob), await planned(eve)]).toEqual([[], []])
  expect(await planned(bob)).toMatchObject([{ publish_at: at, credit: { velmo_id: 'evelyn' } }])

  // Half a day short of the three. One more day makes 3.5, and the post is out once, in Ann's name
  // with Eve's credit.
  await server.advance(2.5 * day)
  expect(await posts(dan)).toEqual([])
  await server.advance(day)
  expect(await posts(dan)).toEqual([
    { body: '', message_type: 'image', suggested_name: 'evelyn', sender_id: ann.id },
  ])
  expect([await planned(bob), await open(dan, items)]).toEqual([[], 10])
  // Three days more must neither repeat the post nor clear its photos away.
  await server.advance(3 * day)
  expect([(await posts(dan)).length, await open(dan, items)]).toEqual([1, 10])
})

test('what is cancelled comes back, what is declined takes its photos with it', async () => {
  const before = filesOnDisk()
  await good(suggest(eve, 'News', await photos(eve, `${channel}/s/${eve.id}`, 2)))
  const id = (await waiting(ann))[0]!.id
  await good(
    decide(ann, id, 'schedule', {
      p_publish_at: await inTime(day),
      p_body: ' Better ',
      p_credit: false,
    }).select(),
  )
  const [post] = await planned(bob)
  expect(post).toMatchObject({ body: 'Better', credit: null })
  await good(manage(bob, post!.id, 'cancel'))
  expect(await word(manage(ann, post!.id, 'now'))).toBe('VE043')
  // Ann's rewording lived in the plan alone: the suggestion returns under its old ID with Eve's
  // own words.
  expect(await waiting(ann)).toMatchObject([{ id, body: 'News' }])
  // Two photos with a preview each make four files.
  expect(filesOnDisk()).toBe(before + 4)
  await good(decide(bob, id, 'decline'))
  // The files may go a little later than the answer comes, hence the waiting.
  await until(() => filesOnDisk() === before)

  // Five may wait from one person. The count is each reader's own, so Dan can still suggest.
  for (let n = 0; n < 5; n++) await good(suggest(eve, `${n}`))
  expect(await word(suggest(eve, 'Sixth'))).toBe('VE042')
  await good(suggest(dan, 'Mine'))
  for (const { id } of await waiting(ann)) await good(decide(ann, id, 'decline'))
})

test('a post waits for another admin when its own may no longer publish', async () => {
  const plan = async (person: Somebody, p_body: string, ms: number) =>
    person.db.rpc('schedule_post', {
      p_conversation: channel,
      p_body,
      p_items: [],
      p_publish_at: await inTime(ms),
    })
  expect(await word(plan(eve, 'No', minute * 5))).toBe('not_admin')
  expect(await word(plan(bob, ' ', minute * 5))).toBe('VE041')
  expect(await word(plan(bob, 'Too far', 367 * day))).toBe('VE044')
  await good(plan(bob, 'From Bob', minute * 2))
  const role = (to: string) =>
    server.own(query => query('update conversation_members set role = $2 where user_id = $1', [bob.id, to]))
  await role('member')
  const before = (await posts(eve)).length
  // Eight minutes past its time the post is still planned, since Bob is no admin now; he can't
  // send it by hand either.
  await server.advance(10 * minute)
  const [post] = await planned(ann)
  expect(await word(manage(bob, post!.id, 'now'))).toBe('not_admin')
  expect([post!.body, (await posts(eve)).length]).toEqual(['From Bob', before])
  await good(manage(ann, post!.id, 'now'))
  // It goes out as Ann's, who published it, not as Bob's, who planned it.
  expect((await posts(eve)).at(-1)).toMatchObject({ body: 'From Bob', sender_id: ann.id })
  await role('admin')
})

test('a suggested post keeps its author’s Velmo ID for no later owner', async () => {
  const credits = async () => (await posts(dan)).map(post => post.suggested_name).filter(Boolean)
  const gil = await server.join('gilbert')
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) values ($1, $2)', [channel, gil.id]),
  )
  await good(suggest(gil, 'Credited'))
  await good(decide(ann, (await waiting(ann))[0]!.id, 'publish'))
  expect(await credits()).toContain('gilbert')
  // The credit follows the new ID, and once the account is deleted it disappears; the credits of
  // others stay as they were.
  await good(gil.db.rpc('set_velmo_id', { p_new: 'gilberta' }))
  const renamed = await credits()
  expect([renamed.includes('gilbert'), renamed.includes('gilberta')]).toEqual([false, true])
  await server.own(query => query('select app.delete_account($1)', [gil.id]))
  expect(await credits()).toEqual(renamed.filter(name => name !== 'gilberta'))
})
