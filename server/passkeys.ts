// Passkeys: key pairs of people's devices that sign in without an access code.
import type { AuthenticationResponseJSON, RegistrationResponseJSON } from '@simplewebauthn/server'
import { type Account, type Accounts, lacksSecondStep, type Member } from './accounts'
import type { Database, Query, Row } from './database'
import { denied, noSession } from './refusal'
import type { Settings } from './server'
import type { Answer, Request } from './web'

/**
 * Counted twice: before a device is asked for a key, and again under a lock when the key is
 * stored.
 */
const MOST = 10
const LONGEST_NAME = 120

// It takes half a second to load, and few runs of a test need it.
const library = () => import('@simplewebauthn/server')

type Session = {
  me: (request: Request) => Promise<Member>
  /**
   * `holds` is a query whose returned row shows that the passkey still exists. Where the answer is
   * undefined, the sign-in ends as one with an unknown key.
   */
  begin: (
    account: Account,
    request: Request,
    holds: (query: Query) => Promise<Row[]>,
  ) => Promise<Answer | undefined>
}

/**
 * One answer for a challenge that never was, has been used or belongs to somebody else.
 */
const badChallenge = () => denied(404, 'webauthn_challenge_not_found', 'Challenge not found')
const unknownKey = () => denied(404, 'webauthn_credential_not_found', 'Credential not found')
const badSignature = () => denied(400, 'webauthn_verification_failed', 'The credential could not be verified')
const tooMany = () => denied(422, 'too_many_passkeys', `An account has at most ${MOST} passkeys`)

/**
 * The columns that people get to see of their passkeys; the credential, its public key and its
 * count stay out.
 */
const shown = 'id, friendly_name, created_at, last_used_at'

/**
 * Both making a passkey and signing in take two requests: the first stores a challenge, the second
 * uses it up and checks what the device signed. Only the row in the database links the two.
 */
