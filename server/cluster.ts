// PostgreSQL clusters of the project's own, and the one in the system's temp folder that all tests on this machine
// share. There the schema is a template database named after the hash of its SQL, and each server works on a copy.
import { execFileSync, spawn } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import {
  accessSync,
  appendFileSync,
  chownSync,
  constants,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { tmpdir, uptime } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import pg from 'pg'
import { ensurePostgres } from './ensure.mjs'

const sqlFolder = fileURLToPath(new URL('sql/', import.meta.url))

const settings = `
listen_addresses = ''
max_connections = 300
jit = off
timezone = 'UTC'
log_min_messages = fatal
`

// What tests write may be lost with the computer's power.
const forTests = `
fsync = off
synchronous_commit = off
full_page_writes = off
wal_level = minimal
max_wal_senders = 0
`

// Sleeps with its last user: a minute without a client ends the cluster.
const keeper = `while sleep 60; do
  users=$("$0/psql" -h "$1" -U postgres -d postgres -AtXc "select count(*) from pg_stat_activity where backend_type = 'client backend' and pid <> pg_backend_pid()") || exit
  [ "$users" = 0 ] && exec "$0/pg_ctl" -D "$2" -m fast stop
done`

export type Cluster = {
  /** The folder with PostgreSQL's programs. */
  programs: string
  /** Holds the cluster's data, its log and the stored files of its databases. */
  home: string
  /** The socket's folder, which is what the database driver calls the host. */
  host: string
  /** Beyond those that all have. */
  settings: string
  /** What becomes of data with which PostgreSQL doesn't start: it throws, or makes room for a new cluster. */
  broken: (data: string) => void
}

/** Tells a person what to do, so it is shown without a stack. */
export class Advice extends Error {
  readonly advice = true
}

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

export const dataOf = ({ home }: Pick<Cluster, 'home'>) => join(home, 'data')

/** A folder that the cluster's processes may write to, and nobody else. */
export function own(folder: string) {
  const { uid, gid } = runner()
  try {
    // Or the folders above would be closed to them as well.
    mkdirSync(dirname(folder), { recursive: true })
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    if (uid !== undefined) chownSync(folder, uid, gid!)
    accessSync(folder, constants.W_OK)
  } catch (error) {
    const words = `Velmo may not write to ${folder}. Make it yours, or name another folder: VELMO_DATA=… npm run server`
    throw new Advice(words, { cause: error })
  }
}

/** What a power cut left names a process that may be another one by now, and PostgreSQL wouldn't start beside it. */
function forgetBeforeBoot(data: string) {
  const lock = join(data, 'postmaster.pid')
  const startedAt = existsSync(lock) && Number(readFileSync(lock, 'utf8').split('\n')[2])
  if (startedAt && startedAt < Date.now() / 1000 - uptime()) rmSync(lock)
}

/** Answers whether anything runs there by now. */
function start(cluster: Cluster): boolean {
  const { programs, home, host } = cluster
  const as = runner()
  const options = { ...as, cwd: home, stdio: 'ignore' as const }
  const data = dataOf(cluster)
  if (!existsSync(data)) {
    // Made aside and renamed, so that two first starts don't meet in one folder.
    const made = mkdtempSync(join(home, 'new-'))
    if (as.uid !== undefined) chownSync(made, as.uid, as.gid)
    const utf8 = process.platform === 'darwin' ? 'UTF-8' : 'C.UTF-8'
    try {
      execFileSync(
        join(programs, 'initdb'),
        ['-D', made, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', `--lc-ctype=${utf8}`],
        { ...options, stdio: ['ignore', 'ignore', 'inherit'] },
      )
    } catch (error) {
      rmSync(made, { recursive: true, force: true })
      if (as.uid === undefined) throw error
      throw new Advice(`PostgreSQL runs as the user “postgres”, who must be able to enter ${home}.`)
    }
    appendFileSync(
      join(made, 'postgresql.conf'),
      `${settings}${cluster.settings}unix_socket_directories = '${host}'\n`,
    )
    try {
      renameSync(made, data)
    } catch {
      rmSync(made, { recursive: true, force: true })
    }
  }
  const control = (...args: string[]) =>
    execFileSync(join(programs, 'pg_ctl'), ['-D', data, ...args], options)
  forgetBeforeBoot(data)
  try {
    // Named each time, as the temp folder may be another one by now.
    control('-l', join(home, 'log'), '-o', `-c unix_socket_directories='${host}'`, '-w', 'start')
    spawn('sh', ['-c', keeper, programs, host, data], { ...options, detached: true }).unref()
    return true
  } catch {
    // Another process may have started it at the same moment; connecting will tell.
    try {
      control('status')
      return true
    } catch {
      return false
    }
  }
}

/** At once and whatever state it's in; whoever is connected loses their connection. */
export function stop(programs: string, home: string) {
  const how = ['-D', dataOf({ home }), '-m', 'immediate', '-w', 'stop']
  execFileSync(join(programs, 'pg_ctl'), how, { ...runner(), cwd: home, stdio: 'ignore' })
}

export async function connect(host: string, database = 'postgres') {
  const client = new pg.Client({ host, user: 'postgres', database })
  client.on('error', () => {})
  await client.connect()
  return client
}

/** Connects to the cluster and starts it where it sleeps. */
export async function wake(cluster: Cluster): Promise<pg.Client> {
  const { home, host } = cluster
  own(home)
  own(host)
  const until = Date.now() + 30_000
  let failed = 0
  for (;;) {
    try {
      return await connect(host)
    } catch (error) {
      if (Date.now() > until) {
        throw new Advice(`PostgreSQL doesn't start. Its log is ${home}/log.`, { cause: error })
      }
      const { code } = error as { code?: string }
      const data = dataOf(cluster)
      const tried = statSync(data, { throwIfNoEntry: false })?.ino
      // A missing or dead socket: not running. Anything else: just starting or stopping.
      if (code !== 'ENOENT' && code !== 'ECONNREFUSED') await pause(50)
      else if (start(cluster)) failed = 0
      // One that is just stopping refuses a start as well, but not for long.
      else if (++failed < 4) await pause(250)
      else {
        // Another process may have made a new one meanwhile.
        if (statSync(data, { throwIfNoEntry: false })?.ino === tried) cluster.broken(data)
        failed = 0
      }
    }
  }
}

/** A cluster that was killed comes back while somebody uses it: `again` answers the next connection. */
export function keepAwake(first: pg.Client, again: () => Promise<pg.Client>) {
  let admin = first
  let closed = false
  async function comeBack() {
    if (closed) return
    const woken = await again()
    if (closed) return woken.end()
    admin = woken.once('end', stayAwake)
  }
  const stayAwake = () => void comeBack().catch(error => console.error(error))
  admin.once('end', stayAwake)
  return async (last?: (admin: pg.Client) => Promise<void>) => {
    closed = true
    await last?.(admin)
    await admin.end()
  }
}

/** All of the schema, and the name of a database that has it. */
export function readSchema() {
  const files = readdirSync(sqlFolder).sort()
  return schemaOf(files.map(file => readFileSync(join(sqlFolder, file), 'utf8')).join('\n'))
}

export const schemaOf = (sql: string) => ({
  sql,
  name: `velmo_${createHash('sha256').update(sql).digest('hex').slice(0, 12)}`,
})

export type Schema = ReturnType<typeof schemaOf>

export const exists = async (admin: pg.Client, name: string) =>
  (await admin.query('select 1 from pg_database where datname = $1', [name])).rowCount === 1

/** Makes a database with the schema. It has its name once it is whole, with what `fill` puts into its draft. */
export async function makeDatabase(
  admin: pg.Client,
  { sql, name }: Schema,
  fill?: (draft: string) => Promise<void>,
) {
  const draft = `${name}_draft`
  await admin.query(`drop database if exists ${quoted(draft)} with (force)`)
  await admin.query(`create database ${quoted(draft)} template template0`)
  const client = await connect(admin.host, draft)
  try {
    await client.query(`set check_function_bodies = off;\n${sql}`)
  } finally {
    await client.end()
  }
  await fill?.(draft)
  await admin.query(`alter database ${quoted(draft)} rename to ${quoted(name)}`)
}

async function makeTemplate(admin: pg.Client) {
  const schema = readSchema()
  const template = schema.name
  if (await exists(admin, template)) return template
  await admin.query('select pg_advisory_lock(hashtext($1))', [template])
  try {
    if (await exists(admin, template)) return template
    await makeDatabase(admin, schema)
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

export async function drop(admin: pg.Client, home: string, name: string) {
  await admin.query(`drop database if exists ${quoted(name)} with (force)`)
  rmSync(filesOf(home, name), { recursive: true, force: true })
}

export const filesOf = (home: string, name: string) => join(home, 'files', name)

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

export function testsCluster(): Cluster {
  const programs = ensurePostgres()
  const version = execFileSync(join(programs, 'postgres'), ['--version'], { encoding: 'utf8' })
  const major = /(\d+)/.exec(version)![1]
  const home = join(tmpdir(), `velmo-postgres-${process.getuid?.() ?? 0}-${major}`)
  return {
    programs,
    home,
    host: home,
    settings: forTests,
    broken(data) {
      const aside = `${data}-broken`
      rmSync(aside, { recursive: true, force: true })
      renameSync(data, aside)
    },
  }
}

/** A copy of the schema for this run alone. */
export async function copyDatabase(): Promise<Copy> {
  const cluster = testsCluster()
  const { home, host } = cluster
  const name = `velmo_run_${randomUUID().slice(0, 18)}`
  const open = async () => {
    const admin = await wake(cluster)
    await admin.query('select pg_advisory_lock(hashtext($1))', [name])
    return admin
  }
  const admin = await open()
  const template = await makeTemplate(admin)
  await sweep(admin, home)
  await admin.query(`create database ${quoted(name)} template ${quoted(template)}`)
  const files = filesOf(home, name)
  mkdirSync(files, { recursive: true })
  const close = keepAwake(admin, open)
  return { name, host, files, close: () => close(admin => drop(admin, home, name)) }
}
