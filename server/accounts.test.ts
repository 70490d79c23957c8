/*
 * Tries accounts from sign-up to deletion against a running test server, mostly through the client
 * library, so that answers are checked as an app gets them. One server serves the tests in turn,
 * and what they make stays: each takes IDs of its own, and sign-in limits that a test lowers are
 * raised again at its end. Waiting is done by `server.advance`, which moves the time on.
 */
import { stat } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accounts } from './accounts'
import type { Database } from './database'
import { hashSecret } from './passwords'
import { good, password, startTestServer, type TestServer, word } from './testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * Gives the data of a call that went well; of a refused one, the HTTP status together with the
 * fields of its JSON body. So one expectation can match either, and `toEqual({})` also proves that
 * there was no refusal.
 */
async function invoke(name: string, body: object, db = server.client()) {
  const { data, error } = await db.functions.invoke(name, { body })
  if (!error) return data
  return { status: error.context.status, ...(await error.context.json()) }
}

/**
 * The defaults make a valid sign-up, so each case below is refused for the one field it changes.
 */
const signUp = (changes: object) =>
  invoke('register-id', { velmoId: 'newcomer', password, displayName: 'New', ...changes })

test('sign-up says what is wrong with it, and leaves nothing half made', async () => {
  await server.join('firstone')
  // Several cases stand at an edge: a password of 7 characters or of 129, a name with one letter
  // left between its spaces. The last name has three characters, but none of them draws anything.
  const cases: [string, object][] = [
    ['id_invalid', { velmoId: '1abc' }],
    ['id_invalid', { velmoId: 'abc' }],
    ['id_reserved', { velmoId: 'velmo' }],
    ['id_taken', { velmoId: 'firstone' }],
    ['password_length', { password: 'short12' }],
    ['password_length', { password: 'x'.repeat(129) }],
    ['name_length', { displayName: ' A ' }],
    ['name_length', { displayName: '\u200b\u3164\u2800' }],
    ['bad_request', { velmoId: null }],
  ]
  for (const [code, changes] of cases) expect(await signUp(changes)).toMatchObject({ code, error: code })
  // The cases with a bad password or name asked for `newcomer` too, so this passes only if none of
  // them kept the ID. The fox is a single sign, yet enough for a name, unlike the single letter
  // above.
  expect(await signUp({ displayName: '🦊' })).toEqual({})
  const db = server.client()
  const email = `newcomer@${server.accountsDomain}`
  expect((await db.auth.signInWithPassword({ email, password })).error).toBeNull()
})

test('an unknown ID and a wrong password are told alike, and tries run out', async () => {
  await server.join('careful')
  await server.limit('sign_ins', 3)
  const attempt = async (velmoId: string, secret: string) => {
    const email = `${velmoId}@${server.accountsDomain}`
    const { error } = await server.client().auth.signInWithPassword({ email, password: secret })
    return error && { code: error.code, status: error.status, message: error.message }
  }
  const wrong = await attempt('careful', 'wrong password')
  expect(wrong).toMatchObject({ code: 'invalid_credentials', status: 400 })
  // The whole answer is compared, its message too: a difference would tell which IDs exist.
  expect(await attempt('nobody_here', 'wrong password')).toEqual(wrong)
  await attempt('careful', 'wrong password')
  await attempt('careful', 'wrong password')
  // Three wrong tries for `careful` have used up the limit of three, so now even the right
  // password is refused. Six minutes later the same call passes.
  expect(await attempt('careful', password)).toMatchObject({ code: 'over_request_rate_limit', status: 429 })
  await server.advance(6 * 60_000)
  expect(await attempt('careful', password)).toBeNull()
  await server.limit('sign_ins', 100)
})

