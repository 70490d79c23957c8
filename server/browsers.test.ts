/*
 * Runs real browser pages against a test server, to see on screen what two people in a chat see. A
 * small local site hands each page its script and client library, and the tests then drive the
 * page by evaluating strings that call its global functions. What those functions receive over the
 * realtime channel ends up as list items, which the tests read back and compare with the database.
 * The server and site are shared by both tests, so each test signs up people of its own.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { closeApp, newPerson } from '../tests/support/app'
import { password, startTestServer, type TestServer, until } from './testing'

// A small page over the ordinary client: it lists what it hears, in the order it hears it.
const page = (
  url: string,
  key: string,
) => `<!doctype html><ul></ul><script src="/supabase.js"></script><script>
  const db = supabase.createClient('${url}/sb', '${key}')
  const list = document.querySelector('ul')
  const must = async call => { const { data, error } = await call; if (error) throw error; return data }
  async function enter(velmoId, domain) {
    await must(db.functions.invoke('register-id', { body: { velmoId, password: '${password}', displayName: velmoId } }))
    return (await must(db.auth.signInWithPassword({ email: velmoId + '@' + domain, password: '${password}' }))).session
  }
  function show(chat) {
    const wish = event => ({ event, schema: 'public', table: 'messages', filter: 'conversation_id=eq.' + chat })
    return new Promise((resolve, reject) => db.channel('kiv:messages:' + chat + ':1')
      .on('postgres_changes', wish('INSERT'), ({ new: row }) => {
        list.append(Object.assign(document.createElement('li'), { id: row.id, textContent: row.body }))
      })
      .on('postgres_changes', wish('UPDATE'), ({ new: row }) => {
        if (row.deleted_at) document.getElementById(row.id)?.remove()
      })
      .subscribe((status, error) => status === 'SUBSCRIBED' ? resolve() : reject(error ?? status)))
  }
  // An answer that was lost is asked for again, with the same id.
  async function write(conversation_id, body) {
    const id = crypto.randomUUID()
    for (;;) {
      const { error, status } = await db.from('messages').insert({ id, conversation_id, body })
      if (!error || error.code === '23505') return
      if (status) throw error
    }
  }
</script>`

let server: TestServer
let site: ReturnType<typeof createServer>
beforeAll(async () => {
  server = await startTestServer()
  // The first test stores 100 messages in one burst and repeats some requests, so the limit has to
  // lie well above that.
  await server.limit('messages', 1000)
  const library = readFileSync(
    new URL('../node_modules/@supabase/supabase-js/dist/umd/supabase.js', import.meta.url),
  )
  // Every address but the library's gets the page, which is built per request from the running
  // server's url and key.
  site = createServer(({ url }, answer) => {
    const script = url === '/supabase.js'
    answer.setHeader('content-type', script ? 'text/javascript' : 'text/html')
    answer.end(script ? library : page(server.url, server.key))
  })
  // Port 0 lets the system pick a free port. It is known once listening has begun, and open()
  // reads it from there.
  await new Promise<void>(resolve => site.listen(0, 'localhost', resolve))
})
afterAll(async () => {
  await closeApp()
  site.close()
  await server.close()
})

type Browser = { page: Page; id: string; token: string }

/**
 * Each person gets a page and account of their own. The evaluated string returns a promise, which
 * Playwright awaits, so a failed sign-up or sign-in rejects here.
 */
async function open(velmoId: string): Promise<Browser> {
  const page = await (await newPerson()).newPage()
  await page.goto(`http://localhost:${(site.address() as AddressInfo).port}/`)
  const session = await page.evaluate(`enter('${velmoId}', '${server.accountsDomain}')`)
  const { access_token: token, user } = session as { access_token: string; user: { id: string } }
  return { page, id: user.id, token }
}

const texts = ({ page }: Browser) => page.locator('li').allTextContents()

