// Sign-in, sessions, passwords and the recovery phrase.
import { randomInt } from 'node:crypto'
import type { Database, Person, Query, Row } from './database'
import { hashSecret, isSecret } from './passwords'
import { notSignedIn, Refusal } from './refusal'
import type { Settings } from './server'
import { nowInSeconds, type Tokens } from './tokens'
import type { Answer, Request } from './web'
import { newPhrase, plainPhrase } from './words'

const avatarColors = ['#1B6EF3', '#12B0A0', '#E0603C', '#8B5CF6', '#E5397C', '#F0A22E', '#2AA5E0', '#3BA55C']

type Account = { id: string; velmo_id: string; password: string; recovery: string | null; created_at: string }

const ok = (json: unknown): Answer => ({ status: 200, json })

/** The sign-in component's own form of a refusal. */
const denied = (status: number, error_code: string, msg: string) =>
  new Refusal(status, { code: status, error_code, msg })

const hurried = () => denied(429, 'over_request_rate_limit', 'Request rate limit reached')

/** The edge functions' form: unknown codes are shown through `error`. */
const refused = (code: string, status = 400) => new Refusal(status, { code, error: code })

/** What a function says when it fails on the server's side. */
const failures: Record<string, string> = {
  'register-id': 'create_failed',
  'recover-access': 'recovery_failed',
  'delete-account': 'delete_failed',
}

const goodPassword = (password: unknown): password is string =>
  typeof password === 'string' && password.length >= 8 && password.length <= 128

function deviceKind(agent = '') {
  const kinds: [RegExp, string][] = [
    [/iPhone/, 'iphone'],
    [/iPad/, 'ipad'],
    [/Android/, 'android'],
    [/(Electron|Velmo)\/.*/, 'desktop'],
    [/Mozilla/, 'web'],
  ]
  const kind = kinds.find(([form]) => form.test(agent))?.[1] ?? 'unknown'
  if (kind !== 'desktop') return kind
  return /Mac OS X/.test(agent)
    ? 'mac'
    : /Windows/.test(agent)
      ? 'windows'
      : /Linux/.test(agent)
        ? 'linux'
        : kind
}

