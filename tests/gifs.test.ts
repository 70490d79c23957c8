/*
 * These tests play GIF sending from end to end: Ann and Bob share one test server and one direct
 * chat, and what one page sends is looked for on the other. The last test needs no server and runs
 * on openApp with routed answers. The chat is shared state, so messages pile up from test to test,
 * and the fourth test saves the GIF that the third one sent last. Two helpers form a pair: film
 * writes its seconds as brightness, and secondShown reads a second back from a picture.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { restingPlace } from './support/calm'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
/**
 * One folder for the whole run. Both film and secondShown look names up in it, so a file written
 * here under a plain name can be measured by that name.
 */
const films = mkdtempSync(join(tmpdir(), 'velmo-gifs-'))
beforeAll(async () => {
  // The order matters: nobody can join before the server runs, and open_dm needs Bob's id.
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  rmSync(films, { recursive: true })
  await closeApp()
  await server.close()
})

const open = (person: Somebody, look = {}) => openOnline(server, person, { path: `/chat/${chat}`, ...look })
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
const search = (page: Page) => page.getByPlaceholder('Search GIFs')
const gif = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function openGifs(page: Page) {
  await page.getByRole('main').getByRole('button', { name: 'Stickers' }).last().click()
  await tab(page, 'GIFs').click()
}

/** A film that shows its seconds as brightness: each second is five levels lighter. */
function film(name: string, seconds: number) {
  const path = join(films, name)
  // Second 10 has the brightness 16 + 5 * 10 = 66, and the last second of the 40-second film 16 +
  // 5 * 39 = 211, still below 235, where the limited range of video ends. The colour parts stay at
  // 128, which is grey. The expression must hold no space, because the arguments are split at
  // spaces below.
  const clock = `color=black:s=320x240:r=10:d=${seconds},geq=lum='16+5*floor(T)':cb=128:cr=128`
  const tone = `sine=440:d=${seconds}`
  const args = `-v error -f lavfi -i ${clock} -f lavfi -i ${tone} -shortest -c:v libx264 -pix_fmt yuv420p -c:a aac`
  // No shell is started, so the quotes in the filter reach ffmpeg itself. The path is added after
  // the split and stays one argument whatever it contains.
  execFileSync('ffmpeg', ['-y', ...args.split(' '), path])
  return path
}

const bubble = (page: Page) => page.getByRole('article').getByRole('button', { name: 'GIF' })

/** Which second the first picture of a film shows. */
function secondShown(name: string) {
  const args = `-v error -i ${join(films, name)} -frames:v 1 -f rawvideo -pix_fmt gray -`
  // The output is one raw grey picture with one byte per pixel, and the first byte is enough
  // because a film has the same brightness all over. An empty output would count as 0.
  const [light = 0] = execFileSync('ffmpeg', args.split(' '))
  // Grey output stretches the video range of 219 steps to 255. Brightness 66 comes out as about
  // 58, and 58 * 219 / 255 / 5 = 9.96 rounds to 10. The rounding also swallows small losses from
  // encoding.
  return Math.round((light * 219) / 255 / 5)
}

test('a found GIF reaches the other person: alone, again, with a text and as a reaction', async () => {
  const [page, other] = await Promise.all([open(ann), open(bob)])
  const asked: string[] = []
  let uploads = 0
  // Requests without a question, such as the one for the list shown at first, are left out of
  // asked. Uploads are counted to tell a first sending from a repeated one.
  page.on('request', request => {
    const url = new URL(request.url())
    if (url.pathname.endsWith('/gifs') && url.searchParams.get('q')) asked.push(url.searchParams.get('q')!)
    if (url.pathname === '/v1/uploads') uploads += 1
  })
  await openGifs(page)
  // The keys follow each other by 40 ms, so a panel that asked at each letter would leave "m" or
  // "mo" in asked, and the comparison with ['moon'] would fail.
  await search(page).pressSequentially('moon', { delay: 40 })
  // Waiting until a GIF of the first list is gone makes sure that the click below meets the search
  // results.
  await expect.poll(() => gif(page, 'Party time').count()).toBe(0)
  await expect.poll(() => asked).toEqual(['moon'])
  await gif(page, 'Moonwalk').click()
  await bubble(other).waitFor()
  // The first sending takes two uploads. The count must still be two after the second sending of
  // the same GIF, so nothing is uploaded again.
  expect(uploads).toBe(2)
  // The panel has made room for it.
  expect(await gif(page, 'Moonwalk').count()).toBe(0)
  await openGifs(page)
  await gif(page, 'Moonwalk').first().click()
  await expect.poll(() => bubble(other).count()).toBe(2)
  expect(uploads).toBe(2)

  await writingIn(page).fill('Look at this')
  await openGifs(page)
  // With a text in the field, the GIF waits for Enter and goes out in one message with the text,
  // unlike the two before, which left at the press.
  await gif(page, 'Moonwalk').first().click()
  await writingIn(page).press('Enter')
  const message = other.getByRole('article').filter({ hasText: 'Look at this' })
  await message.locator('img[src*="/media/moonwalk/"]').waitFor()

  await message.getByText('Look at this').click({ button: 'right' })
  await other.getByRole('button', { name: 'More reactions' }).click()
  const picker = other.getByRole('dialog', { name: 'Reaction' })
  await picker.getByRole('tab', { name: 'GIFs' }).click()
  // A reaction is chosen from the found GIFs alone, so the picker has no tab for one's own.
  expect(await picker.getByRole('tab', { name: 'Mine' }).count()).toBe(0)
  await picker.getByRole('button', { name: 'So funny' }).click()
  await page.locator('article [aria-pressed] img[src*="/media/laughdragon/"]').waitFor()
  expect([page.errors, other.errors]).toEqual([[], []])

  // At the next start the chat shows at first what it has kept: a copy in the memory of a page that is gone.
  await page.route('**/rest/v1/messages?*', async route => {
    // The messages are held back for 1.5 s, which leaves time for the kept copy to be drawn first.
    // The catch covers a request whose page has gone in the meantime.
    await new Promise(done => setTimeout(done, 1500))
    await route.continue().catch(() => {})
  })
  await page.reload()
  await bubble(page).first().waitFor()
  await expect
    .poll(() =>
      bubble(page).evaluateAll(all =>
        all.map(each => {
          // An address that starts with blob:http belongs to a page and dies with it at the
          // reload, so a film that still used it could not play. A time above zero shows that the
          // film really runs. The two entries are the GIFs sent alone.
          const film = each.querySelector('video')
          return Boolean(film && film.currentTime > 0 && !film.src.startsWith('blob:http'))
        }),
      ),
    )
    .toEqual([true, true])
})

