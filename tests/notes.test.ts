/*
 * Tests the note editor where work could get lost or slow: full storage, two tabs, a closing tab,
 * long notes, photos, drawings and empty notes. Many start from localStorage that stored() fills,
 * and read the editor through text and lines. Pages in one context share that storage, which is
 * how tabs meet and how a later page finds what an earlier one wrote. Contexts made by person are
 * closed after each test, so nothing carries over.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, expect, it } from 'vitest'
import { closeApp, newPerson, openApp } from './support/app'
import { restingPlace } from './support/calm'
import { front } from './support/moves'
import { coloured } from './support/pictures'

const OWNER = 'velmo.space.demo-user'
const contexts: Awaited<ReturnType<typeof newPerson>>[] = []

async function person(look: Parameters<typeof newPerson>[0] = {}) {
  const context = await newPerson(look)
  contexts.push(context)
  return context
}
afterEach(async () => {
  // splice empties the list while handing it over, so no context is closed a second time after the
  // next test.
  for (const context of contexts.splice(0)) await context.close()
})
afterAll(closeApp)

const text = (page: Page) => page.getByLabel('Note text')
const lines = (page: Page) => text(page).locator('[data-text]')

async function newNote(page: Page, words = '') {
  await page.getByRole('button', { name: 'New note' }).first().click()
  await text(page).waitFor()
  // Types without a click, so a new note must take the focus by itself. Without words it is left
  // just as it was begun.
  if (words) await page.keyboard.type(words)
}

/** A storage with these notes, each of so many lines. */
function stored(notes: Record<string, number>) {
  const ids = Object.keys(notes)
  // Falling times keep the given order, newest first: Old gets 1000 and Mine 999.
  const index = ids.map((id, at) => ({ id, kind: 'note', title: id, preview: '', updatedAt: 1000 - at }))
  const bodies = ids.map(id => {
    // The first block is the title and counts as a line, so { Mine: 1 } is a note with nothing but
    // its title.
    const blocks = Array.from({ length: notes[id]! }, (_, n) => ({
      id: `${id}${n}`,
      type: n ? 'text' : 'title',
      text: n ? `Line ${n} of this note` : id,
    }))
    return [`${OWNER}.doc.${id}`, JSON.stringify({ kind: 'note', blocks })]
  })
  return { [`${OWNER}.index`]: JSON.stringify(index), ...Object.fromEntries(bodies) }
}

it('300 words typed into a full storage are there once another note is gone, and after a reload', async () => {
  const page = await openApp({
    context: await person({ storage: stored({ Old: 3000, Mine: 1 }) }),
    path: '/space',
  })
  await page.evaluate(() => {
    // Starts with a million characters and halves down to one. At each size it writes until the
    // quota throws, so the smaller pieces fill the gaps that the larger ones left.
    for (let size = 2 ** 20; size >= 1; size = Math.floor(size / 2))
      try {
        for (let n = 0; ; n++) localStorage.setItem(`filling.${size}.${n}`, 'x'.repeat(size))
      } catch {
        // Full for this size.
      }
  })
  await page.getByRole('button', { name: /^Mine/ }).click()
  await text(page).click()
  await page.keyboard.press('End')
  // These few letters are enough to meet the full storage and bring up the warning.
  await page.keyboard.type(' and')
  await page.getByText('Out of space').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Out of space').waitFor({ state: 'hidden' })
  await text(page).click()
  await page.keyboard.press('End')
  const words = Array.from({ length: 300 }, (_, n) => `word${n}`).join(' ')
  // One input per word, written while the storage is still full.
  for (const word of words.split(' ')) await page.keyboard.insertText(` ${word}`)
  // The note is left before any room is made, so its words must outlive the editor's screen
  // without having been stored.
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: /^Old/ }).click({ button: 'right' })
  await page.getByText('Delete', { exact: true }).click()
  await page.getByText('can’t be undone').waitFor()
  // The first "Delete" is the menu's; the last one on the page is now that of the question.
  await page.getByText('Delete', { exact: true }).last().click()
  await page.getByRole('button', { name: /^Old/ }).waitFor({ state: 'detached' })
  await page.getByRole('button', { name: /^Mine/ }).click()
  const whole = `Mine and ${words}`
  await expect.poll(() => lines(page).allTextContents()).toEqual([whole])
  // The check before this could be met from memory; after the reload the words can only come from
  // storage.
  await page.reload()
  await expect.poll(() => lines(page).allTextContents()).toEqual([whole])
})

it('two tabs that make three notes each, in turns, both list six', async () => {
  const context = await person()
  // Both tabs are open before the first note is made. A tab that wrote back its own old list would
  // drop the notes of the other.
  const tabs = [await openApp({ context, path: '/space' }), await openApp({ context, path: '/space' })]
  for (const n of [1, 2, 3])
    for (const [at, tab] of tabs.entries()) {
      await newNote(tab, `Note ${n} of tab ${at}`)
      await tab.getByRole('button', { name: 'Back' }).click()
      await tab.getByRole('button', { name: `Note ${n} of tab ${at}` }).waitFor()
    }
  for (const tab of tabs)
    await expect.poll(() => tab.getByRole('button', { name: / of tab / }).count()).toBe(6)
})