export function accounts(database: Database, tokens: Tokens, settings: Settings) {
  const { own } = database
  const address = ({ velmo_id }: Account) => `${velmo_id}@${settings.accountsDomain}`

  /** Counts before it answers, so that tries made at once don't pass together. */
  const mayTry = (query: Query, name: string, subject: string) =>
    query<{ ok: boolean }>('select app.may_try($1, $2) as ok', [name, subject]).then(([row]) => row!.ok)

  const forgetTries = (query: Query, name: string, subject: string) =>
    query('delete from app.tries where name = $1 and subject = $2', [name, subject])

  async function findAccount(
    query: Query,
    by: { id?: string; velmoId?: string },
  ): Promise<Account | undefined> {
    const [account] = await query<Account>(
      'select id, velmo_id, password, recovery, created_at from app.people where (id = $1 or velmo_id = $2) and not is_bot',
      [by.id ?? null, by.velmoId ?? null],
    )
    return account
  }

  const userOf = (account: Account) => ({
    id: account.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: address(account),
    created_at: account.created_at,
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: {},
    identities: [],
    factors: [],
  })

  // Derived from the session and its number, so none is stored and a lost answer can be given again.
  const refreshToken = (session: string, number: number) =>
    `${session}.${number}.${tokens.mac(`refresh ${session} ${number}`)}`

  function sessionOf(account: Account, session: string, number: number) {
    const expires_at = nowInSeconds() + settings.tokenSeconds
    const claims = {
      sub: account.id,
      role: 'authenticated',
      session_id: session,
      aal: 'aal1',
      exp: expires_at,
    }
    return ok({
      access_token: tokens.sign({ ...claims, aud: 'authenticated', iat: nowInSeconds() }),
      token_type: 'bearer',
      expires_in: settings.tokenSeconds,
      expires_at,
      refresh_token: refreshToken(session, number),
      user: userOf(account),
    })
  }

  async function signIn(request: Request): Promise<Answer> {
    const { email, password } = ((await request.json()) ?? {}) as Row
    const [velmoId = '', domain] = String(email ?? '')
      .trim()
      .toLowerCase()
      .split('@')
    const known = domain === settings.accountsDomain.toLowerCase() ? velmoId : ''
    if (!(await own(query => mayTry(query, 'sign_ins', velmoId)))) throw hurried()
    const account = await own(query => findAccount(query, { velmoId: known }))
    if (!(await isSecret(password, account?.password)) || !account) {
      throw denied(400, 'invalid_credentials', 'Invalid login credentials')
    }
    const [session] = await own(async query => {
      await forgetTries(query, 'sign_ins', velmoId)
      return query('insert into app.sessions (user_id, device) values ($1, $2) returning id', [
        account.id,
        deviceKind(request.headers['user-agent']),
      ])
    })
    return sessionOf(account, session!.id, 0)
  }

  /**
   * The newest token moves the session on. The one before gives the newest again, since its answer may have been
   * lost. An older one was copied: the session ends.
   */
  async function refresh(request: Request): Promise<Answer> {
    const given = String((((await request.json()) ?? {}) as Row).refresh_token ?? '')
    const [id = '', number = ''] = given.split('.')
    const unknown = denied(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
    if (!/^[0-9a-f-]{36}$/.test(id) || !tokens.same(given, refreshToken(id, Number(number)))) throw unknown
    const answer = await own(async query => {
      const [session] = await query('select * from app.sessions where id = $1 for update', [id])
      if (!session) return null
      if (Number(number) < session.refreshes - 1) {
        await query('delete from app.sessions where id = $1', [id])
        return null
      }
      const next = Number(number) + 1
      await query('update app.sessions set refreshes = $2, seen_at = app.now() where id = $1', [id, next])
      return sessionOf((await findAccount(query, { id: session.user_id }))!, id, next)
    })
    if (!answer) throw unknown
    return answer
  }

  async function changePassword(request: Request): Promise<Answer> {
    const person = request.person()
    const { password, current_password: current } = ((await request.json()) ?? {}) as Row
    const account = await myAccount(person)
    if (password === undefined) return ok(userOf(account))
    if (!current) throw denied(400, 'current_password_required', 'Current password required')
    if (!(await own(query => mayTry(query, 'passwords', person.id)))) throw hurried()
    if (!(await isSecret(current, account.password))) {
      throw denied(400, 'current_password_invalid', 'Current password is wrong')
    }
    if (password === current)
      throw denied(422, 'same_password', 'New password should be different from the old one')
    if (!goodPassword(password)) throw denied(422, 'weak_password', 'Password should be 8 to 128 characters')
    const hash = await hashSecret(password)
    await own(async query => {
      await forgetTries(query, 'passwords', person.id)
      await query('update app.people set password = $2 where id = $1', [person.id, hash])
    })
    return ok(userOf(account))
  }

  async function myAccount(person: Person): Promise<Account> {
    const account = await own(async query => {
      const [session] = await query('select 1 from app.sessions where id = $1 and user_id = $2', [
        person.session,
        person.id,
      ])
      return session && findAccount(query, person)
    })
    if (!account)
      throw denied(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
    return account
  }

  async function signOut(request: Request): Promise<Answer> {
    const { id, session } = request.person()
    const others = { local: 'id = $2', others: 'id <> $2', global: 'true' }[
      request.query.get('scope') ?? 'global'
    ]
    if (!others) throw denied(400, 'validation_failed', 'Unknown scope')
    await own(query =>
      query(`delete from app.sessions where user_id = $1 and $2::uuid is not null and ${others}`, [
        id,
        session,
      ]),
    )
    return { status: 204 }
  }

  /** The answer to what needs the password again, whatever the session says. */
  async function confirm(person: Person, account: Account, password: unknown) {
    if (!password) throw refused('password_needed', 403)
    if (!(await own(query => mayTry(query, 'passwords', person.id)))) throw refused('too_many', 429)
    if (!(await isSecret(password, account.password))) throw refused('password_wrong', 403)
    await own(query => forgetTries(query, 'passwords', person.id))
  }

  async function signedIn(request: Request): Promise<{ person: Person; account: Account }> {
    const person = request.person()
    const account = await myAccount(person).catch(() => undefined)
    if (!account) throw notSignedIn()
    return { person, account }
  }

  const functions: Record<string, (request: Request, body: Row) => Promise<Answer>> = {
    async 'register-id'(_, { velmoId, password, displayName }) {
      if (typeof velmoId !== 'string' || typeof displayName !== 'string') throw refused('bad_request')
      if (!goodPassword(password)) throw refused('password_length')
      const name = displayName.trim()
      if (name.length < 2 || name.length > 48) throw refused('name_length')
      const [id] = await own(query =>
        query(
          `select app.good_id($1) as good, exists (select from app.reserved_ids where velmo_id = $1) as reserved,
            exists (select from app.people where velmo_id = $1) as taken`,
          [velmoId],
        ),
      )
      if (!id!.good) throw refused('id_invalid')
      if (id!.reserved) throw refused('id_reserved', 409)
      if (id!.taken) throw refused('id_taken', 409)
      if (!(await own(query => mayTry(query, 'sign_ups', 'all')))) throw refused('too_many', 429)
      const hash = await hashSecret(password)
      const made = await own(query =>
        query(
          `insert into app.people (velmo_id, password, display_name, avatar_color) values ($1, $2, $3, $4)
          on conflict (velmo_id) do nothing returning id`,
          [velmoId, hash, name, avatarColors[randomInt(avatarColors.length)]],
        ),
      )
      if (!made.length) throw refused('id_taken', 409)
      return ok({})
    },

    async 'recovery-code'(request, { regenerate, password }) {
      const { person, account } = await signedIn(request)
      if (account.recovery && regenerate !== true) return ok({ exists: true })
      const [state] = await own(query =>
        query(
          `select s.started_at > app.now() - interval '10 minutes' as fresh,
            p.recovery_at > app.now() - interval '1 day' as recent
          from app.sessions s join app.people p on p.id = s.user_id where s.id = $1`,
          [person.session],
        ),
      )
      if (account.recovery || !state!.fresh || password) await confirm(person, account, password)
      if (state!.recent) throw refused('phrase_too_soon', 409)
      const phrase = newPhrase()
      const hash = await hashSecret(phrase)
      const issued = await own(async query => {
        const changed = await query(
          `update app.people set recovery = $2, recovery_at = app.now()
          where id = $1 and recovery is not distinct from $3 returning id`,
          [person.id, hash, account.recovery],
        )
        if (account.recovery) {
          await query('delete from app.sessions where user_id = $1 and id <> $2', [person.id, person.session])
        }
        return changed.length > 0
      })
      if (!issued) throw refused('phrase_too_soon', 409)
      return ok({ phrase, othersSignedOut: Boolean(account.recovery) })
    },

    async 'recover-access'(_, { velmoId, phrase, password }) {
      if (typeof velmoId !== 'string') throw refused('bad_request')
      if (!goodPassword(password)) throw refused('password_length')
      if (!(await own(query => mayTry(query, 'recoveries', velmoId)))) throw refused('too_many', 429)
      const account = await own(query => findAccount(query, { velmoId }))
      if (!(await isSecret(plainPhrase(phrase), account?.recovery)) || !account)
        throw refused('recovery_refused')
      const hash = await hashSecret(password)
      await own(async query => {
        await forgetTries(query, 'recoveries', velmoId)
        await query('update app.people set password = $2 where id = $1', [account.id, hash])
        await query('delete from app.sessions where user_id = $1', [account.id])
      })
      return ok({})
    },

    async 'delete-account'(request, { password }) {
      const { person, account } = await signedIn(request)
      await confirm(person, account, password)
      await own(query => query('select app.delete_account($1)', [person.id]))
      return ok({})
    },

    async 'link-preview'(request, { url }) {
      const person = request.person()
      const [preview] = await database.as(person, query =>
        query('select to_json(p) as row from link_previews p where url = $1 and not failed', [String(url)]),
      )
      return ok({ preview: preview?.row ?? null })
    },
  }

  return {
    async auth(path: string, request: Request): Promise<Answer> {
      const { method } = request
      if (path === 'health') return ok({ name: 'Velmo', version: '1' })
      if (path === 'token' && method === 'POST') {
        const kind = request.query.get('grant_type')
        if (kind === 'password') return signIn(request)
        if (kind === 'refresh_token') return refresh(request)
      }
      if (path === 'user' && method === 'GET') return ok(userOf(await myAccount(request.person())))
      if (path === 'user' && method === 'PUT') return changePassword(request)
      if (path === 'logout' && method === 'POST') return signOut(request)
      throw denied(404, 'not_found', 'Not found')
    },

    async call(name: string, request: Request): Promise<Answer> {
      if (!Object.hasOwn(functions, name)) throw refused('not_found', 404)
      const body = await request.json().catch(() => null)
      if (body === null || (body !== undefined && typeof body !== 'object')) throw refused('bad_request')
      try {
        return await functions[name]!(request, (body ?? {}) as Row)
      } catch (error) {
        const code = failures[name]
        if (!code || error instanceof Refusal) throw error
        console.error(error)
        throw refused(code, 500)
      }
    },
  }
}