test('strangers who guess shut out their own address, and slow the others down', async () => {
  // Called directly, so that the test can say which address a guess comes from.
  const { mayGuess } = accounts({ own: server.own } as Database)
  const guess = async (address: string) => {
    const start = performance.now()
    const may = await mayGuess('sign_ins', 'coveted', address)
    return [may, performance.now() - start >= 300]
  }
  await server.limit('sign_ins', 2)
  await server.limit('all_sign_ins', 3)
  await server.limit('slow_answer_ms', 300)
  // The first address has its two guesses, and its third is refused at once. The second address
  // brings the third guess that is let through, still quick. The third brings the fourth, over the
  // limit of three for all: it may guess, but waits the 300 ms.
  for (const answer of [true, true, false]) expect(await guess('192.0.2.1')).toEqual([answer, false])
  expect(await guess('192.0.2.2')).toEqual([true, false])
  expect(await guess('192.0.2.3')).toEqual([true, true])
  for (const name of ['sign_ins', 'all_sign_ins']) await server.limit(name, 1000)
})

test('a lost refresh can be repeated; a copied old token ends the session', async () => {
  const ann = await server.join('refresher')
  // The next refresh token, or the status of a refusal. Each call has a new client, so nothing but
  // the given token counts.
  const refresh = async (refresh_token: string) => {
    const { data, error } = await server.client().auth.refreshSession({ refresh_token })
    return error ? error.status : data.session!.refresh_token
  }
  const first = ann.session.refresh_token
  const second = (await refresh(first)) as string
  // The token replaced last may come again and brings the same successor, not another one.
  expect(await refresh(first)).toBe(second)
  const third = (await refresh(second)) as string
  expect(third).not.toBe(second)
  expect(await refresh(second)).toBe(third)
  // `first` is two steps behind by now, which one lost answer can't explain. It is refused and
  // takes the session with it: the newest refresh token fails as well, and so does the access
  // token handed out at the start.
  expect(await refresh(first)).toBe(400)
  expect(await refresh(third)).toBe(400)
  expect(await ann.db.from('profiles').select('id')).toMatchObject({
    status: 401,
    error: { message: 'session_revoked', code: 'PGRST301' },
  })
})

test('a forged or foreign token is nobody', async () => {
  const ann = await server.join('forger')
  const [head, , signature] = ann.token.split('.')
  // The claims name an account that exists and run out only in the far future, so neither can be
  // the reason for the refusal.
  const claims = Buffer.from(JSON.stringify({ sub: ann.id, role: 'authenticated', exp: 9e9 })).toString(
    'base64url',
  )
  const none = Buffer.from('{"alg":"none"}').toString('base64url')
  // In turn: no token, the server's key in place of one, a real header and signature around other
  // claims, and a token that says it needs no signature.
  for (const token of ['', server.key, `${head}.${claims}.${signature}`, `${none}.${claims}.`]) {
    const answer = await fetch(`${server.url}/sb/rest/v1/profiles`, {
      headers: { authorization: `Bearer ${token}` },
    })
    expect(answer.status).toBe(401)
    expect(await answer.json()).toMatchObject({ code: 'PGRST301', message: 'Authentication required' })
  }
})

test('a new password needs the old one', async () => {
  const ann = await server.join('changer')
  const change = async (next: string, current?: string) => {
    const { error } = await ann.db.auth.updateUser({ password: next, current_password: current })
    return error?.code ?? null
  }
  // The refusals come first, and the change that works still gives the first password as the
  // current one: it would fail if any of them had changed something.
  expect(await change('another horse')).toBe('current_password_required')
  expect(await change('another horse', 'wrong password')).toBe('current_password_invalid')
  expect(await change(password, password)).toBe('same_password')
  expect(await change('short', password)).toBe('weak_password')
  expect(await change('another horse', password)).toBeNull()
  await expect(server.signIn('changer')).rejects.toMatchObject({ code: 'invalid_credentials' })
  await server.signIn('changer', 'another horse')
})