it('a note that is open in two tabs keeps what each of them writes', async () => {
  const context = await person({ storage: stored({ Plans: 2 }) })
  const tabs = [await openApp({ context, path: '/space' }), await openApp({ context, path: '/space' })]
  for (const tab of tabs) await tab.getByRole('button', { name: /^Plans/ }).click()
  const [first, second] = tabs as unknown as [Page, Page]
  const write = async (tab: Page, line: number, words: string) => {
    await tab.bringToFront()
    await lines(tab).nth(line).click()
    await tab.keyboard.press('End')
    await tab.keyboard.type(words)
  }
  await write(first, 0, ' for May')
  // Waits until the second tab has the words before it writes itself, so the edits come in turns
  // and not at the same moment.
  await expect.poll(() => lines(second).nth(0).textContent()).toBe('Plans for May')
  await write(second, 1, ', and more')
  await expect.poll(() => lines(first).nth(1).textContent()).toBe('Line 1 of this note, and more')
  // The caret is where it was.
  await first.bringToFront()
  await first.keyboard.type(' or June')
  // Each tab has changed another line, and the second must now show both changes whole.
  await expect
    .poll(() => lines(second).allTextContents())
    .toEqual(['Plans for May or June', 'Line 1 of this note, and more'])
})

it('a word typed right before the tab closes is kept', async () => {
  const context = await person()
  const page = await openApp({ context, path: '/space' })
  await newNote(page, 'Last words')
  // With runBeforeUnload, close() does not wait for the page to be gone, so its event is awaited,
  // and listened for beforehand. Nothing pauses between the last letter and the closing, so a
  // delayed save has no time to run by itself.
  const closed = page.waitForEvent('close')
  await page.close({ runBeforeUnload: true })
  await closed
  const next = await openApp({ context, path: '/space' })
  await next.getByRole('button', { name: 'Last words' }).waitFor()
})

it('a letter changes one line of a long note, and costs little more than in a short one', async () => {
  const page = await openApp({ context: await person({ storage: stored({ Short: 200, Long: 8000 }) }) })
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Performance.enable')
  const spent = async () => {
    const { metrics } = await cdp.send('Performance.getMetrics')
    // The metric is a running total in seconds. Times 1000 it is milliseconds, and the difference
    // of two readings is the script time between them.
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000
  }
  async function cost(id: string) {
    await page.goto(`${new URL(page.url()).origin}/note/${id}`)
    await lines(page).nth(100).click()
    await page.keyboard.type('warm up')
    // Lets the work set off by loading and warming up end before anything is counted.
    await page.waitForTimeout(1000)
    await text(page).evaluate(root => {
      const touched = new Set<Node>()
      Object.assign(window, { touched })
      new MutationObserver(all => {
        // Books each change to the nearest line above its target, or to the editor itself if there
        // is none. One entry after sixty letters means that no other line was touched.
        for (const { target } of all) touched.add((target.parentElement ?? root).closest('[data-id]') ?? root)
      }).observe(root, { subtree: true, childList: true, characterData: true, attributes: true })
    })
    // Sorted, the sixty readings give their upper middle one, at index 30.
    const costs: number[] = []
    let before = await spent()
    for (let n = 0; n < 60; n++) {
      await page.keyboard.type('e')
      const after = await spent()
      costs.push(after - before)
      before = after
    }
    expect(await page.evaluate(() => (window as unknown as { touched: Set<Node> }).touched.size)).toBe(1)
    // Their mean would have in it whatever else kept the machine busy.
    return costs.sort((a, b) => a - b)[30]!
  }
  // One after the other, since both use the same page and its one running total.
  const [short, long] = [await cost('Short'), await cost('Long')]
  // In milliseconds. To go through all lines at each letter takes three.
  expect(long - short).toBeLessThan(1.5)
})

it('going back right after a photo was picked takes it along', async () => {
  const page = await openApp({ context: await person(), path: '/space' })
  await newNote(page, 'With a photo')
  // Large on purpose: 4000 by 3000 comes back as 1280 by 960, both sides divided by 3.125. The
  // size thus also proves that the reduced picture is what the note kept.
  const [photo] = await coloured(page, 1, 4000, 3000)
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Photo' }).click()
  const chooser = await choosing
  await chooser.setFiles([
    { name: 'a.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(photo!.base64, 'base64') },
  ])
  // Pressed without waiting for the picture to appear, so its preparation must go on after the
  // editor is left.
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'With a photo' }).click()
  const size = () =>
    text(page)
      .locator('img')
      .evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight])
  await expect.poll(size).toEqual([1280, 960])
})

