/*
 * Plays both sides of a passkey's life against a running server: a device made of code builds the
 * bytes that a browser would return, and small helpers fetch a challenge, let the device answer it
 * and post the result. Failures come back as an `error_code` in the JSON, which the tests compare.
 * One server serves all tests, so each of them joins people under names of its own. The last two
 * tests keep a transaction open while requests wait for its locks, which fixes the order of
 * changes that otherwise would depend on luck.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto'
import { isoCBOR } from '@simplewebauthn/server/helpers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, password, type Somebody, startTestServer, type TestServer, until } from './testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64url')
const sha256 = (bytes: string | Buffer) => createHash('sha256').update(bytes).digest()

type Asked = { challenge_id: string; options: { challenge: string } }

/** A device with one key pair, on the page of this origin. */
function createDevice(origin = server.url) {
  // The curve has to agree with the algorithm and curve that `make` writes into the public key.
  const pair = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const { x, y } = pair.publicKey.export({ format: 'jwk' })
  const id = randomBytes(16)
  // Counts the answers of this device. Registration sends 0 and the first sign-in 1, so the count
  // stays above the one that the server has stored.
  let signed = 0

  // Authenticator data: 32 bytes of the host's hash, one byte of flags and four of the count, 37
  // in all. Each call raises the count, so one answer must call this just once.
  const about = (flags: number) => {
    const count = Buffer.alloc(4)
    count.writeUInt32BE(signed++)
    return Buffer.concat([sha256(new URL(origin).hostname), Buffer.from([flags]), count])
  }
  // This is what ties an answer to its challenge and page. The origin is the device's own, so a
  // device of another page gives itself away here.
  const client = (type: string, { options: { challenge } }: Asked) =>
    Buffer.from(JSON.stringify({ type, challenge, origin, crossOrigin: false }))
  const answer = (response: object) => ({
    id: base64(id),
    rawId: base64(id),
    type: 'public-key',
    clientExtensionResults: {},
    response,
  })

  return {
    make(asked: Asked) {
      // A map, since CBOR must carry these keys as integers, and an object would turn them into
      // texts.
      const key = new Map<number, number | Buffer>([
        [1, 2],
        [3, -7],
        [-1, 1],
        [-2, Buffer.from(x!, 'base64url')],
        [-3, Buffer.from(y!, 'base64url')],
      ])
      // The length takes two bytes, the higher first: an id of 16 bytes gives 0, 16.
      const length = Buffer.from([0, id.length])
      const publicKey = isoCBOR.encode(key as never)
      // The flags 0x45 are the 5 of a sign-in plus 0x40, which announces that a new credential
      // follows the first 37 bytes. Its parts must come in this order.
      const authData = Buffer.concat([about(0x45), Buffer.alloc(16), length, id, publicKey])
      // The format "none" has an empty statement, so a registration carries no signature.
      const attestation = new Map<string, unknown>([
        ['fmt', 'none'],
        ['attStmt', new Map()],
        ['authData', authData],
      ])
      return answer({
        clientDataJSON: base64(client('webauthn.create', asked)),
        attestationObject: base64(isoCBOR.encode(attestation as never)),
      })
    },
    sign(asked: Asked) {
      // Kept in a variable because the signature must cover the very bytes that are sent; a second
      // call would hold another count.
      const authenticatorData = about(5)
      const clientData = client('webauthn.get', asked)
      return answer({
        clientDataJSON: base64(clientData),
        authenticatorData: base64(authenticatorData),
        signature: base64(
          sign('sha256', Buffer.concat([authenticatorData, sha256(clientData)]), pair.privateKey),
        ),
      })
    },
  }
}

type Device = ReturnType<typeof createDevice>

/** What the client library sends, without the browser's part. */
async function call(path: string, body: object, person?: Somebody) {
  // Without a person the server's general key stands in, as before anybody has signed in.
  const answer = await fetch(`${server.url}/sb/auth/v1/passkeys/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${person?.token ?? server.key}` },
    body: JSON.stringify(body),
  })
  return (await answer.json()) as Record<string, any>
}
const ask = async (kind: string, person?: Somebody) => (await call(`${kind}/options`, {}, person)) as Asked

/**
 * The default makes a new device for each call, so repeated calls register different keys.
 */
async function register(person: Somebody, device: Device = createDevice()) {
  const asked = await ask('registration', person)
  const body = { challenge_id: asked.challenge_id, credential: device.make(asked) }
  return call('registration/verify', body, person)
}
async function signIn(device: Device) {
  const asked = await ask('authentication')
  return call('authentication/verify', { challenge_id: asked.challenge_id, credential: device.sign(asked) })
}

test('a device signs in with its passkey until the passkey is deleted', async () => {
  const ann = await server.join('keyann')
  const device = createDevice()
  const made = await register(ann, device)
  expect(await signIn(device)).toMatchObject({ user: { id: ann.id }, token_type: 'bearer' })
  // The same device brings the same credential id. It ignores the list of known credentials that a
  // browser would heed, so the refusal has to come from the server.
  expect((await register(ann, device)).error_code).toBe('webauthn_credential_exists')

  const { passkey } = ann.db.auth
  await good(passkey.update({ passkeyId: made.id, friendlyName: 'Laptop' }))
  const [row] = await good(passkey.list())
  expect(row).toMatchObject({ id: made.id, friendly_name: 'Laptop', last_used_at: expect.any(String) })
  const bob = await server.join('keybob')
  // Nothing is said of a passkey that isn't one's own, so only the sign-in that follows shows that
  // it is still there.
  await bob.db.auth.passkey.delete({ passkeyId: made.id })
  expect((await signIn(device)).user.id).toBe(ann.id)
  await passkey.delete({ passkeyId: made.id })
  expect((await signIn(device)).error_code).toBe('webauthn_credential_not_found')
})

