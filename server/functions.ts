// The functions that the interface calls by name: making, recovering and deleting accounts.
import { randomInt } from 'node:crypto'
import { type Account, type Accounts, goodPassword, isVelmoId } from './accounts'
import type { Database, Row } from './database'
import { hashSecret, isSecret } from './passwords'
import { notSignedIn, Refusal, refused } from './refusal'
import type { Answer, Request } from './web'
import { newPhrase, plainPhrase } from './words'

export const avatarColors = [
  '#1B6EF3',
  '#12B0A0',
  '#E0603C',
  '#8B5CF6',
  '#E5397C',
  '#F0A22E',
  '#2AA5E0',
  '#3BA55C',
]

/** What a function says when it fails on the server's side. */
const failures: Record<string, string> = {
  'register-id': 'create_failed',
  'recover-access': 'recovery_failed',
  'delete-account': 'delete_failed',
}

type Work = (request: Request, body: Row) => Promise<unknown>

/** `others`: those that have a file of their own, by name. */
export function functions(database: Database, accounts: Accounts, others: Record<string, Work>) {
  const { own } = database

  // Turns the request's session into an account or throws, so what follows it can count on having
  // one.
  async function me(request: Request): Promise<Account> {
    const account = await accounts.signedIn(request.person())
    if (!account) throw notSignedIn()
    return account
  }

  /** Some things need the password again, whatever the session says. */
  async function confirm(account: Account, password: unknown, { address }: Request) {
    // A missing password is answered before the tries are consulted; a right one clears them at
    // the end.
    if (!password) throw refused('password_needed', 403)
    if (!(await accounts.mayTry('passwords', account.id))) throw refused('too_many', 429)
    if (!(await isSecret(password, account.password, address))) throw refused('password_wrong', 403)
    await accounts.forgetTries('passwords', account.id)
  }

  // The functions below come after the spread, so they win over one of the same name in `others`.
  const all: Record<string, Work> = {
    ...others,

    async 'register-id'({ address }, { velmoId, password, displayName }) {
      if (typeof velmoId !== 'string' || typeof displayName !== 'string') throw refused('bad_request')
      if (!goodPassword(password)) throw refused('password_length')
      const name = displayName.trim()
      // Measured after trimming and in UTF-16 units: a single emoji of two units passes here, and
      // whether the name can be seen is left to the query below.
      if (name.length < 2 || name.length > 48) throw refused('name_length')
      const sql = `select app.good_id($1) as good, app.can_be_seen($2) as seen,
        exists (select from app.reserved_ids where velmo_id = $1) as reserved,
        exists (select from app.people where velmo_id = $1) as taken`
      // One query answers all four questions; the order of the checks decides which refusal is
      // told when several apply.
      const [id] = await own(query => query(sql, [velmoId, name]))
      if (!id!.seen) throw refused('name_length')
      if (!id!.good) throw refused('id_invalid')
      if (id!.reserved) throw refused('id_reserved', 409)
      if (id!.taken) throw refused('id_taken', 409)
      // Comes after the cheap checks and before the hashing, so a request that was refused above
      // does not wait here.
      await accounts.waitAmong('sign_ups', address)
      const values = [
        velmoId,
        await hashSecret(password, address),
        name,
        avatarColors[randomInt(avatarColors.length)],
      ]
      const insert = `insert into app.people (velmo_id, password, display_name, avatar_color)
        values ($1, $2, $3, $4) on conflict (velmo_id) do nothing returning id`
      // Two sign-ups may both have found the id free. The insert then gives no row to the later
      // one, which hears `id_taken` instead of failing on the conflict.
      const [made] = await own(query => query(insert, values))
      if (!made) throw refused('id_taken', 409)
      return {}
    },

    async 'recovery-code'(request, { regenerate, password }) {
      const account = await me(request)
      const { session } = request.person()
      const replaces = Boolean(account.recovery)
      // Without an explicit wish to replace it, an existing phrase is only reported; nothing
      // changes and no password is asked.
      if (replaces && regenerate !== true) return { exists: true }
      // The words of a first issue may have been lost on their way: then nobody has ever seen them.
      const sql = `select s.started_at > app.now() - interval '10 minutes' as fresh,
          p.recovery_at > app.now() - interval '1 day' and
            (p.recovery_session is distinct from s.id or p.recovery_at < app.now() - interval '10 minutes') as recent
        from app.sessions s join app.people p on p.id = s.user_id where s.id = $1`
      // `recent` blocks a new phrase for a day after the last one, except for the session that got
      // the first issue, within ten minutes of it. After 5 minutes that session may ask again,
      // after 12 it may not. An account that never had a phrase has no `recovery_at`, so the
      // result is null and blocks nothing.
      const [state] = await own(query => query(sql, [session]))
      // The password is skipped only for a first phrase in a session younger than ten minutes, and
      // even then one that was sent is checked. A session that is not found counts as not fresh.
      if (replaces || !state?.fresh || password) await confirm(account, password, request)
      if (state?.recent) throw refused('phrase_too_soon', 409)
      const phrase = newPhrase()
      const hash = await hashSecret(plainPhrase(phrase), request.address)
      const issued = await own(async query => {
        // Of two requests at a time only one may show its words.
        const update = `update app.people set recovery = $2, recovery_at = app.now(), recovery_session = $4
          where id = $1 and recovery is not distinct from $3 returning id`
        // A replacement stores no session, which ends the ten minutes' exception: the next one has
        // to wait out the day. The update compares the old hash with `is not distinct from`
        // because it is null before the first issue.
        const first = replaces ? null : session
        const [changed] = await query(update, [account.id, hash, account.recovery, first])
        // Only a replacement ends the other sessions; the one that asked stays signed in.
        if (changed && replaces) {
          await query('delete from app.sessions where user_id = $1 and id <> $2', [account.id, session])
        }
        return changed
      })
      if (!issued) throw refused('phrase_too_soon', 409)
      return { phrase, othersSignedOut: replaces }
    },

    async 'recover-access'({ address }, { velmoId, phrase, password }) {
      if (!isVelmoId(velmoId)) throw refused('bad_request')
      if (!goodPassword(password)) throw refused('password_length')
      if (!(await accounts.mayGuess('recoveries', velmoId, address))) throw refused('too_many', 429)
      const account = await accounts.byVelmoId(velmoId)
      // The phrase is checked even when there is no account, and both cases end in the same
      // refusal, so the answer does not tell whether the id exists.
      if (!(await isSecret(plainPhrase(phrase), account?.recovery, address)) || !account)
        throw refused('recovery_refused')
      await accounts.guessed('recoveries', velmoId, address)
      // Asked only after the phrase has proved right, so nobody else learns of a ban here.
      const [ban] = await own(query => query('select app.banned($1) as holds', [account.id]))
      if (ban!.holds) throw refused('user_banned', 403)
      const hash = await hashSecret(password, address)
      // Sessions and passkeys go together with the old password, so after a recovery the person
      // has to sign in anew.
      await own(async query => {
        await query('update app.people set password = $2 where id = $1', [account.id, hash])
        await query('delete from app.sessions where user_id = $1', [account.id])
        await query('delete from app.passkeys where user_id = $1', [account.id])
      })
      return {}
    },

    async 'delete-account'(request, { password }) {
      const account = await me(request)
      await confirm(account, password, request)
      await own(query => query('select app.delete_account($1)', [account.id]))
      return {}
    },
  }

  return async (name: string, request: Request): Promise<Answer> => {
    // `hasOwn` keeps inherited names such as `toString` from being taken for functions.
    if (!Object.hasOwn(all, name)) throw refused('not_found', 404)
    // A body that cannot be read, or is null, becomes an empty object, and the function's own
    // checks deal with the absent fields.
    const body = (await request.json().catch(() => null)) ?? {}
    try {
      // The `await` is needed here: without it a rejected promise would leave the `try` before
      // `catch` could see it.
      return { status: 200, json: await all[name]!(request, body as Row) }
    } catch (error) {
      // Refusals pass through as they are. Other errors are logged and replaced by the function's
      // code; those of functions without an entry in `failures` are thrown on unchanged.
      const code = failures[name]
      if (!code || error instanceof Refusal) throw error
      console.error(error)
      throw refused(code, 500)
    }
  }
}
