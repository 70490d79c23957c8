// Carries all rows of a database into one with another schema.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import pg from 'pg'
import { Advice, connect } from './cluster'

export type Place = { host: string; name: string }

type Column = {
  place: string
  column: string
  /** A row can't do without, and nothing else gives it a value. */
  needed: boolean
  /** Counts up by itself, in this sequence. */
  sequence: string | null
  /** The table has keys. */
  keyed: boolean
}

const columns = `
  select format('%I.%I', nspname, relname) as place, attname as column,
    attnotnull and not atthasdef and attidentity = '' as needed,
    case when attidentity <> '' then pg_get_serial_sequence(format('%I.%I', nspname, relname), attname) end as sequence,
    exists (select from pg_index where indrelid = c.oid and indisunique) as keyed
  from pg_attribute join pg_class c on c.oid = attrelid join pg_namespace n on n.oid = relnamespace
  where nspname in ('public', 'app') and relkind = 'r' and attnum > 0 and not attisdropped and attgenerated = ''
  order by nspname, relname, attnum`

type Tables = Map<string, Map<string, Column>>

async function readTables(client: pg.Client): Promise<Tables> {
  const tables: Tables = new Map()
  for (const row of (await client.query<Column>(columns)).rows) {
    const table = tables.get(row.place) ?? tables.set(row.place, new Map()).get(row.place)!
    table.set(row.column, row)
  }
  return tables
}

/** What `one` has and `other` lacks: whole tables, or columns of a table that both have. */
const beyond = (one: Tables, other: Tables) =>
  [...one].flatMap(([place, table]) => {
    const known = other.get(place)
    if (!known) return [{ name: place, needed: false }]
    const more = [...table.values()].filter(({ column }) => !known.has(column))
    return more.map(({ column, needed }) => ({ name: `${place}.${column}`, needed }))
  })

/** Tries the steps that the earlier data takes, and takes them back. */
async function findSteps(client: pg.Client, wanted: Tables, steps: Record<string, string>) {
  const taken = new Set<string>()
  await client.query('begin; set local session_replication_role = replica')
  for (;;) {
    const tables = await readTables(client)
    const gone = beyond(tables, wanted)
    const added = beyond(wanted, tables)
    const next = [...gone, ...added].find(({ name }) => steps[name] && !taken.has(name))
    if (next) {
      await client.query(steps[next.name]!)
      taken.add(next.name)
      continue
    }
    await client.query('rollback')
    const open = [...gone, ...added.filter(({ needed }) => needed)].map(({ name }) => name)
    if (open.length) throw new Advice(`server/steps.ts has no step for ${open.join(', ')}.`)
    return { tables, sql: [...taken].map(name => `${steps[name]};`) }
  }
}

const say = (sql: string) => `\\echo '${sql.replaceAll("'", "''")}'`

/** For psql on the earlier database: it writes what psql on the new one is to do. */
function scriptFor(from: Tables, to: Tables, filled: Set<string>, steps: string[]): string {
  const lines = ['begin isolation level repeatable read;', 'set local session_replication_role = replica;']
  lines.push('\\o /dev/null', ...steps, '\\o', say('set session_replication_role = replica;'))
  for (const [place, table] of to) {
    const earlier = from.get(place)
    if (!earlier) continue
    const both = [...table.values()].filter(({ column }) => earlier.has(column))
    const names = both.map(({ column }) => pg.escapeIdentifier(column)).join(', ')
    const rows = [`copy ${place} (${names}) to stdout;`, "\\echo '\\\\.'"]
    if (!filled.has(place)) lines.push(say(`copy ${place} (${names}) from stdin;`), ...rows)
    else if (both[0]?.keyed) {
      // What the SQL itself says holds.
      lines.push(
        say(`create temp table came as select ${names} from ${place} with no data;`),
        say('copy came from stdin;'),
        ...rows,
        say(
          `insert into ${place} (${names}) overriding system value select * from came on conflict do nothing;`,
        ),
        say('drop table came;'),
      )
    }
    for (const { column, sequence } of both) {
      const counted = earlier.get(column)!.sequence
      if (sequence && counted)
        lines.push(
          `select format('select setval(%L, %s, %L);', '${sequence}', last_value, is_called) from ${counted};`,
        )
    }
  }
  return lines.join('\n')
}

/** Runs the script on one database, and what it writes on the other. */
async function pour(programs: string, from: Place, to: Place, script: string) {
  const psql = ({ host, name }: Place, ...more: string[]) =>
    spawn(
      join(programs, 'psql'),
      ['-h', host, '-U', 'postgres', '-d', name, '-AtqX', '-v', 'ON_ERROR_STOP=1', ...more, '-f', '-'],
      { env: { ...process.env, PGCLIENTENCODING: 'UTF8' } },
    )
  const [reads, writes] = [psql(from), psql(to, '-1')]
  reads.stdin.end(script)
  reads.stdout.pipe(writes.stdin)
  writes.stdout.resume()
  // One that has ended takes no more; its own words say why.
  for (const { stdin } of [reads, writes]) stdin.on('error', () => {})
  const failure = async (child: typeof reads) => {
    const code = new Promise(resolve => child.once('close', resolve))
    const words = await text(child.stderr)
    return (await code) === 0 ? '' : words.trim() || 'psql has ended'
  }
  const unread = failure(reads)
  const refused = await failure(writes)
  // Or it would wait for ever for somebody to take the rest.
  if (refused) reads.kill()
  const why = refused || (await unread)
  if (why) throw new Advice(why)
}

/** Triggers that always run would count again what was counted, and indexes are made many times faster at the end. */
const inTheWay = `
  select format('alter table %s disable trigger %I', tgrelid::regclass, tgname) as away,
    format('alter table %s enable always trigger %I', tgrelid::regclass, tgname) as back
  from pg_trigger where tgenabled = 'A'
  union all
  select format('drop index %s', indexrelid::regclass), pg_get_indexdef(indexrelid)
  from pg_index join pg_class c on c.oid = indrelid
  where relnamespace in ('public'::regnamespace, 'app'::regnamespace) and relkind = 'r' and not indisunique`

/** Rows that came past the triggers still have to name what exists. */
const checkReferences = `do $$ declare rule record; begin
  for rule in select conrelid::regclass as place, conname as name, pg_get_constraintdef(oid) as holds
    from pg_constraint where contype = 'f'
  loop
    execute format('alter table %1$s drop constraint %2$I, add constraint %2$I %3$s', rule.place, rule.name, rule.holds);
  end loop;
end $$`

/**
 * Each column that both have, past all triggers. Tables that the SQL fills keep its rows, and earlier ones join them
 * under free keys. The earlier database stays as it is; where something has no place in the new one, this throws.
 */
export async function carry(programs: string, from: Place, to: Place, steps: Record<string, string>) {
  const earlier = await connect(from.host, from.name)
  const later = await connect(to.host, to.name)
  try {
    const wanted = await readTables(later)
    const { tables, sql } = await findSteps(earlier, wanted, steps)
    const filled = new Set<string>()
    for (const place of wanted.keys())
      if ((await later.query(`select from ${place} limit 1`)).rowCount) filled.add(place)
    const { rows } = await later.query<{ away: string; back: string }>(inTheWay)
    for (const { away } of rows) await later.query(away)
    await pour(programs, from, to, scriptFor(tables, wanted, filled, sql))
    for (const { back } of rows) await later.query(back)
    await later.query(checkReferences)
    await later.query('analyze')
  } finally {
    await earlier.end()
    await later.end()
  }
}