test('devices are listed, and an ended session is out at once', async () => {
  const here = await server.join('traveller')
  const there = await server.signIn('traveller')
  const devices = await good(here.db.rpc('my_devices'))
  // The session that asks comes first, so `devices[0]` is this one and `devices[1]` the other.
  expect(devices.map(({ current }: { current: boolean }) => current)).toEqual([true, false])
  expect(await word(here.db.rpc('revoke_device', { p_id: devices[0].id }))).toBe('session_is_current')
  expect(await word(here.db.rpc('revoke_device', { p_id: devices[1].id }))).toBeNull()
  expect(await word(there.db.rpc('my_devices'))).toBe('session_revoked')
  expect((await there.db.auth.getUser()).error?.name).toBe('AuthSessionMissingError')
  const headers = { authorization: `Bearer ${there.token}` }
  // The token of an ended session must not end others. The answers aren't looked at; what counts
  // is that `here` can still ask for its devices below.
  for (const scope of ['others', 'global'])
    await fetch(`${server.url}/sb/auth/v1/logout?scope=${scope}`, { method: 'POST', headers })
  expect(await good(here.db.rpc('my_devices'))).toHaveLength(1)
  await server.signIn('traveller')
  // The number is of sessions ended: the new sign-in makes one, and after it none is left.
  expect(await good(here.db.rpc('revoke_other_devices', { p_keep_tokens: [] }))).toBe(1)
  expect(await good(here.db.rpc('revoke_other_devices'))).toBe(0)
})

test('signing out ends this session alone', async () => {
  const [here, there] = [await server.join('wanderer'), await server.signIn('wanderer')]
  expect((await here.db.auth.signOut({ scope: 'local' })).error).toBeNull()
  // The client forgets its session when it signs out, so the old token is sent by hand: the server
  // itself has to refuse it.
  const answer = await fetch(`${server.url}/sb/rest/v1/profiles`, {
    headers: { authorization: `Bearer ${here.token}` },
  })
  expect([answer.status, (await answer.json()).message]).toEqual([401, 'session_revoked'])
  expect(await good(there.db.rpc('my_devices'))).toHaveLength(1)
})

test('twelve words bring a person back in', async () => {
  const ann = await server.join('forgetful')
  const other = await server.signIn('forgetful')
  const { phrase, othersSignedOut } = await invoke('recovery-code', { regenerate: false }, ann.db)
  expect(phrase.split(' ')).toHaveLength(12)
  expect(othersSignedOut).toBe(false)
  expect(await good(ann.db.rpc('has_recovery_phrase'))).toBe(true)
  // The words are shown when they are made; later the answer says only that they exist.
  expect(await invoke('recovery-code', { regenerate: false }, ann.db)).toEqual({ exists: true })

  const renew = (body: object) => invoke('recovery-code', { regenerate: true, ...body }, ann.db)
  expect(await renew({})).toMatchObject({ code: 'password_needed' })
  expect(await renew({ password: 'wrong password' })).toMatchObject({ code: 'password_wrong' })
  // The password is right, so it is the session that makes the difference: this one didn't ask for
  // the first phrase. The one that did gets another at once.
  expect(await invoke('recovery-code', { regenerate: true, password }, other.db)).toMatchObject({
    code: 'phrase_too_soon',
  })
  // As if the first answer had been lost.
  expect(await renew({ password })).toHaveProperty('phrase')
  // Such a repeat works a single time. The next has to wait, and 25 hours are enough.
  expect(await renew({ password })).toMatchObject({ code: 'phrase_too_soon' })
  await server.advance(25 * 3600_000)
  const renewed = await renew({ password })
  // Unlike the first phrase, this one ends the other sessions.
  expect(renewed.othersSignedOut).toBe(true)
  expect(await word(other.db.rpc('my_devices'))).toBe('session_revoked')

  const recover = (body: object) =>
    invoke('recover-access', {
      velmoId: 'forgetful',
      phrase: renewed.phrase,
      password: 'brand new horse',
      ...body,
    })
  // The replaced phrase is refused, and an unknown ID with the valid phrase gets the very same
  // answer, so neither tells whether an account exists.
  const refusal = await recover({ phrase })
  expect(refusal).toMatchObject({ code: 'recovery_refused' })
  expect(await recover({ velmoId: 'nobody_here' })).toEqual(refusal)
  // Capitals, doubled spaces and a line break at the end don't matter, as people type or paste the
  // words.
  expect(await recover({ phrase: ` ${renewed.phrase.toUpperCase().replaceAll(' ', '  ')}\n` })).toEqual({})
  await server.signIn('forgetful', 'brand new horse')
})

