// Two people, or two devices of one, who act in the same moment: each pair runs on two connections, over and over.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from './database'
import { good, type Somebody, startTestServer, type TestServer } from './testing'

/**
 * It is also the limit on calls in the first test, where each turn makes one call.
 */
const TIMES = 100

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
})
afterAll(() => server.close())

/**
 * Commits by itself and acts as nobody in particular, so two of these in one Promise.all are two
 * transactions that may overlap.
 */
const run = (sql: string, values: unknown[] = []): Promise<Row[]> => server.own(query => query(sql, values))

/** In a transaction of their own, without the gateway's turns. */
const as = (person: string, sql: string, values: unknown[]) =>
  server.own(async query => {
    // With true as its last argument the setting ends with the transaction. The statement after it
    // must therefore run through the same query function, and the next user of the connection
    // doesn't inherit the person.
    await query("select set_config('velmo.person', $1, true)", [person])
    return query(sql, values)
  })

test('a call that two enter goes on, and one that two leave ends', async () => {
  await server.limit('calls', TIMES)
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const sessions = await run('select id, user_id from app.sessions')
  // The seat's name is made of the call and the session, so that the test can later delete just
  // this seat without having asked for its id.
  const takeSeat = (call: string, { id, user_id }: Row) =>
    server.own(async query => {
      await query("select set_config('velmo.person', $1, true), set_config('velmo.session', $2, true)", [
        user_id,
        id,
      ])
      await query('select app.take_seat($1, $2)', [call, `${call} ${id}`])
    })
  const times = async (call: string) =>
    (await run('select talk_at, empty_at from app.call_times where call_id = $1', [call]))[0]!
  for (let turn = 0; turn < TIMES; turn++) {
    const [{ id: call }] = (await as(
      ann.id,
      'insert into call_sessions (conversation_id, created_at) values ($1, app.now()) returning id',
      [chat],
    )) as [Row]
    // Both sessions sit down in overlapping transactions. If neither noticed the other, the call
    // could look like one with a single person in it; talk_at must be set and empty_at must still
    // be null.
    await Promise.all(sessions.map(session => takeSeat(call, session)))
    await run('select app.end_left_calls()')
    expect([turn, await times(call)]).toEqual([turn, { talk_at: expect.any(String), empty_at: null }])
    // While both deletes are open, either may still see the other's seat and think that somebody
    // stays. The clean-up after them must find the call empty all the same.
    await Promise.all(
      sessions.map(({ id }) => run('delete from app.call_seats where id = $1', [`${call} ${id}`])),
    )
    await run('select app.end_left_calls()')
    expect([turn, await times(call)]).toEqual([
      turn,
      { talk_at: expect.any(String), empty_at: expect.any(String) },
    ])
  }
})

test('a group whose owner and admin go has an owner', async () => {
  for (let turn = 0; turn < TIMES; turn++) {
    // Turn 7 makes p7_1, p7_2 and p7_3, so that no turn meets the people of another.
    const people = await run(
      `insert into app.people (velmo_id, display_name) select $1 || n, 'Somebody' from generate_series(1, 3) n returning id`,
      [`p${turn}_`],
    )
    const [owner, admin, member] = people.map(({ id }) => id) as [string, string, string]
    const [{ id: group }] = (await run(
      "insert into conversations (kind, title) values ('group', 'Room') returning id",
    )) as [Row]
    await run(
      `insert into conversation_members (conversation_id, user_id, role)
      values ($1, $2, 'owner'), ($1, $3, 'admin'), ($1, $4, 'member')`,
      [group, owner, admin, member],
    )
    // Odd turns delete the admin's account, even turns let the admin leave the group, as both ways
    // out compete with the owner's.
    const leaves =
      turn % 2
        ? run('select app.delete_account($1)', [admin])
        : as(admin, 'select unsubscribe_channel($1)', [group])
    // Who was made the owner in time can't leave any more.
    await Promise.all([run('select app.delete_account($1)', [owner]), leaves.catch(() => {})])
    const owners = await run(
      "select user_id from conversation_members where conversation_id = $1 and role = 'owner'",
      [group],
    )
    // Admin or member may have inherited the group, depending on who was quicker, so only the
    // number of owners is compared. The turn stands on both sides to show up in a failure.
    expect([turn, owners.length]).toEqual([turn, 1])
  }
})

test('two changes to a profile both stay', async () => {
  const change = (fields: Row) => ann.db.from('profiles').update(fields).eq('id', ann.id).select('id')
  for (let turn = 0; turn < TIMES; turn++) {
    const [display_name, bio] = [`Ann ${turn}`, `Bio ${turn}`]
    // Both write to the same row but to different fields. If one wrote back the whole row as it
    // had read it, the other's change would be lost, and new values in each turn make that
    // visible.
    await Promise.all([good(change({ display_name })), good(change({ bio }))])
    expect(await good(ann.db.from('profiles').select('display_name, bio').eq('id', ann.id))).toEqual([
      { display_name, bio },
    ])
  }
})

test('a group of which two admins each remove a picture shows one that is there', async () => {
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Faces', p_member_ids: [] }))).id
  await run("insert into conversation_members (conversation_id, user_id, role) values ($1, $2, 'admin')", [
    group,
    bob.id,
  ])
  const add = async (path: string) =>
    (
      await run('insert into app.avatars (conversation_id, path) values ($1, $2) returning id', [group, path])
    )[0]!.id
  await add('first')
  for (let turn = 0; turn < TIMES; turn++) {
    // The two are added one after the other, so both are newer than 'first'. If one removal chose
    // the other's picture as the next to show, the group would point to a picture that is gone.
    const [one, other] = [await add(`one ${turn}`), await add(`other ${turn}`)]
    await Promise.all([
      as(ann.id, 'select avatar_remove($1)', [one]),
      as(bob.id, 'select avatar_remove($1)', [other]),
    ])
    const [shown] = await run('select avatar_path from conversations where id = $1', [group])
    expect([turn, shown]).toEqual([turn, { avatar_path: 'first' }])
  }
})
