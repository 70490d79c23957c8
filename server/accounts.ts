// What sign-in and the account functions share: accounts, their sessions, and how often somebody may try.
import type { Database, Person } from './database'

export type Account = {
  id: string
  velmo_id: string
  password: string
  recovery: string | null
  created_at: string
}

export const goodPassword = (password: unknown): password is string =>
  typeof password === 'string' && password.length >= 8 && password.length <= 128

export function accounts({ own }: Database) {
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
    /** Counts before it answers, so that tries made at once don't pass together. */
    async mayTry(name: string, subject: string): Promise<boolean> {
      const [row] = await own(query => query('select app.may_try($1, $2) as ok', [name, subject]))
      return row!.ok
    },
    forgetTries: (name: string, subject: string) =>
      own(query => query('delete from app.tries where name = $1 and subject = $2', [name, subject])),
  }
}

export type Accounts = ReturnType<typeof accounts>