export function passkeys({ own }: Database, accounts: Accounts, settings: Settings, session: Session) {
  /** The pages on which a passkey may be used; each belongs to its page's host. */
  const origins = () => [settings.url, ...settings.pages]
  const hosts = () => origins().map(origin => new URL(origin).hostname)
  // The header only chooses among the known pages. A request with no origin, or another one, gets
  // the host of the main address.
  const hostOf = ({ headers }: Request) =>
    new URL(origins().find(origin => origin === headers.origin) ?? settings.url).hostname

  // A null person marks a challenge for signing in, when nobody is known yet. The id goes out
  // beside the options, because the device's answer must name it.
  async function ask(person: string | null, options: { challenge: string }): Promise<Answer> {
    const sql = 'insert into app.passkey_challenges (user_id, challenge) values ($1, $2) returning id'
    const [made] = await own(query => query(sql, [person, options.challenge]))
    return { status: 200, json: { challenge_id: made!.id, options } }
  }

  /** What was asked of this person, or of whoever signs in; it serves once. */
  async function answered(person: string | null, id: unknown): Promise<string> {
    // Deleting and reading are one statement, so of two requests with the same id only one gets
    // the challenge, and an expired one goes too. `is not distinct from` lets null match null,
    // which `=` would not. The id is compared as text, so a malformed one finds nothing instead of
    // failing as a cast.
    const sql = `delete from app.passkey_challenges where id::text = $1 and user_id is not distinct from $2
      returning challenge, ends_at > app.now() as lives`
    const [asked] = await own(query => query(sql, [String(id), person]))
    if (!asked) throw badChallenge()
    if (!asked.lives) throw denied(422, 'webauthn_challenge_expired', 'Challenge has expired')
    return asked.challenge
  }

  // Takes the caller's `query`, so that the count can run inside the transaction that holds the
  // lock.
  const listed = (query: Query, person: string) =>
    query('select credential, transports from app.passkeys where user_id = $1', [person])

  async function beginNew(account: Member, request: Request): Promise<Answer> {
    // Spares the device a key that would be refused. It decides nothing for good, as others may be
    // stored before this one is finished.
    const known = await own(query => listed(query, account.id))
    if (known.length >= MOST) throw tooMany()
    const { generateRegistrationOptions } = await library()
    const options = await generateRegistrationOptions({
      rpName: 'Velmo',
      rpID: hostOf(request),
      userID: new TextEncoder().encode(account.id),
      userName: account.velmo_id,
      userDisplayName: account.velmo_id,
      excludeCredentials: known.map(({ credential: id, transports }) => ({ id, transports })),
      authenticatorSelection: { residentKey: 'required', userVerification: 'required' },
    })
    return ask(account.id, options)
  }

  async function endNew(account: Member, request: Request): Promise<Answer> {
    const { challenge_id: asked, credential } = ((await request.json()) ?? {}) as Row
    // Used up before the check, so a failed attempt needs a new challenge.
    const expectedChallenge = await answered(account.id, asked)
    const { verifyRegistrationResponse } = await library()
    // The library throws where challenge, origin or host don't fit, or the answer is malformed;
    // all of it becomes one refusal.
    const { registrationInfo } = await verifyRegistrationResponse({
      response: credential as RegistrationResponseJSON,
      expectedChallenge,
      expectedOrigin: origins(),
      expectedRPID: hosts(),
    }).catch(() => {
      throw badSignature()
    })
    if (!registrationInfo) throw badSignature()
    const { id, publicKey, counter, transports = [] } = registrationInfo.credential
    // The order matters: first the lock on the person, then the session, then the count. Counted
    // before the lock, two requests that both saw nine would store an eleventh passkey.
    const made = await own(async query => {
      // Of several made at once, none may pass the limit.
      await query('select from app.people where id = $1 for update', [account.id])
      // Who ended this session meanwhile may have taken the passkeys: it leaves none behind.
      const lives = 'select id from app.sessions where id = $1 for share'
      // The shared lock keeps the session's row from being deleted until the passkey is committed.
      if (!(await query(lives, [request.person().session])).length) throw noSession()
      if ((await listed(query, account.id)).length >= MOST) throw tooMany()
      // A credential that is there already, with whichever account, gives no row instead of an
      // error, and the check below turns that into a refusal.
      const sql = `insert into app.passkeys (user_id, credential, public_key, signed, transports)
        values ($1, $2, $3, $4, $5) on conflict (credential) do nothing returning ${shown}`
      return (await query(sql, [account.id, id, Buffer.from(publicKey), counter, transports]))[0]
    })
    if (!made) throw denied(422, 'webauthn_credential_exists', 'The credential is registered already')
    return { status: 200, json: made }
  }

  async function beginSignIn(request: Request): Promise<Answer> {
    await accounts.waitAmong('passkey_sign_ins', request.address)
    const { generateAuthenticationOptions } = await library()
    // Names no credentials, as the account is still unknown: the device offers what it holds. That
    // is why registration requires a resident key.
    const options = await generateAuthenticationOptions({
      rpID: hostOf(request),
      userVerification: 'required',
    })
    return ask(null, options)
  }

  async function endSignIn(request: Request): Promise<Answer> {
    const { challenge_id: asked, credential } = ((await request.json()) ?? {}) as Row
    // Null finds only challenges for signing in; one given for a registration doesn't count here.
    const expectedChallenge = await answered(null, asked)
    const find = 'select id, user_id, public_key, signed, transports from app.passkeys where credential = $1'
    // The device names its credential, and the account follows from the row found. A missing
    // credential becomes the text "undefined" and finds nothing.
    const [key] = await own(query => query(find, [String(credential?.id)]))
    if (!key) throw unknownKey()
    const { verifyAuthenticationResponse } = await library()
    const { verified, authenticationInfo } = await verifyAuthenticationResponse({
      response: credential as AuthenticationResponseJSON,
      expectedChallenge,
      expectedOrigin: origins(),
      expectedRPID: hosts(),
      credential: {
        id: credential.id,
        publicKey: new Uint8Array(key.public_key),
        counter: Number(key.signed),
        transports: key.transports,
      },
    }).catch(() => {
      throw badSignature()
    })
    if (!verified) throw badSignature()
    // Not run here but handed to `begin`. It returns the id, so an empty result tells that the
    // passkey was deleted after it was read above.
    const used = 'update app.passkeys set signed = $2, last_used_at = app.now() where id = $1 returning id'
    const account = await accounts.byId(key.user_id)
    const begun =
      account &&
      (await session.begin(account, request, query => query(used, [key.id, authenticationInfo.newCounter])))
    // Covers an account that is gone as well as a session that was not begun.
    if (!begun) throw unknownKey()
    return begun
  }

  async function rename(account: Member, request: Request, id: string): Promise<Answer> {
    const { friendly_name: name } = ((await request.json()) ?? {}) as Row
    // The length is that of a JavaScript string, so many an emoji counts as two. An empty name
    // passes.
    if (typeof name !== 'string' || name.length > LONGEST_NAME)
      throw denied(400, 'validation_failed', `A name has at most ${LONGEST_NAME} characters`)
    // The person is part of the condition, so somebody else's passkey is simply not found.
    const sql = `update app.passkeys set friendly_name = $3 where user_id = $1 and id::text = $2 returning ${shown}`
    const [named] = await own(query => query(sql, [account.id, id, name]))
    if (!named) throw unknownKey()
    return { status: 200, json: named }
  }

  async function remove({ id: person }: Member, id: string): Promise<Answer> {
    // Deleting what is not there, or not one's own, changes nothing and gets the same 204, unlike
    // renaming.
    await own(query => query('delete from app.passkeys where user_id = $1 and id::text = $2', [person, id]))
    return { status: 204 }
  }

  async function list({ id }: Member): Promise<Answer> {
    const sql = `select ${shown} from app.passkeys where user_id = $1 order by created_at desc`
    return { status: 200, json: await own(query => query(sql, [id])) }
  }

  return async (path: string, request: Request): Promise<Answer> => {
    // The path begins with a slash, so the piece before it is skipped: a POST to
    // `/registration/verify` becomes "POST registration verify". Missing pieces are empty, which
    // leaves the two spaces in the route of the list.
    const [, first = '', second = ''] = path.split('/')
    const route = `${request.method} ${first} ${second}`
    // The sign-in routes come before `me`, because whoever calls them has no session yet.
    if (route === 'POST authentication options') return beginSignIn(request)
    if (route === 'POST authentication verify') return endSignIn(request)
    const account = await session.me(request)
    // Listing and renaming stand before the check of the second step, so they work without it;
    // whatever adds or removes a key must stay below.
    if (route === 'GET  ') return list(account)
    if (request.method === 'PATCH') return rename(account, request, first)
    // Whoever has only the access code could otherwise make a key of their own, or take away the owner's.
    if (lacksSecondStep(account)) throw denied(403, 'insufficient_aal', 'AAL2 session is required')
    if (route === 'POST registration options') return beginNew(account, request)
    if (route === 'POST registration verify') return endNew(account, request)
    if (request.method === 'DELETE') return remove(account, first)
    throw denied(404, 'not_found', 'Not found')
  }
}
