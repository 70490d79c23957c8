// What `npm run server` keeps: a cluster that survives a power cut, in a folder of its own. Its database belongs to its
// schema; the first start with another one carries all of it over.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type pg from 'pg'
import { carry } from './carry'
import {
  Advice,
  type Cluster,
  type Copy,
  connect,
  dataOf,
  drop,
  exists,
  filesOf,
  keepAwake,
  makeDatabase,
  own,
  readSchema,
  type Schema,
  stop,
  testsCluster,
  wake,
} from './cluster'
import { copyStored } from './disk'
import { ensurePostgres } from './ensure.mjs'
import { isSqlError } from './refusal'
import { steps } from './steps'

const anew = 'npm run server -- --fresh'

/** As root PostgreSQL runs as somebody who can't enter root's home. */
const usualHome = () => (process.getuid?.() === 0 ? '/var/lib/velmo' : join(homedir(), '.velmo'))

/** Not beside the data: the path of a socket has no room for a long one. */
const hostOf = (home: string) =>
  join(tmpdir(), `velmo-${createHash('sha256').update(home).digest('hex').slice(0, 12)}`)

/** It goes on with the version that made it, whatever is installed since. */
function keptCluster(home: string): Cluster {
  const version = join(dataOf({ home }), 'PG_VERSION')
  const made = existsSync(version) ? Number.parseInt(readFileSync(version, 'utf8'), 10) : undefined
  return {
    programs: ensurePostgres(made),
    home,
    host: hostOf(home),
    settings: '',
    broken() {
      throw new Advice(
        `PostgreSQL doesn't start with the data in ${home}; ${home}/log says why. Begin anew: ${anew}`,
      )
    },
  }
}

/** Two servers on the same data would each hear of half the changes. */
async function holdAlone(admin: pg.Client, home: string) {
  const { rows } = await admin.query("select pg_try_advisory_lock(hashtext('kept')) as free")
  if (rows[0].free) return admin
  await admin.end()
  throw new Advice(
    `Velmo's server runs already with the data in ${home}. End it, or name another folder: VELMO_DATA=… npm run server`,
  )
}

/** Whatever state the data is in. */
async function clear(home: string) {
  const running = await connect(hostOf(home)).catch(() => null)
  if (running) {
    await holdAlone(running, home)
    stop(ensurePostgres(), home)
  }
  rmSync(home, { recursive: true, force: true })
}

/** The database that was used last. Its comment says when, until another has taken it over. */
async function newest(admin: pg.Client, { home, host }: Cluster) {
  const { rows } = await admin.query(
    `select datname as name from pg_database where datname ~ '^velmo_[0-9a-f]{12}_kept$'
      order by shobj_description(oid, 'pg_database') desc nulls last,
        (pg_stat_file('base/' || oid || '/PG_VERSION')).modification desc limit 1`,
  )
  return rows.map(({ name }) => ({ host, name, files: filesOf(home, name) }))[0]
}

/** Until this folder was there, the data lay in the tests' cluster. */
async function leftInTemp() {
  const cluster = testsCluster()
  if (!existsSync(dataOf(cluster))) return
  const admin = await wake(cluster)
  try {
    return await newest(admin, cluster)
  } finally {
    await admin.end()
  }
}

const note = (admin: pg.Client, name: string, used: string | null) =>
  admin.query(`comment on database ${name} is ${used ? `'${used}'` : 'null'}`)

type Options = { fresh?: boolean; home?: string; schema?: Schema; steps?: typeof steps }

/** Names of databases that nobody has used since another took them over, or that were never finished. */
async function leftovers(admin: pg.Client, like: string): Promise<string[]> {
  const { rows } = await admin.query(
    "select datname from pg_database where datname like $1 and shobj_description(oid, 'pg_database') is null",
    [like],
  )
  return rows.map(({ datname }) => datname)
}

/** All that was kept before, in a database of this schema. */
async function goOn(admin: pg.Client, cluster: Cluster, schema: Schema, options: Options) {
  const { home, host, programs } = cluster
  const files = filesOf(home, schema.name)
  for (const name of await leftovers(admin, 'velmo\\_%\\_draft')) await drop(admin, home, name)
  const before = (await newest(admin, cluster)) ?? (options.fresh ? undefined : await leftInTemp())
  await makeDatabase(admin, schema, async draft => {
    if (!before) return
    console.log('The kept data comes along to this version…')
    await carry(programs, before, { host, name: draft }, options.steps ?? steps)
    rmSync(files, { recursive: true, force: true })
    mkdirSync(files, { recursive: true })
    for (const file of readdirSync(before.files))
      await copyStored(join(before.files, file), join(files, file))
    await admin.query(`drop database if exists ${schema.name} with (force)`)
  })
  mkdirSync(files, { recursive: true })
  await note(admin, schema.name, new Date().toISOString())
  if (before?.host !== host) return
  // The one before stays until the next time.
  for (const name of await leftovers(admin, 'velmo\\_%\\_kept'))
    if (name !== schema.name && name !== before.name) await drop(admin, home, name)
  await note(admin, before.name, null)
}

/** An earlier version is back. What was written since comes along where it has a place; its own data is still there. */
async function goBack(admin: pg.Client, cluster: Cluster, schema: Schema, options: Options) {
  // Its first start was cut short.
  if ((await newest(admin, cluster))?.name === schema.name) return
  try {
    await goOn(admin, cluster, schema, options)
  } catch (error) {
    if (!(error instanceof Advice || isSqlError(error))) throw error
    console.log(
      `This version goes on with its own data, as it was before the last update. What was written since waits for that one:\n${error.message}`,
    )
  }
}

export async function openKept(options: Options = {}): Promise<Copy> {
  // Always a folder of its own, as all of it goes when somebody begins anew.
  const home = join(options.home ?? resolve(process.env.VELMO_DATA || usualHome()), 'velmo-server')
  own(home)
  if (options.fresh) await clear(home)
  const cluster = keptCluster(home)
  const open = async () => holdAlone(await wake(cluster), home)
  const admin = await open()
  const { sql, name: hash } = options.schema ?? readSchema()
  const name = `${hash}_kept`
  try {
    if (!(await exists(admin, name))) await goOn(admin, cluster, { sql, name }, options)
    else if ((await leftovers(admin, name)).length) await goBack(admin, cluster, { sql, name }, options)
    await note(admin, name, new Date().toISOString())
  } catch (error) {
    await admin.end()
    if (!(error instanceof Advice || isSqlError(error))) throw error
    throw new Advice(
      `The data in ${home} can't go on with this version, and was left as it is.\n${error.message}\nStart the earlier version, or begin anew: ${anew}`,
    )
  }
  return { name, host: cluster.host, files: filesOf(home, name), close: keepAwake(admin, open) }
}
