// Two people write while the database and the gateway are killed and started again, on data kept like one's own.
import { chmodSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { connect, stop } from '../cluster'
import { ensurePostgres } from '../ensure.mjs'
import { openKept } from '../kept'
import { publicKey } from '../server'
import { good, password, startAlone, until } from '../testing'

async function readAll(db: SupabaseClient, chat: string): Promise<string[]> {
  const ids: string[] = []
  for (;;) {
    const all = db.from('messages').select('id').eq('conversation_id', chat).order('created_at')
    const { data } = await all.range(ids.length, ids.length + 999)
    for (const { id } of data ?? []) ids.push(id)
    if (!data || data.length < 1000) return ids
  }
}

/** What an open chat does: it listens, and reads anew whenever its channel is back. */
function openChat(db: SupabaseClient, chat: string) {
  const shown = new Set<string>()
  let [live, joined] = [0, 0]
  db.channel(`kiv:messages:${chat}:1`)
    .on(
      'postgres_changes',
      { event: 'INSERT', schema: 'public', table: 'messages', filter: `conversation_id=eq.${chat}` },
      ({ new: row }) => {
        live++
        shown.add(row.id)
      },
    )
    .subscribe(async status => {
      if (status !== 'SUBSCRIBED') return
      for (const id of await readAll(db, chat)) shown.add(id)
      joined++
    })
  return { shown, heard: () => live, joined: () => joined }
}

export default async function measure() {
  const home = mkdtempSync(join(tmpdir(), 'velmo-killed-'))
  chmodSync(home, 0o755)
  const copy = await openKept({ home, fresh: true })
  const data = join(home, 'velmo-server')
  const database = await connect(copy.host, copy.name)
  const { fsync } = (await database.query('show fsync')).rows[0]
  await database.end()
  if (fsync !== 'on') throw new Error('A power cut would lose what was confirmed')
  let { child, url } = await startAlone(copy, 0)
  const port = Number(new URL(url).port)
  const clients: SupabaseClient[] = []
  try {
    const people: { db: SupabaseClient; id: string }[] = []
    for (const velmoId of ['annie', 'bobby']) {
      const db = createClient(`${url}/sb`, publicKey, {
        auth: { persistSession: false, storageKey: velmoId },
      })
      clients.push(db)
      await good(db.functions.invoke('register-id', { body: { velmoId, password, displayName: velmoId } }))
      const email = `${velmoId}@accounts.velmo.example`
      const { data, error } = await db.auth.signInWithPassword({ email, password })
      if (error) throw error
      people.push({ db, id: data.user.id })
    }
    await fetch(`${url}/test/limit`, { method: 'POST', body: '{"name":"messages","amount":1000000}' })
    const chat = await good(people[0]!.db.rpc('open_dm', { p_other: people[1]!.id }))
    const pages = people.map(({ db }) => openChat(db, chat))
    await until(() => pages.every(({ joined }) => joined() > 0))

    const confirmed: string[] = []
    let writing = true
    const writers = people.map(async ({ db }) => {
      while (writing) {
        const id = crypto.randomUUID()
        for (;;) {
          const { error, status } = await db.from('messages').insert({ id, conversation_id: chat, body: 'x' })
          if (!error || error.code === '23505') break
          if (status && status !== 503) throw error
          await pause(20)
        }
        confirmed.push(id)
        await pause(5)
      }
    })

    const killed = 20
    for (let n = 0; n < killed; n++) {
      await pause(1000 + Math.random() * 2000)
      // The database, the gateway, and every third time both.
      if (n % 3 !== 1) {
        process.kill(
          Number(readFileSync(join(data, 'data/postmaster.pid'), 'utf8').split('\n')[0]),
          'SIGKILL',
        )
      }
      if (n % 3 !== 0) {
        child.kill('SIGKILL')
        while (true) {
          const again = await startAlone(copy, port).catch(() => null)
          if (again) {
            child = again.child
            break
          }
        }
      }
    }
    await pause(1000)
    writing = false
    await Promise.all(writers)

    const rejoining = performance.now()
    const heard = pages.map(page => page.heard())
    let asked = 0
    await until(async () => {
      await pause(100)
      if (++asked % 10 === 1)
        await people[0]!.db.from('messages').insert({ conversation_id: chat, body: 'Back' })
      return pages.every((page, at) => page.heard() > heard[at]!)
    }, 60_000)
    const back = performance.now() - rejoining
    await pause(1000)

    const stored = new Set(await readAll(people[1]!.db, chat))
    const missing = (where: Set<string>) => confirmed.filter(id => !where.has(id)).length
    return [
      { name: 'confirmed while all was killed 20 times', value: confirmed.length, unit: 'messages' },
      { name: 'of these lost', value: missing(stored), unit: 'messages' },
      ...pages.map(({ shown }, n) => ({
        name: `missing on the open page of person ${n + 1}`,
        value: missing(shown),
        unit: 'messages',
      })),
      { name: 'until both pages were live again', value: back, unit: 'ms' },
    ]
  } finally {
    await Promise.all(clients.map(db => db.removeAllChannels()))
    child.kill('SIGKILL')
    await copy.close()
    stop(ensurePostgres(), data)
    for (const folder of [home, copy.host]) rmSync(folder, { recursive: true, force: true })
  }
}
