import pg from 'pg'
import type { Copy } from './cluster'
import { isSqlError, refuse } from './refusal'
import { inTurn } from './turns'

// biome-ignore lint/suspicious/noExplicitAny: what a row holds is known to the SQL beside it alone.
export type Row = Record<string, any>
export type Query = <T extends Row = Row>(sql: string, values?: unknown[]) => Promise<T[]>
/** Who asks, as their token says. */
export type Person = { id: string; session: string }
/** A request that changes nothing: it has less time, and ends when its asker has gone. */
export type Reading = { gone: AbortSignal }

pg.types.setTypeParser(pg.types.builtins.INT8, Number)
// As the database writes them: a Date would lose the microseconds that order messages.
pg.types.setTypeParser(pg.types.builtins.TIMESTAMPTZ, text => text)

const deadlock = '40P01'

/** The write may have been done or not: callers ask again, as after an answer that was lost. */
function away(error: unknown) {
  console.error('The database is away:', error)
  return refuse(503, '08006', 'The database is away')
}

export function openDatabase({ host, name }: Copy) {
  // What is confirmed is written, whatever the cluster does otherwise.
  const options = '-c synchronous_commit=on'
  const pool = (max: number) =>
    new pg.Pool({ host, user: 'postgres', database: name, max, options })
      .on('error', () => {})
      .on('connect', client => client.on('notice', ({ message }) => console.error(message)))
  // What the server does by itself waits for nobody's requests.
  const [people, server] = [pool(10), pool(5)]
  const share = inTurn(3)

  async function once<T>(person: Person | null, work: (query: Query) => Promise<T>, reading?: Reading) {
    const client = await (person ? people : server).connect().catch(error => {
      throw away(error)
    })
    const query: Query = async (sql, values) => (await client.query(sql, values)).rows as never
    let ended: Promise<unknown> | undefined
    const end = () => {
      const { processID } = client as unknown as { processID: number }
      ended = server.query('select pg_cancel_backend($1)', [processID]).catch(() => {})
    }
    reading?.gone.addEventListener('abort', end)
    let lost = false
    try {
      await query('begin')
      if (reading?.gone.aborted) throw refuse(400, '57014', 'The asker has gone')
      if (person) await query('select app.enter($1, $2, $3)', [person.session, person.id, Boolean(reading)])
      const result = await work(query)
      await query('commit')
      return result
    } catch (error) {
      lost = await query('rollback').then(
        () => false,
        () => true,
      )
      throw lost ? away(error) : error
    } finally {
      reading?.gone.removeEventListener('abort', end)
      // Or whoever uses this connection next would be ended.
      await ended
      client.release(lost)
    }
  }

  async function transaction<T>(
    person: Person | null,
    work: (query: Query) => Promise<T>,
    reading?: Reading,
  ) {
    for (let tries = 3; ; tries--) {
      try {
        return await once(person, work, reading)
      } catch (error) {
        if (tries === 1 || !isSqlError(error) || error.code !== deadlock) throw error
      }
    }
  }

  return {
    /** With this person's rights; refused when their session has ended. */
    as: <T>(person: Person, work: (query: Query) => Promise<T>, reading?: Reading) =>
      share(person.id, () => transaction(person, work, reading)),
    /** With the server's own rights. */
    own: <T>(work: (query: Query) => Promise<T>) => transaction(null, work),
    close: () => Promise.all([people.end(), server.end()]),
  }
}

export type Database = ReturnType<typeof openDatabase>
