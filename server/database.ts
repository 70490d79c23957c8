import pg from 'pg'
import type { Copy } from './cluster'
import { isSqlError } from './refusal'

// biome-ignore lint/suspicious/noExplicitAny: what a row holds is known to the SQL beside it alone.
export type Row = Record<string, any>
export type Query = <T extends Row = Row>(sql: string, values?: unknown[]) => Promise<T[]>
/** Who asks, as their token says. */
export type Person = { id: string; session: string }

pg.types.setTypeParser(pg.types.builtins.INT8, Number)
// As the database writes them: a Date would lose the microseconds that order messages.
pg.types.setTypeParser(pg.types.builtins.TIMESTAMPTZ, text => text)

const deadlock = '40P01'

export function openDatabase({ host, name }: Copy) {
  const pool = new pg.Pool({ host, user: 'postgres', database: name, max: 10 })
  pool.on('error', () => {})

  async function once<T>(person: Person | null, work: (query: Query) => Promise<T>): Promise<T> {
    const client = await pool.connect()
    const query: Query = async (sql, values) => (await client.query(sql, values)).rows as never
    try {
      await query('begin')
      if (person) await query('select app.enter($1, $2)', [person.session, person.id])
      const result = await work(query)
      await query('commit')
      client.release()
      return result
    } catch (error) {
      // A connection that can't roll back isn't given to anybody else.
      await query('rollback').then(
        () => client.release(),
        () => client.release(true),
      )
      throw error
    }
  }

  async function transaction<T>(person: Person | null, work: (query: Query) => Promise<T>): Promise<T> {
    for (let tries = 3; ; tries--) {
      try {
        return await once(person, work)
      } catch (error) {
        if (tries === 1 || !isSqlError(error) || error.code !== deadlock) throw error
      }
    }
  }

  return {
    /** With this person's rights; refused when their session has ended. */
    as: <T>(person: Person, work: (query: Query) => Promise<T>) => transaction(person, work),
    /** With the server's own rights. */
    own: <T>(work: (query: Query) => Promise<T>) => transaction(null, work),
    close: () => pool.end(),
  }
}

export type Database = ReturnType<typeof openDatabase>
