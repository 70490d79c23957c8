// The kept data lives in a temp folder of this test's own, and so do the clusters that it breaks.
import { spawnSync } from 'node:child_process'
import { hash } from 'node:crypto'
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { carry } from './carry'
import {
  type Copy,
  connect,
  copyDatabase,
  dataOf,
  drop,
  filesOf,
  makeDatabase,
  readSchema,
  type Schema,
  schemaOf,
  stop,
  testsCluster,
  wake,
} from './cluster'
import { disk } from './disk'
import { ensurePostgres } from './ensure.mjs'
import { openKept } from './kept'
import { seed } from './seed'
import { startServer } from './server'
import { steps } from './steps'

/**
 * Kept so that it can be put back after the tests, which point the variable elsewhere.
 */
const before = process.env.TMPDIR
const temp = mkdtempSync(join(tmpdir(), 'velmo-kept-'))
/**
 * The path of a Unix socket has room for only about a hundred bytes. Opening this home therefore
 * works only while the socket lies elsewhere, in the short folder that `openKept` derives from it.
 */
const home = join(
  temp,
  'a folder with a name that is far too long for the path of a socket, as some have one at home',
)
/**
 * `openKept` adds this last part to each home it is given. The tests that stop or damage the
 * cluster need the full path.
 */
const data = join(home, 'velmo-server')

beforeAll(() => {
  // PostgreSQL runs as somebody else where the tests run as root.
  chmodSync(temp, 0o755)
  // `tmpdir()` looks at this variable on each call, so the socket folders that are chosen from
  // here on lie in `temp` too and go with it.
  process.env.TMPDIR = temp
})

afterAll(() => {
  // Both clusters run on after their last connection, so they are stopped before their folder
  // goes. Each has a `try` of its own: if one can't be stopped, because its test never ran, the
  // other still is.
  for (const running of [data, testsCluster().home]) {
    try {
      stop(ensurePostgres(), running)
    } catch {}
  }
  // Assigning undefined would leave the text 'undefined' in the variable.
  if (before === undefined) delete process.env.TMPDIR
  else process.env.TMPDIR = before
  rmSync(temp, { recursive: true, force: true })
})

/** A sum of each table's rows, but for the column that the next version adds, and of each file. */
async function contentOf({ host, name, files }: Copy) {
  const client = await connect(host, name)
  const { rows } = await client.query(
    `select format('%I.%I', schemaname, tablename) as place from pg_tables where schemaname in ('public', 'app')`,
  )
  const content: Record<string, string> = {}
  for (const { place } of rows) {
    const sums = "md5(string_agg(row::text, '' order by row)) as sum, count(*)"
    // Rows are sorted by their own content and `jsonb` orders its keys itself, so neither the
    // order on disk nor that of the columns changes a sum. An empty table gives '0 rows: null'.
    const sql = `select ${sums} from (select to_jsonb(t) - 'mood' as row from ${place} t) rows`
    const [{ sum, count }] = (await client.query(sql)).rows
    content[place] = `${count} rows: ${sum}`
  }
  await client.end()
  for (const file of readdirSync(files)) content[file] = hash('sha256', readFileSync(join(files, file)))
  return content
}

/**
 * A connection for each question, closed also when the SQL fails, so that no test leaves one
 * behind in a database that is to be dropped or copied.
 */
const ask = async ({ host, name }: Pick<Copy, 'host' | 'name'>, sql: string) => {
  const client = await connect(host, name)
  try {
    return (await client.query(sql)).rows
  } finally {
    await client.end()
  }
}

const schema = readSchema()

function changed(...changes: [from: string, to: string][]) {
  let { sql } = schema
  for (const [from, to] of changes) {
    // A text that is no longer in the SQL would change nothing, and the test would then compare a
    // schema with itself. `replaceAll` gives `$` a meaning of its own in the new text, so a change
    // can't simply contain one.
    expect(sql).toContain(from)
    sql = sql.replaceAll(from, to)
  }
  return schemaOf(sql)
}

/**
 * The default fills the rows that come from a version without the column. `contentOf` leaves out
 * `mood`, so sums from before and after can be compared.
 */
const withColumn: [string, string] = [
  'create table person_notes (',
  "create table person_notes (\n  mood text not null default 'calm',",
]

