/*
 * Sends messages of several kinds and checks how each is named or drawn where people meet it: in a
 * forward, above its comments, and in a channel opened by somebody who only looks in. One server
 * and three joined people serve both the setup and the tests, so chats and posts stay for the
 * tests that follow. Content goes in through a person's `api`; a page opened as one of them then
 * shows the result, which is read from the page or asked of the `api` again.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type RemotePerson,
  type RemoteServer,
  startRemote,
} from '../interface/src/providers/messenger/remote/core/testing'
import { drawPicture } from '../server/picture'
import { closeApp } from './support/app'
import { openOnline } from './support/online'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let cat: RemotePerson
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob, cat] = await Promise.all([
    server.join('annie', 'Ann Lee'),
    server.join('bobby', 'Bob Ray'),
    server.join('cat_low', 'Cat Low'),
  ])
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * The size is stated beside the bytes, so 64 and 48 must stay equal to what `drawPicture` is
 * given. Only `base64` carries the picture, since no blob is made for the `uri`.
 */
const picture = (hue: number) => {
  const base64 = drawPicture(64, 48, hue).toString('base64')
  return { uri: 'blob:gone', base64, mime: 'image/png', width: 64, height: 48 }
}

test('a photo that has no link yet is forwarded as a photo', async () => {
  const chat = await ann.api.openDm(bob.id)
  await bob.api.sendPhoto(chat, picture(10))
  const toCat = await ann.api.openDm(cat.id)
  await cat.api.sendMessage(toCat, 'Hi')
  const page = await openOnline(server, ann, { path: '/chats' })
  // Without a signed link the photo stays at 'Loading…', the text the right click below looks for.
  // The route has to stand before the chat is opened, or the link could arrive first.
  await page.route('**/object/sign/**', route => route.abort())
  await page.goto(`${server.url}/chat/${chat}`)
  await page.locator('article').getByText('Loading…').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Forward', exact: true }).click()
  await page.getByRole('checkbox', { name: 'Cat Low' }).click()
  await page.getByLabel('Send · 1').click()
  await page.getByRole('dialog', { name: 'Forwarded' }).getByText('Done').click()
  // The chat already holds Cat's 'Hi', so the last message is taken as the forwarded copy. It must
  // name Bob, who sent the photo first, and not Ann, who passed it on.
  const copy = (await cat.api.listMessages(toCat)).at(-1)!
  expect(copy).toMatchObject({ forwardedFrom: bob.id, attachment: { kind: 'image' } })
  for (const { api } of [ann, cat])
    expect((await api.listConversations()).find(({ id }) => id === toCat)).toMatchObject({
      previewType: 'image',
    })
})

/**
 * The sample is read by a relative path, so the tests have to be started from the directory that
 * holds `server`.
 */
const [plan, film] = [
  new File(['Plan'], 'plan.pdf', { type: 'application/pdf' }),
  new File([readFileSync('server/samples/note.mp4')], 'walk.mp4', { type: 'video/mp4' }),
]
const attached = (file: File) => ({
  uri: 'blob:gone',
  mime: file.type,
  name: file.name,
  size: file.size,
  file,
})
const voice = {
  uri: 'data:audio/webm;codecs=opus;base64,GkXfowAAAAAAAAA=',
  mime: 'audio/mp4',
  durationMs: 900,
}
const game = 'Up for it? https://app.velmo.example/g/chess?id=ab12cd'

test('a post without words shows above its comments what it is', async () => {
  const channel = await server.makeChannel('News', ann, [bob])
  const { api } = ann
  // Each pair is a sent post and the words its card should show; `as const` keeps the pairs
  // tuples, so `id` and `words` get their own types in the loop.
  const posts = [
    [await api.sendSticker(channel, 'velmi-cloud/facepalm'), ''],
    [await api.sendFile(channel, attached(plan)), 'File · plan.pdf'],
    [await api.sendVoice(channel, voice), 'Voice message'],
    [await api.sendMessage(channel, game), 'Chess — game'],
  ] as const
  const page = await openOnline(server, bob, { path: '/chats' })
  for (const [{ id }, words] of posts) {
    await page.goto(`${server.url}/comments/${id}?conv=${channel}`)
    const card = page.locator('[class*=card]').first()
    if (process.env.SHOTS) await page.waitForTimeout(1500)
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/${id}.png` })
    // A post with no words to expect is recognised by a drawn element instead.
    await (words ? card.getByText(words) : card.locator('img, canvas, svg').first()).waitFor()
    // Neither a sticker's internal name nor the raw address of the game may show up as text.
    expect(await card.textContent()).not.toMatch(/velmi-cloud|https/)
  }
})

test('whoever looks into a channel sees what each post is, in any window', async () => {
  const { api } = ann
  const channel = await api.createChannel('Lake', 'lake_news', '', true)
  const bytes = new Uint8Array(readFileSync('interface/assets/stickers/velmi-cloud/hug.webp'))
  const drawn = await api.createSticker(
    { bytes, mime: 'image/webp', uri: 'blob:gone', animated: false },
    '🦊',
  )
  const sides = { width: 400, height: 400, durationMs: 2000 }
  await api.sendSticker(channel, 'velmi-cloud/facepalm')
  await api.sendSticker(channel, drawn.id)
  await api.sendSticker(channel, 'nobody/knows')
  await api.sendFile(channel, attached(plan))
  await api.sendVoice(channel, voice)
  await api.sendVideo(channel, { ...attached(film), ...sides }, '')
  await api.sendPhoto(channel, picture(200))
  await api.sendMessage(channel, game)
  for (const width of [1180, 420]) {
    // High enough for all of them.
    const page = await openOnline(server, cat, { path: '/c/lake_news', width, height: 2600 })
    const posts = page.locator('article')
    const seen = () =>
      posts.evaluateAll(all =>
        all.map(post => {
          // Cuts the time of day off the end: 'File 12:05' becomes 'File'. The pattern wants two
          // digits before the colon, so a video's length such as '0:02' survives.
          const words = (post as HTMLElement).innerText.replace(/\s*\d\d:\d\d$/, '')
          // Where no text is left, the number of pictures stands for the post.
          return words || post.querySelectorAll('img, canvas').length
        }),
      )
    // The entries follow the order of sending. Two stickers draw one picture each, the unknown
    // 'nobody/knows' falls back to its word, and 2000 ms of video read as '0:02'. Polling gives
    // the pictures time to appear.
    await expect.poll(seen).toEqual([1, 1, 'Sticker', 'File', 'Voice message', '0:02', 1, 'Chess — game'])
    if (process.env.SHOTS) await page.waitForTimeout(1500)
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/preview-${width}.png` })
  }
})
