// Signing in and out, refreshing tokens, changing the password.
import {
  type Account,
  type Accounts,
  goodPassword,
  isVelmoId,
  lacksSecondStep,
  type Member,
} from './accounts'
import type { Database, Query, Row } from './database'
import { factors } from './factors'
import { passkeys } from './passkeys'
import { hashSecret, isSecret } from './passwords'
import { banned, denied, hurried, noSession } from './refusal'
import type { Settings } from './server'
import { nowInSeconds, type Tokens } from './tokens'
import type { Answer, Request } from './web'

/**
 * The first form that fits wins, so the order matters. An iPhone also says `Mac OS X`, Android
 * says `Linux`, and nearly all of them say `Mozilla`, so `web` must stay last or it would swallow
 * the rest.
 */
const agents: [form: RegExp, kind: string][] = [
  [/iPhone/, 'iphone'],
  [/iPad/, 'ipad'],
  [/Android/, 'android'],
  [/Mac OS X.*(Electron|Velmo)\//, 'mac'],
  [/Windows.*(Electron|Velmo)\//, 'windows'],
  [/Linux.*(Electron|Velmo)\//, 'linux'],
  [/Mozilla/, 'web'],
]
/** No browser says so much. A header may be a thousand times as long, and would be read for minutes. */
const LONGEST_AGENT = 1000
/**
 * A missing header and one that fits no form both give `unknown`.
 */
const deviceKind = (agent = '') =>
  agents.find(([form]) => form.test(agent.slice(0, LONGEST_AGENT)))?.[1] ?? 'unknown'

/**
 * Builds the one function that answers every request here. The helpers inside share the database,
 * accounts and tokens through this closure, and `me`, `begin` and `afterSecondStep` are lent to
 * the passkeys and second factors, so that sessions take the same form whichever way they begin.
 */
export function signIn(database: Database, accounts: Accounts, tokens: Tokens, settings: Settings) {
  const { own } = database
  const userOf = ({ id, velmo_id, created_at, factors }: Account) => ({
    id,
    aud: 'authenticated',
    role: 'authenticated',
    email: `${velmo_id}@${settings.accountsDomain}`,
    created_at,
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: {},
    identities: [],
    factors,
  })

  // Derived from the session and its number, so none is stored and a lost answer can be given again.
  const refreshToken = (session: string, number: number) =>
    `${session}.${number}.${tokens.mac(`refresh ${session} ${number}`)}`

  // The number goes into the refresh token only; the access token names just the session. With
  // `tokenSeconds` 3600 and `iat` 1000, `exp` and `expires_at` are 4600. An account that comes
  // without `aal2` counts as `aal1`.
  function sessionOf(account: Account & Partial<Member>, session: string, number: number): Answer {
    const iat = nowInSeconds()
    const exp = iat + settings.tokenSeconds
    const role = 'authenticated'
    const aal = account.aal2 ? 'aal2' : 'aal1'
    const claims = { sub: account.id, aud: role, role, session_id: session, aal, iat, exp }
    const json = {
      access_token: tokens.sign(claims),
      token_type: 'bearer',
      expires_in: settings.tokenSeconds,
      expires_at: exp,
      refresh_token: refreshToken(session, number),
      user: userOf(account),
    }
    return { status: 200, json }
  }

  /**
   * `holds` looks again at what lets the person in, and finds a row while it does. Whoever takes it away ends the
   * sessions as well: none may begin behind them.
   */
  async function begin(account: Account, request: Request, holds: (query: Query) => Promise<Row[]>) {
    const device = deviceKind(request.headers['user-agent'])
    // The order counts. The share lock comes first, so a password change to this person's row
    // either waits until the session is stored or is already there for `holds` to see. Asking
    // `holds` before the lock would leave a gap between the two.
    const session = await own(async query => {
      await query('select from app.people where id = $1 for share', [account.id])
      if (!(await holds(query)).length) return
      const [ban] = await query('select app.banned($1) as holds', [account.id])
      // A ban is thrown, while a failed `holds` only gives undefined: callers can then word that
      // refusal themselves.
      if (ban!.holds) throw banned()
      const sql = 'insert into app.sessions (user_id, device) values ($1, $2) returning id'
      return (await query(sql, [account.id, device]))[0]
    })
    // A new session starts at number 0, so its first refresh token reads `<session>.0.<mac>`.
    return session && sessionOf(account, session.id, 0)
  }

  async function byPassword(request: Request): Promise<Answer> {
    const { email, password } = ((await request.json()) ?? {}) as Row
    const [velmoId = '', domain] = String(email ?? '')
      .trim()
      .toLowerCase()
      .split('@')
    // One refusal serves a malformed ID, another domain, an unknown person and a wrong password,
    // so the answer doesn't tell which it was.
    const unknown = denied(400, 'invalid_credentials', 'Invalid login credentials')
    if (!isVelmoId(velmoId)) throw unknown
    // Asked before the password is checked, so a hurried guesser is turned away without that work.
    if (!(await accounts.mayGuess('sign_ins', velmoId, request.address))) throw hurried()
    const account = domain === settings.accountsDomain ? await accounts.byVelmoId(velmoId) : undefined
    // The check also runs when no account was found, with undefined for the stored password;
    // `!account` then refuses whatever it said.
    if (!(await isSecret(password, account?.password, request.address)) || !account) throw unknown
    await accounts.guessed('sign_ins', velmoId, request.address)
    // Compares the stored hash with the one just checked. If the password was changed in between,
    // no row is found and no session begins.
    const sql = 'select id from app.people where id = $1 and password = $2'
    const session = await begin(account, request, query => query(sql, [account.id, account.password]))
    if (!session) throw unknown
    return session
  }

  /**
   * The newest token moves the session on. The one before gives the newest again, since its answer may have been
   * lost. An older one was copied: the session ends.
   */
  async function byRefresh(request: Request): Promise<Answer> {
    const given = String((((await request.json()) ?? {}) as Row).refresh_token ?? '')
    const [id = '', number = ''] = given.split('.')
    const unknown = denied(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
    // The token is made anew from its own session and number and must equal the given one as a
    // whole. `01` is read as 1 and written as `1`, so it doesn't match, and neither does a number
    // that is no number.
    if (!/^[0-9a-f-]{36}$/.test(id) || !tokens.same(given, refreshToken(id, Number(number)))) throw unknown
    const next = Number(number) + 1
    const person = await own(async query => {
      // Asked before the session is looked up, so whoever was banned hears of the ban and not of
      // an unknown token.
      const [ban] = await query('select app.ended_by_ban($1) as holds', [id])
      if (ban!.holds) throw banned()
      // The lock puts refreshes of one session in a row. If two come with token 5 while
      // `refreshes` is 5, the first sets 6; the second then reads 6, finds 5 is not below 5, and
      // gets token 6 as well.
      const [session] = await query('select user_id, refreshes from app.sessions where id = $1 for update', [
        id,
      ])
      // With `refreshes` at 5, token 5 leads to 6 and token 4 gives 5 again, but token 3 is below
      // 4 and ends the session.
      if (session && Number(number) < session.refreshes - 1) {
        await query('delete from app.sessions where id = $1', [id])
        return null
      }
      // For the token before the newest this writes the number that is already there. Without a
      // session it changes no row, and the undefined returned below becomes the refusal.
      await query('update app.sessions set refreshes = $2, seen_at = app.now() where id = $1', [id, next])
      return session && { id: session.user_id as string, session: id }
    })
    const account = person && (await accounts.signedIn(person))
    if (!account) throw unknown
    return sessionOf(account, id, next)
  }

  // Looks the account up for each request, so a valid access token alone isn't enough: without a
  // signed-in account behind it the request is refused.
  async function me(request: Request): Promise<Member> {
    const account = await accounts.signedIn(request.person())
    if (account) return account
    throw noSession()
  }

  async function changePassword(request: Request): Promise<Answer> {
    const account = await me(request)
    const { password, current_password: current } = ((await request.json()) ?? {}) as Row
    // A body without a password changes nothing and just gets the user back.
    if (password === undefined) return { status: 200, json: userOf(account) }
    if (lacksSecondStep(account)) throw denied(403, 'insufficient_aal', 'AAL2 session is required')
    if (!current) throw denied(400, 'current_password_required', 'Current password required')
    // The try is asked for before the current password is checked, and the tries are forgotten
    // once it proves right, even if the new password is then refused.
    if (!(await accounts.mayTry('passwords', account.id))) throw hurried()
    if (!(await isSecret(current, account.password, request.address))) {
      throw denied(400, 'current_password_invalid', 'Current password is wrong')
    }
    await accounts.forgetTries('passwords', account.id)
    // Both are plain text here, and `current` has just been proved, so no second hash check is
    // needed.
    if (password === current) {
      throw denied(422, 'same_password', 'New password should be different from the old password')
    }
    if (!goodPassword(password)) throw denied(422, 'weak_password', 'Password should be 8 to 128 characters')
    const hash = await hashSecret(password, request.address)
    await own(query => query('update app.people set password = $2 where id = $1', [account.id, hash]))
    return { status: 200, json: userOf(account) }
  }

  // A device that was signed out holds its token for a while: with that it ends nobody's session.
  const ended: Record<string, string> = {
    local: 's.id = alive.id',
    others: 's.id <> alive.id',
    global: 'true',
  }

  async function signOut(request: Request): Promise<Answer> {
    const { id, session } = request.person()
    const scope = request.query.get('scope') ?? 'global'
    // The scope picks a piece of SQL that is put into the statement as it is, so nothing but the
    // three keys may pass. `hasOwn` also keeps out inherited names such as `toString`.
    if (!Object.hasOwn(ended, scope)) throw denied(400, 'validation_failed', 'Unknown scope')
    // From session A, with B and C open too, `local` ends A, `others` ends B and C, and `global`
    // ends all three. If A itself is gone, `alive` has no row and nothing is deleted, though the
    // answer is still 204.
    const sql = `delete from app.sessions s using app.sessions alive
      where alive.id = $2 and alive.user_id = $1 and s.user_id = $1 and ${ended[scope]}`
    await own(query => query(sql, [id, session]))
    return { status: 204 }
  }

  // Keys are the method, the path and, where the query has one, the `grant_type`: `POST
  // token?grant_type=password` becomes `POST token password`.
  const routes: Record<string, (request: Request) => Promise<Answer>> = {
    'GET health': async () => ({ status: 200, json: { name: 'Velmo' } }),
    'POST token password': byPassword,
    'POST token refresh_token': byRefresh,
    'GET user': async request => ({ status: 200, json: userOf(await me(request)) }),
    'PUT user': changePassword,
    'POST logout': signOut,
  }

  /** The second step makes the session a new one in all but its name. */
  async function afterSecondStep(request: Request): Promise<Answer> {
    const { session } = request.person()
    // Raising the number makes the newest refresh token the one before. From 3 it goes to 4, and
    // the answer carries token 4.
    const sql =
      'update app.sessions set aal2 = true, refreshes = refreshes + 1 where id = $1 returning refreshes'
    const [moved] = await own(query => query(sql, [session]))
    // `me` must come after the update, or the new access token would still say `aal1`.
    return sessionOf(await me(request), session, moved?.refreshes)
  }
  const areas: Record<string, (path: string, request: Request) => Promise<Answer>> = {
    factors: factors(database, accounts, tokens, { me, afterSecondStep }),
    passkeys: passkeys(database, accounts, settings, { me, begin }),
  }

  return (path: string, request: Request): Promise<Answer> => {
    // The first part of the path chooses an area, which gets the whole path and does its own
    // routing; anything else must match a route exactly.
    const area = path.split('/')[0]!
    if (Object.hasOwn(areas, area)) return areas[area]!(path, request)
    const kind = request.query.get('grant_type')
    const route = `${request.method} ${path}${kind ? ` ${kind}` : ''}`
    if (!Object.hasOwn(routes, route)) throw denied(404, 'not_found', 'Not found')
    return routes[route]!(request)
  }
}