test('a new version goes on with everything, and one that would lose something stops', async () => {
  const first = await openKept({ home })
  expect(await ask(first, 'show fsync')).toEqual([{ fsync: 'on' }])
  let server = await startServer(first, { grants: true })
  await server.own(query => seed(query, disk(first.files)))
  // A row that the schema doesn't bring itself: it is there later only if it was carried.
  await server.own(query => query("insert into app.limits values ('gone', 1, null)"))
  await server.close()
  const written = await contentOf(first)

  // `first` still holds the lock on its connection. With `fresh` the lock is asked for before
  // anything is removed, so that a running server's data stays.
  await expect(openKept({ home })).rejects.toThrow('runs already')
  await expect(openKept({ home, fresh: true })).rejects.toThrow('runs already')
  await first.close()

  const next = changed(withColumn, ["select value ~ '^[a-z]", "select value <> 'nobody' and value ~ '^[a-z]"])
  const second = await openKept({ home, schema: next })
  expect(second.name).not.toBe(first.name)
  // These two the SQL itself fills.
  const own = { 'app.swept': expect.anything(), 'public.link_previews': expect.anything() }
  // The later entries win: these two tables must be there, with whatever content, and all others
  // must have the same sums as before.
  expect(await contentOf(second)).toEqual({ ...written, ...own })
  expect(await ask(second, "select amount from app.limits where name = 'gone'")).toEqual([{ amount: 1 }])
  server = await startServer(second)
  // Whatever counts up goes on from where it was, and what watches a table watches again.
  await server.own(async query => {
    await query("select app.become(id) from app.people where velmo_id = 'quietfox'")
    const chat =
      "(select conversation_id from messages where message_type = 'text' and sender_id = app.me() limit 1)"
    await query(`insert into messages (conversation_id, body) values (${chat}, 'Still here')`)
  })
  await server.close()
  await second.close()

  const renamed = changed(withColumn, ['last_seen_at', 'seen_last_at'])
  // Each key is what the error has to name: a column that has no place any more, a check that a
  // seeded person breaks, and a reference to people that the ids of files don't meet. The last two
  // are the names that PostgreSQL itself gives such constraints.
  const stops = {
    'app.people.last_seen_at': renamed,
    people_velmo_id_check: changed(withColumn, [
      'velmo_id text not null constraint people_velmo_id_key unique',
      "velmo_id text not null constraint people_velmo_id_key unique check (velmo_id <> 'tomwood')",
    ]),
    stored_files_file_fkey: changed(withColumn, [
      'file uuid not null default gen_random_uuid(),',
      'file uuid not null default gen_random_uuid() references app.people,',
    ]),
  }
  for (const [why, schema] of Object.entries(stops))
    await expect(openKept({ home, schema })).rejects.toThrow(why)
  // The step has the key that the error named. The old column is still read from `second` below,
  // so the step must leave that database as it was.
  const rename = { 'app.people.last_seen_at': 'alter table app.people rename last_seen_at to seen_last_at' }
  const third = await openKept({ home, schema: renamed, steps: rename })
  expect(await ask(third, 'select seen_last_at as at from app.people order by id')).toEqual(
    await ask(second, 'select last_seen_at as at from app.people order by id'),
  )
  // The one before stays until the next time.
  const databases = await ask(third, "select datname from pg_database where datname like 'velmo%'")
  // `first` lost its note when `second` took over, so this start dropped it; `second` has only
  // lost its note now. The three refused starts have left no draft.
  expect(databases.map(({ datname }) => datname).sort()).toEqual([second.name, third.name].sort())
  expect(readdirSync(join(data, 'files')).sort()).toEqual([second.name, third.name].sort())
  await third.close()
})

test('an earlier version that comes back has what was written since, or else its own data', async () => {
  const home = join(temp, 'back')
  const write = (to: Copy, id: string) =>
    ask(to, `insert into app.people (velmo_id, display_name) values ('${id}', 'Vera')`)
  // Opens the data with a schema, adds a person and a file of the same name, and gives back all
  // names. Rows and files have to match each time, so neither can be carried without the other.
  const at = async (schema: Schema, id: string) => {
    const kept = await openKept({ home, schema })
    await write(kept, id)
    writeFileSync(join(kept.files, id), id)
    const people = await ask(kept, 'select velmo_id from app.people order by velmo_id')
    const files = readdirSync(kept.files).sort()
    await kept.close()
    expect(people.map(({ velmo_id }) => velmo_id)).toEqual(files)
    return files
  }
  const later = changed(["select value ~ '^[a-z]", "select value <> 'nobody' and value ~ '^[a-z]"])
  expect(await at(schema, 'aaaaa')).toEqual(['aaaaa'])
  expect(await at(later, 'bbbbb')).toEqual(['aaaaa', 'bbbbb'])
  // The database of `schema` is still there, but its note went when `later` took over. So it is
  // filled anew from `later`, and 'bbbbb' is in it.
  expect(await at(schema, 'ccccc')).toEqual(['aaaaa', 'bbbbb', 'ccccc'])
  expect(await at(later, 'ddddd')).toEqual(['aaaaa', 'bbbbb', 'ccccc', 'ddddd'])
  const wider = changed(withColumn)
  expect(await at(wider, 'eeeee')).toHaveLength(5)
  // `mood` has no place in `later`, so nothing can be carried back: it goes on with its own four
  // and lacks 'eeeee'. The refused carry leaves the note of `wider`, which therefore opens next
  // with its own five and lacks 'fffff'.
  expect(await at(later, 'fffff')).toEqual(['aaaaa', 'bbbbb', 'ccccc', 'ddddd', 'fffff'])
  expect(await at(wider, 'ggggg')).toEqual(['aaaaa', 'bbbbb', 'ccccc', 'ddddd', 'eeeee', 'ggggg'])
  // `afterAll` knows only the two other clusters.
  stop(ensurePostgres(), join(home, 'velmo-server'))
})

