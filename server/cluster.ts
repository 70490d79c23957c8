// The project's own PostgreSQL in the system's temp folder, shared by every server and test on this machine.
// The schema is a template database named after the hash of its SQL; each server works on a copy.
import { execFileSync, spawn } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import {
  appendFileSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import pg from 'pg'
import { ensurePostgres } from './ensure.mjs'

const sqlFolder = fileURLToPath(new URL('sql/', import.meta.url))

const settings = `
listen_addresses = ''
max_connections = 300
fsync = off
synchronous_commit = off
full_page_writes = off
wal_level = minimal
max_wal_senders = 0
jit = off
timezone = 'UTC'
log_min_messages = fatal
`

// Sleeps with its last user: a minute without a client ends the cluster.
const keeper = `while sleep 60; do
  users=$("$0/psql" -h "$1" -U postgres -d postgres -AtXc "select count(*) from pg_stat_activity where backend_type = 'client backend' and pid <> pg_backend_pid()") || exit
  [ "$users" = 0 ] && exec "$0/pg_ctl" -D "$1/data" -m fast stop
done`

export type Copy = {
  name: string
  /** The socket's folder, which is what the database driver calls the host. */
  host: string
  /** Where this database's stored files lie. */
  files: string
  close: () => Promise<void>
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
const quoted = (name: string) => pg.escapeIdentifier(name)

/** PostgreSQL refuses to run as root. */
function runner() {
  if (process.getuid?.() !== 0) return {}
  const id = (flag: string) => Number(execFileSync('id', [flag, 'postgres'], { encoding: 'utf8' }))
  return { uid: id('-u'), gid: id('-g') }
}

function start(programs: string, home: string) {
  const as = runner()
  const options = { ...as, cwd: home, stdio: 'ignore' as const }
  const data = join(home, 'data')
  if (!existsSync(data)) {
    // Made aside and renamed, so that two first starts don't meet in one folder.
    const made = mkdtempSync(join(home, 'new-'))
    if (as.uid !== undefined) chownSync(made, as.uid, as.gid)
    const utf8 = process.platform === 'darwin' ? 'UTF-8' : 'C.UTF-8'
    execFileSync(
      join(programs, 'initdb'),
      ['-D', made, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', `--lc-ctype=${utf8}`],
      { ...options, stdio: ['ignore', 'ignore', 'inherit'] },
    )
    appendFileSync(join(made, 'postgresql.conf'), `${settings}unix_socket_directories = '${home}'\n`)
    try {
      renameSync(made, data)
    } catch {
      rmSync(made, { recursive: true, force: true })
    }
  }
  try {
    execFileSync(join(programs, 'pg_ctl'), ['-D', data, '-l', join(home, 'log'), '-w', 'start'], options)
    spawn('sh', ['-c', keeper, programs, home], { ...options, detached: true }).unref()
  } catch {
    // Another process may have started it at the same moment; connecting will tell.
  }
}

async function connect(host: string, database = 'postgres') {
  const client = new pg.Client({ host, user: 'postgres', database })
  client.on('error', () => {})
  await client.connect()
  return client
}

/** Connects to the cluster and starts it where it sleeps. */
async function wake(): Promise<{ admin: pg.Client; home: string }> {
  const programs = ensurePostgres()
  const major = /(\d+)/.exec(
    execFileSync(join(programs, 'postgres'), ['--version'], { encoding: 'utf8' }),
  )![1]
  const home = join(tmpdir(), `velmo-postgres-${process.getuid?.() ?? 0}-${major}`)
  const { uid, gid } = runner()
  mkdirSync(home, { recursive: true, mode: 0o700 })
  if (uid !== undefined) chownSync(home, uid, gid!)
  const until = Date.now() + 30_000
  for (;;) {
    try {
      return { admin: await connect(home), home }
    } catch (error) {
      if (Date.now() > until) {
        throw new Error(`PostgreSQL doesn't start. Its log is ${home}/log.`, { cause: error })
      }
      const { code } = error as { code?: string }
      // A missing or dead socket: not running. Anything else: just starting or stopping.
      if (code === 'ENOENT' || code === 'ECONNREFUSED') start(programs, home)
      else await pause(50)
    }
  }
}

function schema() {
  const files = readdirSync(sqlFolder).sort()
  const sql = files.map(file => readFileSync(join(sqlFolder, file), 'utf8')).join('\n')
  return { sql, template: `velmo_${createHash('sha256').update(sql).digest('hex').slice(0, 12)}` }
}

const exists = async (admin: pg.Client, name: string) =>
  (await admin.query('select 1 from pg_database where datname = $1', [name])).rowCount === 1

async function makeTemplate(admin: pg.Client, host: string) {
  const { sql, template } = schema()
  if (await exists(admin, template)) return template
  await admin.query('select pg_advisory_lock(hashtext($1))', [template])
  try {
    if (await exists(admin, template)) return template
    const draft = `${template}_draft`
    await admin.query(`drop database if exists ${quoted(draft)} with (force)`)
    await admin.query(`create database ${quoted(draft)} template template0`)
    const client = await connect(host, draft)
    try {
      await client.query(`set check_function_bodies = off;\n${sql}`)
    } finally {
      await client.end()
    }
    await admin.query(`alter database ${quoted(draft)} rename to ${quoted(template)}`)
    await dropOldTemplates(admin)
    return template
  } finally {
    await admin.query('select pg_advisory_unlock(hashtext($1))', [template])
  }
}

/** Templates of SQL that nobody has been writing for a day. */
async function dropOldTemplates(admin: pg.Client) {
  const { rows } = await admin.query(
    `select datname from pg_database where datname ~ '^velmo_[0-9a-f]{12}$'
      and (pg_stat_file('base/' || oid || '/PG_VERSION')).modification < now() - interval '1 day'`,
  )
  // One that is being copied just now stays until the next time.
  for (const { datname } of rows) await admin.query(`drop database ${quoted(datname)}`).catch(() => {})
}

async function drop(admin: pg.Client, home: string, name: string) {
  await admin.query(`drop database if exists ${quoted(name)} with (force)`)
  rmSync(join(home, 'files', name), { recursive: true, force: true })
}

/** Copies that crashed runs left behind: nobody holds their lock any more. */
async function sweep(admin: pg.Client, home: string) {
  const { rows } = await admin.query("select datname from pg_database where datname like 'velmo\\_run\\_%'")
  for (const { datname } of rows) {
    const free = await admin.query('select pg_try_advisory_lock(hashtext($1)) free', [datname])
    if (!free.rows[0].free) continue
    await drop(admin, home, datname).catch(() => {})
    await admin.query('select pg_advisory_unlock(hashtext($1))', [datname])
  }
}

/**
 * A copy of the schema: for this run alone, or `kept` until it is asked for `fresh`. A kept one belongs to its
 * schema, so other SQL finds other data and nothing is lost.
 */
export async function copyDatabase(options: { kept?: boolean; fresh?: boolean } = {}): Promise<Copy> {
  let { admin, home } = await wake()
  const template = await makeTemplate(admin, home)
  const name = options.kept ? `${template}_kept` : `velmo_run_${randomUUID().slice(0, 18)}`
  if (options.kept) {
    if (options.fresh) await drop(admin, home, name)
  } else {
    await admin.query('select pg_advisory_lock(hashtext($1))', [name])
    await sweep(admin, home)
  }
  if (!(await exists(admin, name))) {
    await admin.query(`create database ${quoted(name)} template ${quoted(template)}`)
  }
  const files = join(home, 'files', name)
  mkdirSync(files, { recursive: true })

  // A cluster that was killed comes back while somebody uses it, and this copy stays theirs.
  let closed = false
  async function comeBack() {
    if (closed) return
    const woken = (await wake()).admin
    if (closed) return woken.end()
    admin = woken.once('end', stayAwake)
    if (!options.kept) await admin.query('select pg_advisory_lock(hashtext($1))', [name])
  }
  const stayAwake = () => void comeBack().catch(error => console.error(error))
  admin.once('end', stayAwake)

  return {
    name,
    host: home,
    files,
    async close() {
      closed = true
      if (!options.kept) await drop(admin, home, name)
      await admin.end()
    },
  }
}