test('what a device signed serves once, in time, for whom it was asked, and on our own page', async () => {
  const [ann, bob] = await Promise.all([server.join('onceann'), server.join('oncebob')])
  const device = createDevice()
  await register(ann, device)
  // Challenge and credential come separately, so that a test can pair those that don't belong
  // together. Undefined means success.
  const use = async (asked: Asked, credential: object, kind = 'authentication', person?: Somebody) =>
    (await call(`${kind}/verify`, { challenge_id: asked.challenge_id, credential }, person)).error_code

  const first = await ask('authentication')
  const signed = device.sign(first)
  expect(await use(first, signed)).toBeUndefined()
  expect(await use(first, signed)).toBe('webauthn_challenge_not_found')
  // The challenge is new, but the signed client data still name the first one.
  expect(await use(await ask('authentication'), signed)).toBe('webauthn_verification_failed')

  const late = await ask('authentication')
  await server.advance(6 * 60_000)
  expect(await use(late, device.sign(late))).toBe('webauthn_challenge_expired')

  const anns = await ask('registration', ann)
  const key = createDevice().make(anns)
  // The challenge was kept for ann, so for bob it doesn't exist.
  expect(await use(anns, key, 'registration', bob)).toBe('webauthn_challenge_not_found')
  expect((await register(ann, createDevice('https://velmo.example.org'))).error_code).toBe(
    'webauthn_verification_failed',
  )
})

test('an account has ten, and loses them with its other devices and when access is recovered', async () => {
  const ann = await server.join('tenkeys')
  // All eleven may pass the first count, as none is stored yet. The count made again under a lock
  // has to stop the last.
  const made = await Promise.all(Array.from({ length: 11 }, () => register(ann)))
  expect(made.filter(({ id }) => id)).toHaveLength(10)
  expect(made.find(({ id }) => !id)!.error_code).toBe('too_many_passkeys')
  const count = async (who: Somebody) => (await good(who.db.auth.passkey.list())).length
  await good(ann.db.rpc('revoke_other_devices'))
  expect(await count(ann)).toBe(0)

  // A new passkey, since the count after the recovery would otherwise be zero anyway.
  await register(ann)
  const { data } = await ann.db.functions.invoke('recovery-code', { body: { regenerate: true, password } })
  await ann.db.functions.invoke('recover-access', {
    body: { velmoId: 'tenkeys', phrase: data.phrase, password: 'another horse' },
  })
  expect(await count(await server.signIn('tenkeys', 'another horse'))).toBe(0)
})

/** Until so many requests wait for somebody else's change. */
function heldUp(count: number) {
  // Counts connections to this database that wait for a lock, so a test goes on only once its
  // requests are really stuck.
  const sql = `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
  return until(async () => (await server.own(query => query(sql))).length === count)
}

test('a passkey that is being made while the other devices are signed out goes as well', async () => {
  const ann = await server.join('makingann')
  const { revoked } = await server.own(async query => {
    // This lock plays a registration that has reached its insert but not yet its commit.
    await query('select from app.people where id = $1 for update', [ann.id])
    const sql = `insert into app.passkeys (user_id, credential, public_key, signed) values ($1, 'late', '', 0)`
    await query(sql, [ann.id])
    const revoked = good(ann.db.rpc('revoke_other_devices'))
    // Makes sure that the other request has begun and waits, before the new passkey is committed.
    await heldUp(1)
    // Wrapped in an object: a bare promise would be awaited before the transaction ends, while it
    // waits for that very transaction's lock.
    return { revoked }
  })
  await revoked
  expect(await good(ann.db.auth.passkey.list())).toEqual([])
})

test('an account recovered at the same moment keeps nobody who was just coming in', async () => {
  const ann = await server.join('lateann')
  const device = createDevice()
  await register(ann, device)
  // Both challenges are fetched beforehand, so that only the last step of each meets the lock.
  const [signing, making] = [await ask('authentication'), await ask('registration', ann)]
  const { answers } = await server.own(async query => {
    // Changes the password and holds the person's row, on which all three requests then wait.
    await query("update app.people set password = 'changed' where id = $1", [ann.id])
    const answers = Promise.all([
      call('authentication/verify', { challenge_id: signing.challenge_id, credential: device.sign(signing) }),
      call(
        'registration/verify',
        { challenge_id: making.challenge_id, credential: createDevice().make(making) },
        ann,
      ),
      server.signIn('lateann').catch(({ code }) => ({ error_code: code })),
    ])
    // Sessions and passkeys go only when all three have passed their first checks, so what refuses
    // them is the look they take after the wait.
    await heldUp(3)
    await query('delete from app.sessions where user_id = $1', [ann.id])
    await query('delete from app.passkeys where user_id = $1', [ann.id])
    return { answers }
  })
  // In the order of the calls: the passkey is gone, the session is gone, and the old password no
  // longer fits.
  expect((await answers).map(answer => 'error_code' in answer && answer.error_code)).toEqual([
    'webauthn_credential_not_found',
    'session_not_found',
    'invalid_credentials',
  ])
})
