// What sign-in and the account functions share: accounts, their sessions, and how often somebody may try.
import { setTimeout as pause } from 'node:timers/promises'
import type { Database, Person } from './database'

export type Account = {
  id: string
  velmo_id: string
  password: string
  recovery: string | null
  created_at: string
}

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
  const forgetTries = (name: string, subject: string) =>
    own(query => query('delete from app.tries where name = $1 and subject = $2', [name, subject]))

  const find = (column: 'id' | 'velmo_id', value: string) =>
    own(async query => {
      const sql = `select id, velmo_id, password, recovery, created_at from app.people where ${column} = $1 and not is_bot`
      return (await query<Account>(sql, [value]))[0]
    })

  return {
    byVelmoId: (velmoId: string) => find('velmo_id', velmoId),
    /** The account behind a token whose session still lives. */
    async signedIn({ id, session }: Person): Promise<Account | undefined> {
      const sql = 'select 1 from app.sessions where id = $1 and user_id = $2'
      const [alive] = await own(query => query(sql, [session, id]))
      return alive && find('id', id)
    },
    mayTry,
    forgetTries,
    /**
     * For secrets that strangers may try. IDs are public, so only tries from one address shut that address out; many
     * from everywhere make each answer wait.
     */
    async mayGuess(name: string, velmoId: string, address: string): Promise<boolean> {
      if (!(await mayTry(name, `${velmoId} ${address}`))) return false
      if (!(await mayTry(`all_${name}`, velmoId))) {
        const [wait] = await own(query => query("select app.allowed('slow_answer_ms') as ms"))
        await pause(wait!.ms)
      }
      return true
    },
    async guessed(name: string, velmoId: string, address: string) {
      await forgetTries(name, `${velmoId} ${address}`)
      await forgetTries(`all_${name}`, velmoId)
    },
  }
}

export type Accounts = ReturnType<typeof accounts>
