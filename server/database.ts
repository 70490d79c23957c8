import pg from 'pg'
import type { Copy } from './cluster'
import { isSqlError, refuse, type SqlError } from './refusal'
import { inTurn } from './turns'

// biome-ignore lint/suspicious/noExplicitAny: what a row holds is known to the SQL beside it alone.
export type Row = Record<string, any>
export type Query = <T extends Row = Row>(sql: string, values?: unknown[]) => Promise<T[]>
/** Who asks, as their token says. */
export type Person = { id: string; session: string }
export type Bot = { id: string; owner_id: string }
/** A request that changes nothing: it has less time, and ends when its asker has gone. */
export type Reading = { gone: AbortSignal }

pg.types.setTypeParser(pg.types.builtins.INT8, Number)
// As the database writes them: a Date would lose the microseconds that order messages.
pg.types.setTypeParser(pg.types.builtins.TIMESTAMPTZ, text => text)

const deadlock = '40P01'
/** It waited a while for what somebody else holds, such as a group that takes in an import. */
const held = '55P03'

/** Others were in the way. */
export const isBusy = ({ code }: SqlError) => [deadlock, held].includes(code)

/** Its disk or memory is full, or it is about to end: nobody's wish is to blame, and the same one works later. */
const inNeed = ({ code }: SqlError) => /^(53|57P|58)/.test(code)

/** The write may have been done or not: callers ask again, as after an answer that was lost. */
function away(error: unknown) {
  console.error('The database is away:', error)
  return refuse(503, '08006', 'network_failed')
}

type Caller = {
  pool: pg.Pool
  /** Whose share of the connections it takes. */
  share?: string
  /** What the transaction begins with. */
  enter?: [sql: string, values: unknown[]]
  /** The name of the limit for all of its time. */
  limit: string
  reading?: Reading
  /** The chat or message that it changes. */
  place?: string
}

export function openDatabase({ host, name }: Copy) {
  // What is confirmed is written, whatever the cluster does otherwise.
  const options = '-c synchronous_commit=on'
  const pool = (max: number) =>
    new pg.Pool({ host, user: 'postgres', database: name, max, options })
      .on('error', () => {})
      .on('connect', client => client.on('notice', ({ message }) => console.error(message)))
  // What the server does by itself waits for nobody's requests, and people for no bot's.
  const [people, server, bots] = [pool(10), pool(5), pool(5)]
  const share = inTurn(3)
  // A hundred people who vote at once wait for the same rows: half of the connections stay for everybody else.
  const inPlace = inTurn(5, false)

  async function once<T>({ pool, enter, reading }: Caller, work: (query: Query) => Promise<T>) {
    const client = await pool.connect().catch(error => {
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
      if (enter) await query(...enter)
      const result = await work(query)
      await query('commit')
      return result
    } catch (error) {
      lost = await query('rollback').then(
        () => false,
        () => true,
      )
      throw lost || (isSqlError(error) && inNeed(error)) ? away(error) : error
    } finally {
      reading?.gone.removeEventListener('abort', end)
      // Or whoever uses this connection next would be ended.
      await ended
      client.release(lost)
    }
  }

  async function transaction<T>(caller: Caller, work: (query: Query) => Promise<T>) {
    const start = performance.now()
    const patience = async () =>
      (await server.query('select app.allowed($1) as ms', [caller.limit])).rows[0].ms as number
    for (let tries = 3; ; ) {
      try {
        const run = () => once(caller, work)
        const turn = () => (caller.place ? inPlace(caller.place, run) : run())
        return await (caller.share ? share(caller.share, turn) : turn())
      } catch (error) {
        if (!isSqlError(error) || !isBusy(error)) throw error
        // Whoever waits for something that is held lets others use the connection in between.
        const again = error.code === held ? performance.now() - start < (await patience()) : --tries > 0
        if (!again) throw error
      }
    }
  }

  return {
    /** With this person's rights; refused when their session has ended. */
    as: <T>(
      { id, session }: Person,
      work: (query: Query) => Promise<T>,
      reading?: Reading,
      place?: string,
    ) => {
      const enter: Caller['enter'] = ['select app.enter($1, $2, $3)', [session, id, Boolean(reading)]]
      return transaction({ pool: people, share: id, enter, limit: 'write_ms', reading, place }, work)
    },
    /** With the server's own rights, in this bot's name. All bots of an owner have one person's share. */
    asBot: <T>({ id, owner_id }: Bot, work: (query: Query) => Promise<T>) => {
      const enter: Caller['enter'] = ['select app.enter_bot($1)', [id]]
      return transaction({ pool: bots, share: `bots of ${owner_id}`, enter, limit: 'bot_ms' }, work)
    },
    /** With the server's own rights. */
    own: <T>(work: (query: Query) => Promise<T>) => transaction({ pool: server, limit: 'write_ms' }, work),
    /** The same for the programs of bots, which wait for each other alone. */
    forBots: <T>(work: (query: Query) => Promise<T>) => transaction({ pool: bots, limit: 'bot_ms' }, work),
    close: () => Promise.all([people.end(), server.end(), bots.end()]),
  }
}

export type Database = ReturnType<typeof openDatabase>