it.each(['mouse', 'touch'])(
  'drawn by %s: a dot, a quick spiral, and an eraser across ten lines',
  async how => {
    const page = await openApp({ context: await person({ touch: how === 'touch' }), path: '/space' })
    const cdp = await page.context().newCDPSession(page)
    await newNote(page)
    await page.getByRole('button', { name: 'Draw' }).click()
    const sheet = page.getByRole('dialog')
    const canvas = sheet.locator('svg[viewBox^="0 0 1000"]')
    await page.waitForTimeout(500)
    // Measured once and used for all strokes; taken while the sheet still moves, it would put each
    // point in the wrong place.
    const box = await restingPlace(canvas)
    const strokes = () => canvas.locator('path[d^="M"]').count()

    /** Points are parts of the canvas. */
    async function draw(points: [x: number, y: number][]) {
      const [first, ...rest] = points.map(([x, y]) => ({
        x: box.x + x * box.width,
        y: box.y + y * box.height,
      }))
      if (how === 'mouse') {
        await page.mouse.move(first!.x, first!.y)
        await page.mouse.down()
        // The moves are sent without waiting for one another, so they arrive as fast as those of a
        // quick hand.
        await Promise.all(rest.map(({ x, y }) => page.mouse.move(x, y)))
        return page.mouse.up()
      }
      const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: { x: number; y: number }) =>
        cdp.send('Input.dispatchTouchEvent', { type, touchPoints: at ? [at] : [] })
      await touch('touchStart', first)
      await Promise.all(rest.map(at => touch('touchMove', at)))
      await touch('touchEnd')
    }

    // A single point means down and up without a move, which must still leave a stroke.
    await draw([[0.9, 0.9]])
    await expect.poll(strokes).toBe(1)
    // The radius grows by 0.003 a point up to 0.237, so the spiral makes about two and a half
    // turns and stays within the canvas.
    await draw(
      Array.from({ length: 80 }, (_, n) => [
        0.5 + Math.cos(n / 5) * n * 0.003,
        0.5 + Math.sin(n / 5) * n * 0.003,
      ]),
    )
    await expect.poll(strokes).toBe(2)
    const spiral = await canvas.locator('path').nth(1).getAttribute('d')
    // Splitting gives one part more than there are curves, so at least 60 curves must come from
    // the 80 points: quick moves may not be dropped wholesale.
    expect(spiral!.split('Q').length).toBeGreaterThan(60)
    await sheet.getByRole('button', { name: 'Clear' }).click()
    for (let n = 0; n < 10; n++)
      await draw([
        [0.1, 0.1 + n * 0.08],
        [0.9, 0.1 + n * 0.08],
      ])
    await expect.poll(strokes).toBe(10)
    await sheet.getByRole('button', { name: 'Eraser' }).click()
    // One move from top to bottom crosses all ten lines. None of them lies at its two ends, so the
    // eraser must work along the way between points.
    await draw([
      [0.5, 0.02],
      [0.5, 0.98],
    ])
    await expect.poll(strokes).toBe(0)
    // A single Undo brings back all ten, so one sweep of the eraser is one step.
    await sheet.getByRole('button', { name: 'Undo' }).click()
    await expect.poll(strokes).toBe(10)
    await sheet.getByRole('button', { name: 'Done' }).click()
    const ink = text(page).locator('svg path').first()
    // Waits for attached, not visible: a level line has a box without height, which Playwright
    // takes for hidden.
    await ink.waitFor({ state: 'attached' })
    const color = () => ink.evaluate(path => getComputedStyle(path).stroke)
    const light = await color()
    // Changing the variable must recolour a finished drawing, so the note holds a reference to the
    // text colour, not a fixed value.
    await page.evaluate(() => document.documentElement.style.setProperty('--text', 'rgb(1, 2, 3)'))
    expect([light === 'rgb(1, 2, 3)', await color()]).toEqual([false, 'rgb(1, 2, 3)'])
    expect(page.errors).toEqual([])
  },
)

it('a note or sheet that is left as it was begun leaves nothing in the list, one with a word stays', async () => {
  const page = await openApp({ context: await person(), path: '/space' })
  const back = () => front(page).getByRole('button', { name: 'Back' }).click()
  // Reads the stored index rather than the list on screen. An emptied list must be stored as [],
  // since a missing key would make this throw.
  const kept = () =>
    page.evaluate(
      owner =>
        JSON.parse(localStorage.getItem(`${owner}.index`)!).map(({ title }: { title: string }) => title),
      OWNER,
    )
  await newNote(page)
  await back()
  await page.getByRole('button', { name: 'New sheet' }).first().click()
  await page.getByRole('application').waitFor()
  await back()
  // The empty list's text shows that the way back is complete before storage is read.
  await page.getByText('will live here').waitFor()
  expect(await kept()).toEqual([])

  await newNote(page, 'Milk')
  await back()
  await newNote(page)
  // This time the browser's Back leaves the note, so clearing away an empty one may not hang on
  // the app's own button.
  await page.goBack()
  await front(page).getByRole('button', { name: /^Milk/ }).waitFor()
  expect(await kept()).toEqual(['Milk'])
})