/** As some file systems leave it when the power goes. */
const damage = (cluster: string) => {
  // Stopped first, as a running server would write this file again when it ends. Without its
  // content PostgreSQL doesn't start.
  stop(ensurePostgres(), cluster)
  truncateSync(join(dataOf({ home: cluster }), 'global/pg_control'))
}

test('after a damage one can begin anew, and tests do so by themselves', async () => {
  damage(data)
  await expect(openKept({ home })).rejects.toThrow('--fresh')
  const anew = await openKept({ home, fresh: true })
  // A select without columns gives an empty object for each row, so an empty list means that there
  // are no people.
  expect(await ask(anew, 'select from app.people')).toEqual([])
  await anew.close()

  // What the power cut left names a process that runs by now.
  stop(ensurePostgres(), data)
  // The first line is the process that is said to hold the data. This test's own certainly runs,
  // and the start has to succeed all the same.
  writeFileSync(join(data, 'data/postmaster.pid'), `${process.pid}\n${join(data, 'data')}\n1\n5432\n`)
  await (await openKept({ home })).close()

  // Makes sure that the tests' cluster exists before it is damaged.
  await (await copyDatabase()).close()
  damage(testsCluster().home)
  // Two at once, as test files run side by side: both meet the broken cluster, and both must get a
  // database that works.
  const copies = await Promise.all([copyDatabase(), copyDatabase()])
  for (const copy of copies) expect(await ask(copy, 'select from app.people')).toEqual([])
  for (const copy of copies) await copy.close()
})

test('what was kept in the temp folder comes along', async () => {
  const cluster = testsCluster()
  const admin = await wake(cluster)
  // The search for kept data goes by this ending. The database has no note, which the search
  // allows for.
  const name = `${schema.name}_kept`
  await admin.query(`create database ${name} template ${schema.name}`)
  await admin.end()
  const left = { host: cluster.host, name, files: filesOf(cluster.home, name) }
  await ask(left, "insert into app.people (velmo_id, display_name) values ('quietfox', 'Vera')")
  mkdirSync(left.files, { recursive: true })
  writeFileSync(join(left.files, 'photo'), 'A photo')

  // This home has no database yet and isn't opened with `fresh`; only then is the tests' cluster
  // searched.
  const kept = await openKept({ home: join(temp, 'other') })
  expect(await ask(kept, 'select velmo_id from app.people')).toEqual([{ velmo_id: 'quietfox' }])
  expect(readFileSync(join(kept.files, 'photo'), 'utf8')).toBe('A photo')
  await kept.close()
  stop(ensurePostgres(), join(temp, 'other/velmo-server'))
})

const git = (...args: string[]) => {
  // Paths are relative to this folder. The buffer holds 64 MiB, as Node's usual 1 MiB could be too
  // small for a whole schema.
  const { stdout } = spawnSync('git', args, {
    cwd: import.meta.dirname,
    encoding: 'utf8',
    maxBuffer: 2 ** 26,
  })
  // Without git there is no output and the list is empty. Empty output gives one empty text, which
  // the caller filters out.
  return stdout?.trim().split('\n') ?? []
}

// `VERSIONS=1000` takes all that the repository knows.
test('what the last changes of the schema took away has a step', async () => {
  const cluster = testsCluster()
  const admin = await wake(cluster)
  const commits = git('log', `-${process.env.VERSIONS ?? 4}`, '--format=%h', '--', 'sql')
  for (const commit of commits.filter(Boolean)) {
    const files = git('ls-tree', '--name-only', commit, 'sql/').map(file => `${commit}:./${file}`)
    // A name of its own for each commit keeps it apart from the database of today's schema.
    const earlier = { ...schemaOf(git('show', ...files).join('\n')), name: `velmo_at_${commit}` }
    await makeDatabase(admin, earlier)
    // A new copy each time, since carrying fills it. Anything that is lost without a step makes
    // `carry` throw, and so fails the test.
    const now = await copyDatabase()
    await carry(cluster.programs, { host: cluster.host, name: earlier.name }, now, steps)
    await now.close()
    await drop(admin, cluster.home, earlier.name)
  }
  await admin.end()
}, 600_000)
