import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { codeAt } from '../server/factors'
import { drawPicture } from '../server/picture'
import { makeStaff } from '../server/staff'
import { good, readBase32, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let cat: Somebody
let warden: Somebody
let group: string

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, cat, warden] = await Promise.all([
    server.join('annie', 'Anna Berg'),
    server.join('bobby', 'Bob Hart'),
    server.join('catrin', 'Catrin Moss'),
    server.join('warden', 'Velmo Help'),
  ])
  for (const { db } of [bob, cat]) await db.rpc('set_group_invites', { p_value: 'everyone' })
  const given = { p_title: 'Allotments', p_member_ids: [bob.id, cat.id] }
  group = (await good(ann.db.rpc('create_group', given))).id
  await server.own(query => makeStaff(query, 'warden'))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const shot = (page: Page, name: string) => page.screenshot({ path: `/tmp/moderation/${name}.png` })

const report = (person: Somebody, reason: string, about: object, details = '') =>
  person.db
    .rpc('report_content', {
      p_conversation: group,
      p_message: null,
      p_user: bob.id,
      p_reason: reason,
      p_details: details,
      ...about,
    })
    .then(({ error }) => expect(error).toBeNull())

const say = async (person: Somebody, body: string) =>
  (await good(person.db.from('messages').insert({ conversation_id: group, body }).select('id').single())).id

async function upload(person: Somebody, kind: string, name: string) {
  const bytes = await readFile(`server/samples/${name}`)
  const send = async (method: string, url: string, body: string | Buffer) => {
    const headers = { authorization: `Bearer ${person.token}` }
    const answer = await fetch(url, { method, headers, body: body as BodyInit })
    return answer.json()
  }
  const asked = JSON.stringify({ conversation: group, kind, size: bytes.length, name })
  const { url } = await send('POST', `${server.url}/v1/uploads`, asked)
  return (await send('PUT', url, bytes)).receipt as string
}

async function sendFilm(person: Somebody) {
  const [p_receipt, p_poster_receipt] = [
    await upload(person, 'video', 'note.mp4'),
    await upload(person, 'poster', 'note.jpg'),
  ]
  const film = { p_conversation: group, p_receipt, p_poster_receipt, p_body: 'Watch this', p_reply_to: null }
  return good(
    person.db.rpc('send_file', { ...film, p_mime: 'video/mp4', p_width: 400, p_height: 400, p_duration_ms: 2000 }),
  )
}

const card = (page: Page, text: string) => page.getByRole('group').filter({ hasText: text })

test('looks', async () => {
  const film = await sendFilm(bob)
  await good(cat.db.from('message_reactions').insert({ message_id: film, emoji: '👍' }).select('emoji'))
  await report(ann, 'violence', { p_message: film }, 'My children saw this.')
  await report(cat, 'violence', { p_message: film })
  const text = await say(bob, 'Earn 5000 a week from home, write to me!')
  await report(ann, 'spam', { p_message: text })
  const path = `${group}/1.png`
  await good(bob.db.storage.from('attachments').upload(path, drawPicture(600, 400, 200)))
  await good(bob.db.rpc('send_attachment', { p_conversation: group, p_path: path, p_mime: 'image/png', p_size: 5,
    p_type: 'image', p_width: 600, p_height: 400, p_duration_ms: null, p_reply_to: null }))
  await report(ann, 'harassment', {}, 'He writes to everybody like this.')

  const demo = await openApp({ path: '/mod' })
  await demo.waitForTimeout(1500)
  await shot(demo, 'demo')
  const plain = await openOnline(server, ann, { path: '/mod' })
  await plain.getByText('no operator rights').waitFor()
  await shot(plain, 'denied')
  const page = await openOnline(server, warden, { path: '/mod' })
  await page.getByRole('button', { name: 'Set up' }).waitFor()
  await shot(page, 'enroll')
  await page.getByRole('button', { name: 'Set up' }).click()
  const secret = (await page.getByRole('button', { name: 'Copy the key' }).textContent())!
  await page.waitForTimeout(500)
  await shot(page, 'enroll-2')
  await page.keyboard.type(codeAt(readBase32(secret), Math.floor(Date.now() / 30_000)))
  await page.keyboard.press('Enter')
  await card(page, 'Earn').waitFor()
  await page.waitForTimeout(1000)
  await shot(page, 'ready')
  console.log(page.errors)
  await page.mouse.wheel(0, 900)
  await page.waitForTimeout(1000)
  await shot(page, 'ready-2')
  for (const [tab, query] of [['People', 'bob'], ['Channels', 'allot'], ['Removals', '']]) {
    await page.getByRole('tab', { name: tab }).click()
    if (query) {
      await page.keyboard.type(query)
      await page.keyboard.press('Enter')
    }
    await page.waitForTimeout(700)
    await shot(page, `tab-${tab}`)
  }
  const state = await page.context().storageState()
  console.log(JSON.stringify(state).includes(secret))
})