test('two browsers write to each other over a bad line, and a third hears nothing', async () => {
  const [ann, bob, eve] = await Promise.all([open('annie'), open('bobby'), open('evelyn')])
  const chat = await ann.page.evaluate(`must(db.rpc('open_dm', { p_other: '${bob.id}' }))`)
  // show() resolves at SUBSCRIBED, so nothing written below can come before the listeners. Evelyn
  // subscribes to the same chat without being in it.
  for (const { page } of [ann, bob, eve]) await page.evaluate(`show('${chat}')`)

  // A message may be stored although its answer is lost. The page's write() then repeats the same
  // id, and the duplicate-key error 23505 tells it that the first try arrived.
  const heal = server.fail({ on: 'POST /sb/rest/v1/messages', every: 3, loseAnswer: true })
  const talk = ({ page }: Browser, name: string) =>
    page.evaluate(`(async () => { for (let n = 0; n < 50; n++) await write('${chat}', '${name} ' + n) })()`)
  await Promise.all([talk(ann, 'Ann'), talk(bob, 'Bob')])
  heal()
  // At least 100, not exactly: a message shown twice should end the wait and fail the comparison
  // below.
  await until(async () => (await texts(ann)).length >= 100 && (await texts(bob)).length >= 100)

  const stored = await server.own(query => query('select body from messages order by created_at'))
  const order = stored.map(({ body }) => body)
  // Together with the length this proves that none of the 2 × 50 texts is missing or stored twice.
  expect(new Set(order).size).toBe(100)
  expect(order).toHaveLength(100)
  expect(await texts(ann)).toEqual(order)
  expect(await texts(bob)).toEqual(order)
  expect(await texts(eve)).toEqual([])
})

test('an hour later messages with that timer have left both pages, and nobody is signed out', async () => {
  const [tom, liv] = await Promise.all([open('tommy'), open('livia')])
  const chat = (await tom.page.evaluate(`must(db.rpc('open_dm', { p_other: '${liv.id}' }))`)) as string
  for (const { page } of [tom, liv]) await page.evaluate(`show('${chat}')`)
  await tom.page.evaluate(`write('${chat}', 'Stays')`)
  // The timer is set between the two texts, so "Stays" has none, while "Goes" and the picture get
  // 3600 seconds.
  await tom.page.evaluate(`must(db.rpc('set_auto_delete', { p_conversation: '${chat}', p_seconds: 3600 }))`)
  await liv.page.evaluate(`write('${chat}', 'Goes')`)
  // Four bytes are enough for a picture here, and p_size agrees with them. The link is signed for
  // 604800 seconds, seven days, so the 404 after an hour cannot come from its expiry.
  const link = (await tom.page.evaluate(`(async () => {
    const bucket = db.storage.from('attachments'), path = '${chat}/1-x.jpg'
    await must(bucket.upload(path, new Blob([new Uint8Array([255, 216, 255, 224])], { type: 'image/jpeg' })))
    await must(db.rpc('send_attachment', { p_conversation: '${chat}', p_path: path, p_mime: 'image/jpeg', p_size: 4,
      p_type: 'image', p_width: 1, p_height: 1, p_duration_ms: null, p_reply_to: null }))
    return (await must(bucket.createSignedUrl(path, 604800))).signedUrl
  })()`)) as string
  expect((await fetch(link)).status).toBe(200)
  for (const browser of [tom, liv]) await until(async () => (await texts(browser)).length === 3)
  // 3601 seconds, one more than the timer.
  await server.advance(3_601_000)
  for (const browser of [tom, liv]) await until(async () => (await texts(browser)).join() === 'Stays')
  expect((await fetch(link)).status).toBe(404)
  // The call needs a session that still works after that hour, and must() throws if it is refused.
  // Each signed in once, hence one device.
  for (const { page } of [tom, liv]) expect(await page.evaluate("must(db.rpc('my_devices'))")).toHaveLength(1)
})
