// A server of a test's own, and people who reach it through the ordinary client library.
import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import WebSocket from 'ws'
import { type Copy, copyDatabase } from './cluster'
import type { Row } from './database'
import { codeAt } from './factors'
import { type ServerOptions, startServer } from './server'

// Node 20 has none of its own.
globalThis.WebSocket ??= WebSocket as never

export const password = 'correct horse'

type Person = { id: string; db: SupabaseClient }

export async function startTestServer(options: ServerOptions = {}) {
  const copy = await copyDatabase()
  let server = await startServer(copy, options)
  // Nobody is as quick as a test.
  for (const name of ['changes', 'channels']) await server.limit(name, 1_000_000)
  const open: SupabaseClient[] = []

  function client() {
    const made = createClient(`${server.url}/sb`, server.key, {
      auth: {
        persistSession: false,
        autoRefreshToken: false,
        storageKey: `test-${open.length}`,
        experimental: { passkey: true },
      },
    })
    open.push(made)
    return made
  }

  async function signIn(velmoId: string, secret = password) {
    const db = client()
    const email = `${velmoId}@${server.accountsDomain}`
    const { data, error } = await db.auth.signInWithPassword({ email, password: secret })
    if (error) throw error
    return { db, id: data.user.id, velmoId, token: data.session.access_token, session: data.session }
  }

  const made = {
    ...server,
    copy,
    client,
    signIn,
    /** Stops the server for a while, and starts it again where it was. */
    async restart(downMs: number) {
      await server.close()
      await new Promise(resolve => setTimeout(resolve, downMs))
      server = await startServer(copy, { ...options, port: Number(new URL(server.url).port) })
      const { close: _, ...fresh } = server
      Object.assign(made, fresh)
    },
    /** Signs somebody up and in. */
    async join(velmoId: string, displayName = velmoId[0]!.toUpperCase() + velmoId.slice(1)) {
      const { error } = await client().functions.invoke('register-id', {
        body: { velmoId, password, displayName },
      })
      if (error) throw error
      return signIn(velmoId)
    },
    /** By the server's clock, as its answers write it. */
    async inTime(ms: number): Promise<string> {
      const sql = "select to_json(app.now() + $1 * interval '1 ms') as at"
      return (await server.own(query => query(sql, [ms])))[0]!.at
    },
    /** An open channel with these followers, or a closed one. */
    async makeChannel(
      title: string,
      owner: Person,
      members: Person[] = [],
      isPublic = true,
    ): Promise<string> {
      const p_handle = `c_${randomBytes(8).toString('hex')}`
      const given = { p_title: title, p_handle, p_description: '', p_public: isPublic }
      const channel = await good(owner.db.rpc('create_channel', given))
      if (isPublic) for (const { db } of members) await good(db.rpc('subscribe_channel', { p_handle }))
      else
        await server.own(query =>
          query('insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])', [
            channel,
            members.map(({ id }) => id),
          ]),
        )
      return channel
    },
    async close() {
      await Promise.all(open.map(each => each.removeAllChannels()))
      await server.close()
      await copy.close()
    },
  }
  return made
}

const alone = `
  import { load } from './server/load.mjs'
  const { copy, port } = JSON.parse(process.env.GATEWAY)
  const { startServer } = await load('server/server.ts')
  process.send((await startServer(copy, { port, control: true })).url)`

/** A gateway in a process of its own, so that it can be killed. */
export async function startAlone(copy: Copy, port = 0): Promise<{ child: ChildProcess; url: string }> {
  const child = spawn(process.execPath, ['--input-type=module', '-e', alone], {
    cwd: fileURLToPath(new URL('..', import.meta.url)),
    env: { ...process.env, GATEWAY: JSON.stringify({ copy, port }) },
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  const url = await new Promise<string>((resolve, reject) => {
    child.once('message', said => resolve(String(said)))
    child.once('exit', code => reject(new Error(`The gateway ended with ${code}`)))
  })
  return { child, url }
}

/** What a call may be given for an argument of each type. */
export const samples: Record<string, unknown> = {
  uuid: crypto.randomUUID(),
  'uuid[]': [],
  text: 'text',
  'text[]': [],
  integer: 1,
  'integer[]': [0],
  bigint: 1,
  'double precision': 1,
  boolean: true,
  json: {},
  jsonb: [],
  'timestamp with time zone': '2000-01-01T00:00:00Z',
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>
export type Somebody = Awaited<ReturnType<TestServer['join']>>

/** The answer of a call that must succeed. */
export async function good<T>(call: PromiseLike<{ data: T; error: unknown }>): Promise<NonNullable<T>> {
  const { data, error } = await call
  if (error) throw error
  return data as NonNullable<T>
}

/** The word with which a call is refused, or null when it isn't. */
export async function word(call: PromiseLike<{ error: unknown }>): Promise<string | null> {
  const { error } = await call
  return error ? (error as { message: string }).message : null
}

type Heard = { table: string; eventType: string; new: Row; old: Row }

/** Joins a channel with these wishes and answers what arrives, in order. */
export async function listen(person: Somebody, topic: string, ...wishes: Row[]) {
  const heard: Heard[] = []
  const channel = person.db.channel(topic)
  for (const wish of wishes) {
    channel.on('postgres_changes', { schema: 'public', event: '*', ...wish } as never, (change: Heard) => {
      heard.push(change)
    })
  }
  await new Promise<void>((resolve, reject) =>
    channel.subscribe((status, error) => {
      if (status === 'SUBSCRIBED') resolve()
      else reject(error ?? new Error(status))
    }),
  )
  return { heard, channel }
}

export async function until(holds: () => boolean | Promise<boolean>, ms = 60_000) {
  const end = Date.now() + ms
  while (!(await holds())) {
    if (Date.now() > end) throw new Error(`Not within ${ms} ms: ${holds}`)
    await new Promise(resolve => setTimeout(resolve, 5))
  }
}

/** What an authenticator app does with the secret it is given. */
export function readBase32(secret: string): Buffer {
  const bits = [...secret].map(letter =>
    'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0'),
  )
  return Buffer.from((bits.join('').match(/.{8}/g) ?? []).map(byte => Number.parseInt(byte, 2)))
}

/** An authenticator app that was set up and has not been used yet. */
export async function authenticator(server: TestServer, { db }: Pick<Somebody, 'db'>) {
  const { id, totp } = await good(db.auth.mfa.enroll({ factorType: 'totp' }))
  const secret = readBase32(totp.secret)
  return {
    id,
    /** The code of a moment that has not been used. */
    async fresh() {
      await server.advance(60_000)
      return codeAt(secret, Math.floor(Date.parse(await server.inTime(0)) / 30_000))
    },
  }
}
