// What sign-in and the account functions share: accounts, their sessions, and how often somebody may try.
import { setTimeout as pause } from 'node:timers/promises'
import type { Database, Person } from './database'
import { inRotation, inTurn } from './turns'

export type Account = {
  id: string
  velmo_id: string
  password: string
  recovery: string | null
  created_at: string
  /** Their authenticator apps, as the client reads them. */
  factors: { id: string; status: 'verified' | 'unverified' }[]
}

/** Somebody with a session. */
export type Member = Account & { aal2: boolean }

/** Some changes want the second step from whoever has one. */
export const lacksSecondStep = ({ factors, aal2 }: Member) =>
  !aal2 && factors.some(({ status }) => status === 'verified')

/** Too long to be anybody's, which the table of tries needn't know. */
export const isVelmoId = (value: unknown): value is string => typeof value === 'string' && value.length <= 20

export const goodPassword = (password: unknown): password is string =>
  typeof password === 'string' && password.length >= 8 && password.length <= 128

export function accounts({ own }: Database) {
  /** Counts before it answers, so that tries made at once don't pass together. */
  async function mayTry(name: string, subject: string): Promise<boolean> {
    const [row] = await own(query => query('select app.may_try($1, $2) as ok', [name, subject]))
    return row!.ok
  }
  async function slowAnswer() {
    const [wait] = await own(query => query("select app.allowed('slow_answer_ms') as ms"))
    await pause(wait!.ms)
  }
  const crowd = inTurn(4, false)
  // Thousands of guesses at once would fill the line to the database.
  const guesses = inRotation(3)
  const forgetTries = (name: string, subject: string) =>
    own(query => query('delete from app.tries where name = $1 and subject = $2', [name, subject]))

  const find = (column: 'id' | 'velmo_id', value: string) =>
    own(async query => {
      const sql = `select id, velmo_id, password, recovery, created_at, array(
          select json_build_object('id', f.id, 'factor_type', 'totp', 'friendly_name', f.friendly_name,
            'status', case when verified then 'verified' else 'unverified' end, 'created_at', f.created_at)
          from app.factors f where f.user_id = p.id order by f.created_at) as factors
        from app.people p where ${column} = $1 and not is_bot`
      return (await query<Account>(sql, [value]))[0]
    })

  return {
    byVelmoId: (velmoId: string) => find('velmo_id', velmoId),
    byId: (id: string) => find('id', id),
    /** The account behind a token whose session still lives. */
    async signedIn({ id, session }: Person): Promise<Member | undefined> {
      const sql = 'select aal2 from app.sessions where id = $1 and user_id = $2'
      const [alive] = await own(query => query<{ aal2: boolean }>(sql, [session, id]))
      const account = alive && (await find('id', id))
      return account && { ...account, ...alive }
    },
    mayTry,
    forgetTries,
    /**
     * For secrets that strangers may try. IDs are public, so only tries from one address shut that address out; many
     * from everywhere make each answer wait.
     */
    async mayGuess(name: string, velmoId: string, address: string): Promise<boolean> {
      const tries = (which: string, subject: string) => guesses(address, () => mayTry(which, subject))
      if (!(await tries(name, `${velmoId} ${address}`))) return false
      if (!(await tries(`all_${name}`, velmoId))) await slowAnswer()
      return true
    },
    /** A whole office may have one address: whoever comes after many others from there waits, and is never refused. */
    async waitAmong(name: string, address: string) {
      if (!(await mayTry(name, address))) await crowd(address, slowAnswer)
    },
    async guessed(name: string, velmoId: string, address: string) {
      await forgetTries(name, `${velmoId} ${address}`)
      await forgetTries(`all_${name}`, velmoId)
    },
  }
}

export type Accounts = ReturnType<typeof accounts>
