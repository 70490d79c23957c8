/*
 * Drives a browser against a started server to see whether a protected chat lets anything out by
 * clipboard, download or menu, and whether its protection shows from the first frame. The setup
 * runs once: Bob fills the chat and switches protection on, and both tests then look at that chat
 * as Ann. The first test goes from message to message with a known word on the clipboard, which
 * has to survive. The second fills a browser context's storage while online, then opens the chat
 * again in that context with the server out of reach.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type RemotePerson,
  type RemoteServer,
  startRemote,
} from '../interface/src/providers/messenger/remote/core/testing'
import { drawPicture } from '../server/picture'
import { good } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let chat: string
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await ann.api.openDm(bob.id)
  // Needs `chat` and `bob` set. The messages come from Bob, so Ann's page shows somebody else's
  // words and pictures, not her own.
  await fillChat()
  await good(bob.db.rpc('set_protected', { p_conversation: chat, p_on: true }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const texts = [
  'Plain words',
  'Card 4111 1111 1111 1111 for the trip',
  'Call +7 701 123 45 67 tonight',
  'The gate is `open sesame` here',
  '```js\nconst secret = 7\n```',
  '| Name | Code |\n|---|---|\n| Bob | `alpha` |',
]

async function fillChat() {
  const { api } = bob
  for (const text of texts) await api.sendMessage(chat, text)
  const picture = { uri: 'blob:gone', mime: 'image/png', width: 64, height: 48 }
  await api.sendPhoto(chat, { ...picture, base64: drawPicture(64, 48, 10).toString('base64') })
  await api.sendSticker(chat, 'velmi-cloud/facepalm')
  const film = new File([readFileSync('server/samples/note.mp4')], 'walk.mp4', { type: 'video/mp4' })
  const plan = new File(['Plan'], 'plan.pdf', { type: 'application/pdf' })
  const attached = (file: File) => ({
    uri: 'blob:gone',
    mime: file.type,
    name: file.name,
    size: file.size,
    file,
  })
  await api.sendFile(chat, attached(plan))
  await api.sendVideo(chat, { ...attached(film), width: 400, height: 400, durationMs: 2000 }, 'A walk')
  const options = { options: ['Yes', 'No'], anonymous: false, multiple: false, correct: null }
  await api.createPoll(chat, { question: 'Lake?', ...options })
}

/** Closes whatever a press has opened. */
async function back(page: Page) {
  // `count()` below doesn't wait, so whatever opens late needs this second to appear; otherwise it
  // would stay open over the next message.
  await page.waitForTimeout(1000)
  // One Escape may close just the topmost layer, so up to three are pressed. The count is taken
  // again before each, and with nothing open no key is pressed.
  for (let n = 0; n < 3 && (await page.getByRole('dialog').or(page.getByRole('menu')).count()); n++) {
    await page.keyboard.press('Escape')
    await page.waitForTimeout(400)
  }
  // The press may have led to another screen instead of a dialog; the loop over the messages needs
  // the chat in front again.
  if (!page.url().includes('/chat/')) await page.goBack()
}

test('no press, selection, key or menu takes anything out of a protected chat', async () => {
  const page = await openOnline(server, ann, { path: `/chat/${chat}`, height: 2400 })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText())
  const downloads: unknown[] = []
  page.on('download', download => downloads.push(download))
  await page.getByLabel('Protected chat').waitFor()
  const messages = page.locator('article')
  // Six texts and five others (photo, sticker, file, video, poll) make 11.
  await expect.poll(() => messages.count()).toBe(texts.length + 5)
  await page.evaluate(() => navigator.clipboard.writeText('before'))

  const offered = new Set<string>()
  for (const message of await messages.all()) {
    // Three clicks select a paragraph, so that the copy key would have something to take.
    await message.click({ clickCount: 3, position: { x: 70, y: 20 } })
    await page.keyboard.press('Control+KeyC')
    await back(page)
    await message.click({ button: 'right', position: { x: 70, y: 20 } })
    // `allInnerTexts` doesn't wait either: read too early, it would give no rows and the check on
    // `offered` would pass for nothing.
    await page.getByRole('menu').or(page.getByRole('dialog')).first().waitFor()
    for (const row of await page.getByRole('menuitem').allInnerTexts()) offered.add(row.trim())
    await back(page)
    expect(await clipboard(), await message.innerText()).toBe('before')
  }
  expect([...offered].filter(row => /^(Copy|Forward|Save|Select|Quote|Share)/.test(row))).toEqual([])

  for (const words of ['4111 1111 1111 1111', 'open sesame', 'alpha', 'const secret = 7'])
    await messages.getByText(words).first().click()
  expect(await messages.getByText('Copy', { exact: true }).count()).toBe(0)
  // A phone number still opens its dialog, with a way to call but none to copy.
  await messages.getByText('+7 701 123 45 67').click()
  await page.getByRole('dialog').getByText('Call', { exact: true }).waitFor()
  expect(await page.getByRole('dialog').getByText('Copy', { exact: true }).count()).toBe(0)
  await back(page)
  expect([await clipboard(), downloads]).toEqual(['before', []])
  await page.locator('body').click({ position: { x: 5, y: 5 } })
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.press('Control+KeyC')
  // What isn't a message, as the day's name.
  expect(await clipboard()).not.toMatch(/Plain|Card|Call|gate|secret|alpha|walk|Lake/)
})

test('its protection holds from the first picture, also without a line and where nobody knows of it yet', async () => {
  // Both later pages share this context, and with it the `localStorage` that the first page fills.
  const context = await newPerson({ storage: sessionOf(ann) })
  const open = async () => {
    const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
    await page.locator('article').getByText('Lake?').waitFor()
    return page
  }
  const first = await open()
  await first.getByLabel('Protected chat').waitFor()
  // The chat must be stored before the first page closes, as the later ones can't fetch it.
  await expect
    .poll(() => first.evaluate(id => localStorage.getItem(`velmo.cache.chat.${id}`) !== null, chat))
    .toBe(true)
  await first.close()

  await context.addInitScript(() => {
    document.hasFocus = () => false
    // Looks once a frame. The mark is not taken off again, so a single frame with messages and no
    // cover fails the test, even if the cover comes right after.
    const look = () => {
      const shown = document.querySelector('article') !== null
      if (shown && !document.body.textContent.includes('Protected chat hidden'))
        document.documentElement.dataset.bare = 'yes'
      requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  await context.route(/\/sb\//, route => route.abort())
  // The first round still has the stored privacy entry, and its end removes it. In the second
  // round the label is therefore missing, yet the messages must stay covered.
  for (const known of [true, false]) {
    const page = await open()
    await page.waitForTimeout(1500)
    expect(await page.evaluate(() => document.documentElement.dataset.bare)).toBeUndefined()
    expect(await page.getByLabel('Protected chat').count()).toBe(known ? 1 : 0)
    await page.evaluate(() => localStorage.removeItem('velmo.cache.privacy'))
    await page.close()
  }
})