test('a first phrase needs the password once the sign-in is old', async () => {
  const ann = await server.join('latecomer')
  // Right after joining, the test above got its first phrase without a password; eleven minutes
  // later it takes one.
  await server.advance(11 * 60_000)
  expect(await invoke('recovery-code', {}, ann.db)).toMatchObject({ code: 'password_needed' })
  expect(await invoke('recovery-code', { password }, ann.db)).toHaveProperty('phrase')
})

test('a Velmo ID changes, and the sign-in address with it', async () => {
  const ann = await server.join('oldname')
  const change = (p_new: string) => ann.db.rpc('set_velmo_id', { p_new })
  expect(await word(change('ab'))).toBe('bad_id')
  expect(await word(change('admin'))).toBe('id_reserved')
  // `firstone` was made by the first test, so this line needs that one to have run.
  expect(await word(change('firstone'))).toBe('taken')
  // The sign in front goes and capitals become small: the answer is the ID as it is kept.
  expect(await good(change('@NewName'))).toBe('newname')
  await server.signIn('newname')
  await expect(server.signIn('oldname')).rejects.toMatchObject({ code: 'invalid_credentials' })
})

test('a profile is its owner’s to change, and its private columns are theirs to see', async () => {
  const [ann, bob] = [await server.join('profiled'), await server.join('onlooker')]
  const change = (columns: object, id = ann.id) =>
    ann.db.from('profiles').update(columns).eq('id', id).select('*').single()
  const mine = await good(
    change({
      display_name: ' vivienne v ',
      bio: 'Hi',
      links: ['a.b/c', 'd.e'],
      show_adult: true,
      name_color: 3,
    }),
  )
  expect(mine).toMatchObject({
    display_name: 'vivienne v',
    links: ['a.b/c', 'd.e'],
    show_adult: true,
    name_color: 3,
  })
  await ann.db.rpc('set_region', { p_region: 'kz' })
  const [seen] = await good(bob.db.from('profiles').select('*').eq('id', ann.id))
  // For others these columns are there but null. The comparison below minds the order, so they
  // stand here as the columns come in the answer.
  const hidden = ['region', 'show_adult', 'show_last_seen', 'send_read_receipts', 'who_can_message']
  expect(Object.keys(seen).filter(column => seen[column] === null && hidden.includes(column))).toEqual(hidden)
  expect((await good(ann.db.from('profiles').select('region').eq('id', ann.id)))[0]!.region).toBe('KZ')
  // Bob's row isn't hers to change: the update finds no row, and `single` reports that as
  // PGRST116. A column she may not write herself is 42501 instead; the ID changes through
  // `set_velmo_id` alone.
  expect((await change({ bio: 'Hacked' }, bob.id)).error?.code).toBe('PGRST116')
  expect((await change({ velmo_id: 'velmo' })).error?.code).toBe('42501')
  for (const wrong of [
    { display_name: 'A' },
    { bio: 'x'.repeat(161) },
    { name_color: 9 },
    { links: Array(6).fill('a.b') },
    { links: [`a.b/${'x'.repeat(2000)}`] },
  ]) {
    // PostgreSQL's code for a broken check constraint: 161 characters, a sixth link or a link of
    // 2004 are each too much.
    expect((await change(wrong)).error?.code).toBe('23514')
  }
  expect(await word(change({ display_name: '\u2800\u200d\u2800' }))).toBe('name_length')
  // The most that fits: five links, each of 4 + 1996 = 2000 characters.
  expect((await change({ links: Array(5).fill(`a.b/${'x'.repeat(1996)}`) })).error).toBeNull()
})

