/*
 * Tests how updates reach a bot's program by webhook, with a real HTTPS server in the part of the
 * program. `startHook` sets up that server, a test server and Annie's bot, and a callback decides
 * how each update is answered. Messages then go from Annie through the database to the hook, and
 * what the hook answers may come back as a call in the bot's name. Delivery runs in the
 * background, so the tests wait with `until` before they look at what has come. Which addresses
 * may be reached at all is checked apart, without a server.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { waitForBot } from '../interface/src/lib/messenger/wait-for-bot'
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
  // Comparing lists rather than booleans makes a failure name the addresses that were misjudged.
  expect([...inside, ...hidden].filter(address => !isInner(address))).toEqual([])
  expect(['8.8.8.8', '172.32.0.1', '2a00:1450::1'].filter(isInner)).toEqual([])
  // The first is refused for its plain HTTP, the others for where they lead.
  for (const url of ['http://example.com/', 'https://127.0.0.1/', 'https://[::1]/', 'https://localhost/'])
    await expect(postOutside(url, {}, {}, {}, new AbortController().signal)).rejects.toThrow(
      'not open to the internet',
    )
})

/** A bot of Annie's whose program is told by a webhook; `hear` says how that answers. */
async function startHook(hear: (update: any) => Promise<{ status: number; body?: string }>) {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-hook-'))
  const [key, cert] = ['key.pem', 'cert.pem'].map(name => join(folder, name)) as [string, string]
  const request = ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-days', '2', '-subj', '/CN=localhost']
  // Makes a self-signed certificate for localhost, so `openssl` has to be installed where the
  // tests run.
  execFileSync('openssl', [...request, '-keyout', key, '-out', cert], { stdio: 'ignore' })
  const hook = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, async (asked, answer) => {
    let given = ''
    for await (const part of asked) given += part
    const { status, body } = await hear(JSON.parse(given))
    answer.writeHead(status).end(body)
  })
  // Port 0 lets the system choose a free one; the address is read from the hook further down.
  await new Promise<void>(done => hook.listen(0, 'localhost', done))
  const server = await startTestServer({ innerWebhooks: true })
  // The server closes first, while the hook can still answer what is under way.
  onTestFinished(async () => {
    await server.close()
    hook.close()
    rmSync(folder, { recursive: true })
  })
  const { db } = await server.join('annie')
  const bot = await good(db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'hook_bot' } }))
  // Gives the JSON whatever the HTTP status, so tests can look at `ok` and `error_code` of refused
  // calls.
  const call = async (method: string, query = '') =>
    (await fetch(`${server.url}/botapi/bot${bot.token}/${method}?${query}`)).json() as Promise<any>
  const url = `https://localhost:${(hook.address() as AddressInfo).port}/`
  expect((await call('setWebhook', `url=${url}`)).ok).toBe(true)
  const conversation_id = await good(db.rpc('open_dm', { p_other: bot.id }))
  const say = async (...texts: string[]) => {
    // One after the other, so the updates get the order of the texts.
    for (const body of texts) await good(db.from('messages').insert({ conversation_id, body }).select('id'))
  }
  return { server, db, bot, call, url, say }
}

it('brings a bot its news one by one, and tries again after a failure', async () => {
  const heard: string[] = []
  let status = 500
  let meanwhile = async () => {}
  const { server, db, bot, call, url, say } = await startHook(async ({ message }) => {
    heard.push(`${status} ${message.text}`)
    await meanwhile()
    return { status }
  })
  // The refused address must leave the former one in place, which the look at `webhook_url` below
  // confirms.
  expect((await call('setWebhook', `url=${url.replace('https', 'http')}`)).ok).toBe(false)
  expect((await call('getUpdates')).error_code).toBe(409)
  await say('One', 'Two')
  // After a day of failures it still rests no longer.
  await server.own(query => query('update app.bots set webhook_tries = 2000'))
  await server.advance(0)
  await until(() => heard.length > 0)
  // The error is stored only after the hook has answered, so having heard the message isn't enough
  // to go on.
  await until(async () => (await good(db.rpc('my_bots')))[0].webhook_error !== null)
  expect((await good(db.rpc('my_bots')))[0]).toMatchObject({ pending_updates: 2, webhook_url: url })
  status = 200
  // The rest is the lesser of 60 and 2 to the power of at most 6, which is 64. So one minute is
  // enough even after 2000 tries.
  await server.advance(60_000)
  await until(() => heard.at(-1) === '200 Two')
  // Each second it may try once more.
  expect([...new Set(heard)]).toEqual(['500 One', '200 One', '200 Two'])
  // An update is deleted only after its answer has arrived, so the count reaches zero a little
  // later than the hook hears.
  await until(async () => (await call('getWebhookInfo')).result.pending_update_count === 0)

  // Shut out while it hears the first, it never hears the second.
  meanwhile = async () =>
    void (await server.own(query =>
      query("insert into app.account_bans values ($1, 'infinity') on conflict do nothing", [bot.id]),
    ))
  await say('Three', 'Four')
  await until(() => heard.at(-1) === '200 Three')
  // Long enough for any rest to be over, so "Four" is missing because of the ban and not for lack
  // of time.
  await server.advance(60_000)
  expect(heard.at(-1)).toBe('200 Three')
})

it('carries out once what a program answers its news with, and passes over all else', async () => {
  const heard: string[] = []
  const { db, say } = await startHook(async ({ message, callback_query }) => {
    heard.push(callback_query ? 'a press' : message.text)
    const json = (method: string, more: object) => ({
      status: 200,
      body: JSON.stringify({ method, ...more }),
    })
    if (callback_query)
      return json('answerCallbackQuery', { callback_query_id: callback_query.id, text: 'Counted' })
    const said = { chat_id: message.chat.id, text: message.text }
    const reply_markup = { inline_keyboard: [[{ text: 'Vote', callback_data: 'vote' }]] }
    // "constructor" is found on any plain object by inheritance, so it tests that only own methods
    // count. Whatever the answer, the update counts as delivered and the next one follows.
    const answers: Record<string, { status: number; body: string }> = {
      long: json('sendMessage', { ...said, more: 'x'.repeat(2 ** 20) }),
      page: { status: 200, body: '<html>Fine</html>' },
      unknown: json('constructor', said),
      refused: json('sendMessage', { ...said, chat_id: 1 }),
      good: json('sendMessage', { ...said, reply_markup }),
    }
    return answers[message.text]!
  })
  const all = ['long', 'page', 'unknown', 'refused', 'good']
  await say(...all)
  // Annie's own messages have no buttons, so this finds only what the bot has sent.
  const sent = () => good(db.from('messages').select('id, body').not('reply_markup', 'is', null))
  await until(async () => (await sent()).length > 0)
  const id = (await sent())[0]?.id
  const press = await good(db.rpc('press_bot_button', { p_message: id, p_data: 'vote' }))
  const answer = () => good(db.rpc('bot_callback_answer', { p_id: press }))
  expect(await waitForBot(answer)).toMatchObject({ text: 'Counted' })
  // The answer can be fetched once; the second time there is none.
  expect(await answer()).toBeNull()
  // No text appears twice, so even the useless answers led to no second delivery.
  expect(heard).toEqual([...all, 'a press'])
  const bodies = (await good(db.from('messages').select('body').order('created_at'))) as { body: string }[]
  // Of the five answers only the last added a message, and only one.
  expect(bodies.map(({ body }) => body)).toEqual([...all, 'good'])
})