test('a GIF stands in the chat at once, while its film is still fetched, and says when that fails', async () => {
  const page = await open(ann)
  let give = () => {}
  // The function given to a Promise runs at once, so give is already the real one when the route
  // is set up.
  const given = new Promise<void>(done => {
    give = done
  })
  await page.route('**/partycat/loop.mp4', async route => {
    // The panel's own video element asks for the same file and must get it. Only the app's fetch
    // is held, and it is broken off once give is called.
    if (route.request().resourceType() !== 'fetch') return route.continue().catch(() => {})
    await given
    await route.abort().catch(() => {})
  })
  await openGifs(page)
  await gif(page, 'Party time').click()
  const sent = page.getByRole('article').last()
  // The still picture has to be there before give is called, while the film is certainly not
  // fetched yet.
  await sent.locator('img[src*="partycat/200w_s"]').waitFor()
  give()
  await page.getByText('The GIF didn’t download').waitFor()
})

test('of a long film the chosen piece is kept, a short one as it is, and both can be sent', async () => {
  const page = await open(ann)
  await openGifs(page)
  await tab(page, 'Mine').click()
  const sheet = page.getByRole('dialog', { name: 'New GIF' })
  async function pick(path: string) {
    await gif(page, 'Add a GIF').click()
    // The wait for the chooser starts before the click, or the event could pass unheard.
    const chooser = page.waitForEvent('filechooser')
    await sheet.getByRole('button', { name: 'From files' }).click()
    await (await chooser).setFiles(path)
    await sheet.locator('video').waitFor()
  }
  const save = async () => {
    await sheet.getByRole('button', { name: 'Save' }).click()
    // A busy machine cuts a film slower than it plays.
    await sheet.waitFor({ state: 'detached', timeout: 180_000 })
  }
  /** The newest one's bytes. */
  async function kept() {
    // Newest first, so data[0] is the GIF saved last. Its file lies under the person's id and the
    // GIF's id, and is read back through a signed link.
    const { data } = await ann.db.from('my_gifs').select('*').order('created_at', { ascending: false })
    const link = await ann.db.storage.from('gifs').createSignedUrl(`${ann.id}/${data![0].id}`, 60)
    const file = await fetch(link.data!.signedUrl)
    return { ...data![0], bytes: Buffer.from(await file.arrayBuffer()) }
  }

  await pick(film('clock.mp4', 40))
  const piece = sheet.getByRole('slider', { name: 'Chosen piece' })
  const { x, y, width, height } = await restingPlace(piece.locator('../..'))
  // The strip stands for 40 s, so the press lands at 4 s, inside the piece that starts out as 0 to
  // 15 s. The move to 0.35 covers a quarter of the strip, 10 s, and the piece becomes 10 to 25 s.
  await page.mouse.move(x + 0.1 * width, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 0.35 * width, y + height / 2, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => piece.getAttribute('aria-valuetext')).toBe('10.0 s – 25.0 s · 15.0 s')
  await sheet.getByText('10.0 s – 25.0 s · 15.0 s').waitFor()
  const playsAt = () => sheet.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime)
  await expect.poll(playsAt).toBeGreaterThan(10)
  await save()
  const long = await kept()
  expect(long).toMatchObject({ width: 320, height: 240, has_sound: true, has_poster: true })
  expect(long.duration_ms).toBeLessThanOrEqual(15_000)
  writeFileSync(join(films, 'kept.mp4'), long.bytes)
  // The first picture shows second 10, which proves that the cut begins where the piece was put
  // and not at the film's start.
  expect(secondShown('kept.mp4')).toBe(10)

  const short = film('short.mp4', 12)
  await pick(short)
  // Twelve seconds need no choice, so there is no slider, and the file must be stored byte for
  // byte.
  expect(await piece.count()).toBe(0)
  await save()
  expect((await kept()).bytes.equals(readFileSync(short))).toBe(true)

  const mine = gif(page, 'GIF, With sound')
  await expect.poll(() => mine.count()).toBe(2)
  // From now on the server has the only copy.
  await page.reload()
  await openGifs(page)
  await mine.nth(1).waitFor()
  // Earlier tests have left GIFs in this chat, so the new one is counted from here.
  const before = await bubble(page).count()
  await writingIn(page).fill('Half a')
  await openGifs(page)
  await mine.first().click()
  await expect.poll(() => bubble(page).count()).toBe(before + 1)
  // One's own GIF goes out at the press and leaves the half-written text alone.
  expect(await writingIn(page).inputValue()).toBe('Half a')
  expect(page.errors).toEqual([])
})