test('a person is read by their id, and nobody gets a list of people', async () => {
  const [ann, bob] = [await server.join('listing'), await server.join('listed')]
  const people = () => ann.db.from('profiles').select('id')
  // True of any ID, so as a filter it would let everybody through.
  const either = `id.eq.${bob.id},id.neq.${bob.id}`
  // None of these asks for certain people by their IDs. The answer may be empty or hold Ann's own
  // row, but nobody else's.
  for (const asked of [
    people(),
    people().ilike('display_name', '%'),
    people().neq('id', bob.id),
    people().not('id', 'eq', ann.id),
    people().or(either),
    people().or(`and(${either})`).neq('id', bob.id),
  ])
    expect([[], [{ id: ann.id }]]).toContainEqual(await good(asked))
  // A count without rows would still tell how many people there are, so it must cover her own row
  // alone.
  expect((await ann.db.from('profiles').select('*', { count: 'exact', head: true })).count).toBe(1)
  expect(await good(people().eq('id', bob.id))).toEqual([{ id: bob.id }])
  expect(await good(people().in('id', [ann.id, bob.id]))).toHaveLength(2)
})

test('what is switched off is not recorded', async () => {
  const [ann, bob] = [await server.join('discreet'), await server.join('curious')]
  const lastSeen = async () =>
    (await good(bob.db.from('profiles').select('last_seen_at').eq('id', ann.id)))[0]!.last_seen_at
  await ann.db.rpc('touch_presence')
  expect(await lastSeen()).not.toBeNull()
  const set = (p_show_last_seen: boolean | null, p_who_can_message: string | null) =>
    ann.db.rpc('set_privacy', { p_show_last_seen, p_send_read_receipts: null, p_who_can_message })
  expect(await word(set(false, null))).toBeNull()
  // The time noted before the switch is gone for Bob as well, and being active again brings none
  // back.
  expect(await lastSeen()).toBeNull()
  await ann.db.rpc('touch_presence')
  expect(await lastSeen()).toBeNull()
  expect(await word(set(null, 'friends'))).toBe('bad_privacy')
  expect(await good(ann.db.rpc('my_privacy'))).toEqual({ group_invites: 'contacts' })
  expect(await word(ann.db.rpc('set_group_invites', { p_value: 'nobody' }))).toBe('bad_privacy')
})

test('a deleted account leaves its messages and the other’s chat', async () => {
  const [ann, bob] = [await server.join('leaving'), await server.join('staying')]
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const words = { conversation_id: chat, body: 'Farewell' }
  const { id: p_message } = await good(ann.db.from('messages').insert(words).select('id').single())
  const saved = await good(bob.db.rpc('saved_chat'))
  // Run before the account is deleted and once more after it, so that both kinds of copy can be
  // compared.
  const keep = () => good(bob.db.rpc('forward_text', { p_message, p_to: saved }))
  await keep()
  expect(await invoke('delete-account', {}, ann.db)).toMatchObject({ code: 'password_needed' })
  expect(await invoke('delete-account', { password: 'wrong password' }, ann.db)).toMatchObject({
    code: 'password_wrong',
  })
  expect(await invoke('delete-account', { password }, ann.db)).toEqual({})
  expect(await word(ann.db.from('profiles').select('id'))).toBe('session_revoked')
  const left = bob.db.from('messages').select('body, sender_id').eq('conversation_id', chat)
  // The message stays, but without a sender.
  expect(await good(left)).toEqual([{ body: 'Farewell', sender_id: null }])
  // Never Bob's own words.
  await keep()
  const copies = bob.db.from('messages').select('forwarded_from, forwarded_name').eq('conversation_id', saved)
  const ofNobody = { forwarded_from: null, forwarded_name: '' }
  // The copy made while Ann was still there has lost her name too, and looks like the later one.
  expect(await good(copies)).toEqual([ofNobody, ofNobody])
  // A chat without a peer must not pass for Bob's chat with himself, and nobody can write in it
  // any more.
  expect(await good(bob.db.rpc('list_conversations'))).toMatchObject([
    { id: saved },
    { id: chat, peer_id: null, self_chat: false, can_post: false, title: '' },
  ])
})

test('many who sign in at once hold up no file', async () => {
  let done = 0
  // Node reads files on a pool of four threads by default. Were sixteen hashes queued there first,
  // `stat` would get its turn after thirteen of them; fewer than eight done shows that they leave
  // room.
  const hashes = Array.from({ length: 16 }, () => hashSecret(password).then(() => done++))
  await stat('.')
  expect(done).toBeLessThan(8)
  await Promise.all(hashes)
})
