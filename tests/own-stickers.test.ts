/*
 * Follows stickers that people made themselves through a chat between Ann and Bob. make and send
 * put stickers and messages straight into the backend, and the pages then have to show, add,
 * suggest and play them. An image is recognised by the sticker's id in its address, so the same id
 * links the uploaded file, the message body and the picture on screen. The tests also check that
 * the pages collected no errors.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { root } from '../scripts/ensure.mjs'
import { good, type Somebody } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

async function make(person: Somebody, picture: string, p_emoji: string, p_pack?: string) {
  // One id serves for the file and the row. The file is uploaded first, so the sticker's row isn't
  // created before there is a picture for it. Without a pack, p_pack is left out of the call
  // altogether.
  const p_id = crypto.randomUUID()
  const bytes = readFileSync(`${root}interface/assets/stickers/${picture}.webp`)
  await good(person.db.storage.from('stickers').upload(p_id, bytes, { contentType: 'image/webp' }))
  const { error } = await person.db.rpc('create_sticker', { p_id, p_emoji, ...(p_pack && { p_pack }) })
  if (error) throw error
  return p_id
}

/**
 * The emoji is the same for whatever sticker is sent, also for one that was made with another. The
 * row's id comes back, so that a reaction can refer to it.
 */
const send = (person: Somebody, sticker: string) =>
  good(
    person.db
      .from('messages')
      .insert({ conversation_id: chat, body: `u/${sticker}`, message_type: 'sticker', sticker_emoji: '🦊' })
      .select('id')
      .single(),
  )
const open = (person: Somebody, storage = {}) =>
  openOnline(server, person, { path: `/chat/${chat}`, storage })
/**
 * Finds the picture in messages and in reactions alike, but not a still one, which is drawn on a
 * canvas.
 */
const shown = (page: Page, sticker: string) => page.locator(`article img[src*="${sticker}"]`)
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

async function openPanel(page: Page) {
  // The last one, because a message with stickers has a button of that name as well.
  await page.getByRole('main').getByRole('button', { name: 'Stickers' }).last().click()
  await tab(page, 'Stickers').click()
}

test('a pack goes from its maker to whoever meets a sticker of it, and to their other devices', async () => {
  const pack = await good(ann.db.rpc('create_sticker_pack', { p_title: 'Tea time' }))
  const pictures = ['velmi-cloud/like', 'velmi-cloud/laugh', 'velmi-cloud/hug']
  const stickers: string[] = []
  // One after the other and not at once, so that the order of making is known: the sheet is
  // expected to show the second one made at nth(1).
  for (const picture of pictures) stickers.push(await make(ann, picture, '🦊', pack))
  const [first, second] = stickers as [string, string]
  await send(ann, first)

  // Two pages for Bob stand for two devices. The pack is added on the first, and the second has to
  // learn of it.
  const [page, other] = await Promise.all([open(bob), open(bob)])
  await openPanel(other)
  expect(await tab(other, 'Tea time').count()).toBe(0)
  await other.keyboard.press('Escape')

  await shown(page, first).click()
  const sheet = page.getByRole('dialog', { name: 'Tea time' })
  await sheet.getByRole('button', { name: 'Add pack · 3' }).click()
  await sheet.getByRole('button', { name: 'Remove pack' }).waitFor()
  // All three carry the same emoji, so the position tells them apart.
  await sheet.getByRole('button', { name: '🦊' }).nth(1).click()
  await shown(page, second).waitFor()

  const fire = { emoji: '🔥', sticker: `u/${first}` }
  const { id } = await send(bob, second)
  await good(
    ann.db
      .from('message_reactions')
      .insert({ message_id: id, ...fire })
      .select('emoji'),
  )
  await page.locator(`article [aria-pressed] img[src*="${first}"]`).waitFor()

  // The other page is never reloaded. After ten seconds its panel, opened anew, has to show the
  // added pack, and after ten more the new title.
  await other.waitForTimeout(10_000)
  await openPanel(other)
  await tab(other, 'Tea time').waitFor()
  await other.keyboard.press('Escape')
  await good(ann.db.rpc('rename_sticker_pack', { p_pack: pack, p_title: 'Tea' }).select())
  await other.waitForTimeout(10_000)
  await openPanel(other)
  // The name is matched exactly, so a tab still called "Tea time" wouldn't pass.
  await tab(other, 'Tea').waitFor()
  expect([...page.errors, ...other.errors]).toEqual([])
})

test('a loose sticker is offered, and stickers go out with a text', async () => {
  const loose = await make(ann, 'dragons/love', '🐲')
  await send(ann, loose)
  const [page, theirs] = await Promise.all([open(bob), open(ann)])
  await shown(page, loose).click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('button', { name: '🐲' }).waitFor()
  // Exact, or "Add pack" would match too. The button has to go once the sticker is added.
  await expect.poll(() => page.getByRole('button', { name: 'Add', exact: true }).count()).toBe(0)
  await page.keyboard.press('Escape')

  await writingIn(page).fill('Great 🐲')
  // A locator looks anew at each use, so this one also serves for the suggestion further down.
  const suggested = page.getByRole('button', { name: '🐲' })
  await suggested.click()
  await suggested.click()
  // Two presses pick the sticker twice and one is taken away again, so the dialog has to show
  // exactly one.
  await page.getByRole('button', { name: 'Remove' }).last().click()
  await writingIn(page).press('Enter')
  const message = theirs.locator('article', { hasText: 'Great' })
  await message.getByRole('button', { name: 'Stickers' }).click()
  const large = theirs.getByRole('dialog', { name: 'Stickers' })
  await large.getByText('Great').waitFor()
  expect(await large.locator(`img[src*="${loose}"]`).count()).toBe(1)
  await theirs.keyboard.press('Escape')

  await writingIn(page).fill('🐲')
  await suggested.click()
  // The one Ann sent, the one beside "Great" and this one make three. With nothing but the emoji
  // written, the press sends at once and leaves the field empty.
  await expect.poll(() => shown(theirs, loose).count()).toBeGreaterThan(2)
  expect(await writingIn(page).inputValue()).toBe('')
  expect([...page.errors, ...theirs.errors]).toEqual([])
})

test('where pictures stand still, the first press moves a sticker', async () => {
  const sticker = await make(ann, 'tumbel-live/like', '👍')
  await send(ann, sticker)
  const page = await open(bob, { 'velmo.appearance': JSON.stringify({ gifAutoplay: false }) })
  const still = page.locator('article canvas').last()
  await expect
    .poll(() =>
      still.evaluate((canvas: HTMLCanvasElement) => {
        // Reads the alpha of the pixel in the middle. An untouched canvas is transparent and gives
        // 0, so 255 means that the picture has been drawn.
        const { width, height } = canvas
        return canvas.getContext('2d')!.getImageData(width / 2, height / 2, 1, 1).data[3]
      }),
    )
    .toBe(255)
  // Until the press there is no image element for the sticker, just the canvas; the press brings
  // the image.
  expect(await shown(page, sticker).count()).toBe(0)
  await still.click()
  await shown(page, sticker).waitFor()
  expect(page.errors).toEqual([])
})
