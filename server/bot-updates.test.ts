import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { isInner, postOutside } from './outside'
import { good, startTestServer, until } from './testing'

it('reaches the internet alone', async () => {
  const inside = [
    '127.0.0.1',
    '10.1.2.3',
    '172.31.0.1',
    '192.168.1.1',
    '169.254.169.254',
    '0.0.0.0',
    '100.64.0.1',
  ]
  const hidden = ['::1', 'fe80::1', 'fd00::1', '::ffff:127.0.0.1', '64:ff9b::7f00:1', '2002:7f00:1::']
  expect([...inside, ...hidden].filter(address => !isInner(address))).toEqual([])
  expect(['8.8.8.8', '172.32.0.1', '2a00:1450::1'].filter(isInner)).toEqual([])
  for (const url of ['http://example.com/', 'https://127.0.0.1/', 'https://[::1]/', 'https://localhost/'])
    await expect(postOutside(url, {}, {}, {})).rejects.toThrow('not open to the internet')
})

it('brings a bot its news one by one, and tries again after a failure', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-hook-'))
  const [key, cert] = ['key.pem', 'cert.pem'].map(name => join(folder, name)) as [string, string]
  const request = ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-days', '2', '-subj', '/CN=localhost']
  execFileSync('openssl', [...request, '-keyout', key, '-out', cert], { stdio: 'ignore' })
  const heard: string[] = []
  let status = 500
  let meanwhile = async () => {}
  const hook = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, async (asked, answer) => {
    let body = ''
    for await (const part of asked) body += part
    heard.push(`${status} ${JSON.parse(body).message.text}`)
    await meanwhile()
    answer.writeHead(status).end()
  })
  await new Promise<void>(done => hook.listen(0, 'localhost', done))
  const server = await startTestServer({ innerWebhooks: true })
  try {
    const { db } = await server.join('annie')
    const bot = await good(db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'hook_bot' } }))
    const call = async (method: string, query = '') =>
      (await fetch(`${server.url}/botapi/bot${bot.token}/${method}?${query}`)).json() as Promise<any>
    const url = `https://localhost:${(hook.address() as AddressInfo).port}/`
    expect((await call('setWebhook', `url=${url.replace('https', 'http')}`)).ok).toBe(false)
    expect((await call('setWebhook', `url=${url}`)).ok).toBe(true)
    expect((await call('getUpdates')).error_code).toBe(409)
    const conversation_id = await good(db.rpc('open_dm', { p_other: bot.id }))
    for (const body of ['One', 'Two'])
      await good(db.from('messages').insert({ conversation_id, body }).select('id'))
    // After a day of failures it still rests no longer.
    await server.own(query => query('update app.bots set webhook_tries = 2000'))
    await server.advance(0)
    await until(() => heard.length > 0)
    await until(async () => (await good(db.rpc('my_bots')))[0].webhook_error !== null)
    expect((await good(db.rpc('my_bots')))[0]).toMatchObject({ pending_updates: 2, webhook_url: url })
    status = 200
    await server.advance(60_000)
    await until(() => heard.at(-1) === '200 Two')
    // Each second it may try once more.
    expect([...new Set(heard)]).toEqual(['500 One', '200 One', '200 Two'])
    await until(async () => (await call('getWebhookInfo')).result.pending_update_count === 0)

    // Shut out while it hears the first, it never hears the second.
    meanwhile = async () =>
      void (await server.own(query =>
        query("insert into app.account_bans values ($1, 'infinity') on conflict do nothing", [bot.id]),
      ))
    for (const body of ['Three', 'Four'])
      await good(db.from('messages').insert({ conversation_id, body }).select('id'))
    await until(() => heard.at(-1) === '200 Three')
    await server.advance(60_000)
    expect(heard.at(-1)).toBe('200 Three')
  } finally {
    await server.close()
    hook.close()
    rmSync(folder, { recursive: true })
  }
})