test('a GIF of a chat is kept, and one that can’t be taken away comes back', async () => {
  const page = await open(bob)
  // The last GIF in the chat is the one with sound that Ann sent in the test before, hence the
  // name looked for below.
  await bubble(page).last().click({ button: 'right' })
  const menu = page.getByRole('dialog')
  await menu.getByRole('button', { name: 'More', exact: true }).click()
  await menu.getByRole('button', { name: 'Save to My GIFs' }).click()
  await page.getByText('Saved to My GIFs').waitFor()
  await openGifs(page)
  await tab(page, 'Mine').click()
  const mine = gif(page, 'GIF, With sound')
  const remove = async () => {
    await mine.click({ button: 'right' })
    await page
      .getByRole('dialog', { name: 'GIF', exact: true })
      .getByRole('button', { name: 'Remove from mine' })
      .click()
    const question = page.getByRole('dialog', { name: 'Remove from My GIFs?' })
    await question.getByRole('button', { name: 'Remove from mine' }).click()
  }
  // Just the first removal fails. The GIF has to be back after the message, and the second try,
  // with the same steps, goes through.
  server.fail({ on: 'DELETE /sb/rest/v1/my_gifs', times: 1, answer: { status: 500, json: {} } })
  await remove()
  await page.getByRole('dialog', { name: 'Couldn’t save the GIF' }).getByRole('button').last().click()
  expect(await mine.count()).toBe(1)
  await remove()
  await expect.poll(() => mine.count()).toBe(0)
  await gif(page, 'Add a GIF').waitFor()
})

test('only GIFs near the window hold a picture, and only the last question is answered', async () => {
  const page = await openApp({ path: '/chats' })
  const found = (word: string, count: number) =>
    Array.from({ length: count }, (_, n) => ({
      id: `${word}${n}`,
      title: `${word} ${n}`,
      width: 4,
      height: 3,
      preview: '/media/catlove/200w_d.webp',
      still: '/media/catlove/200w_s.gif',
      mp4: '/media/catlove/loop.mp4',
    }))
  await page.route(/sticker-tools\/gifs/, async route => {
    const word = new URL(route.request().url()).searchParams.get('q')!
    if (word === 'slow') await page.waitForTimeout(1500)
    // An empty question gets 300 GIFs named "any", and a word gets three of its own. All of them
    // share the same picture files, so pictures can be counted by their address.
    const items = found(word || 'any', word ? 3 : 300)
    await route.fulfill({ json: { items, next: null } }).catch(() => {})
  })
  await page.getByText('Айгерим Омарова').first().click()
  await openGifs(page)
  await gif(page, 'any 299').waitFor()
  const pictures = page.locator('img[src*="/media/"]')
  // The button of the last GIF exists although most of the 300 hold no picture; at most 80 may
  // have one at a time, also after scrolling to the middle.
  expect(await pictures.count()).toBeLessThanOrEqual(80)
  await gif(page, 'any 150').scrollIntoViewIfNeeded()
  await expect.poll(() => gif(page, 'any 150').locator('img').getAttribute('src')).toContain('200w_d')
  expect(await pictures.count()).toBeLessThanOrEqual(80)

  await search(page).fill('slow')
  // After 700 ms the question "slow" is on its way but not answered. Its answer comes 1.5 s after
  // it was asked, so the later wait of 1.5 s reaches beyond it, and a late answer that replaced
  // "quick" would show.
  await page.waitForTimeout(700)
  await search(page).fill('quick')
  await gif(page, 'quick 0').waitFor()
  await page.waitForTimeout(1500)
  expect(await gif(page, 'slow 0').count()).toBe(0)
})
