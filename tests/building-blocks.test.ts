/*
 * Tries the app's shared interface parts, such as dialogs, sheets, lists, pictures and editors, on
 * workspace panels that show them alone. Most tests open a panel through one helper, work it by
 * key or mouse, and read the result from the focus, the open modal or a log of answers that the
 * panel keeps in an attribute. Several act while something still opens or fades, since that is
 * when an answer may get lost or come twice. The picture test also runs a small web server of its
 * own and a clock that it moves by hand.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { closeApp, openApp } from './support/app'
import { restingPlace } from './support/calm'

afterAll(closeApp)

async function openPanel(name: string, withoutFrames = false) {
  const page = await openApp({ path: `/workspace?panel=${name}` })
  await page.waitForSelector('main > section > *')
  // From here on, frames that the page asks for don't come. Whatever waits for one to finish its
  // work would hang, and the test would show it.
  if (withoutFrames) await page.evaluate(() => Object.assign(window, { requestAnimationFrame: () => 0 }))
  onTestFinished(() => page.context().close())
  return page
}

const MODAL = '[aria-modal=true]'
/**
 * The text of what has the focus, or its label if it has no text, as with an icon button.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.textContent || document.activeElement?.ariaLabel || '')
/**
 * The attribute lists the answers with commas between them. An empty one splits into a single
 * empty string, which the filter drops, so no answers give an empty list.
 */
const answers = (page: Page) =>
  page.getAttribute('[data-log]', 'data-log').then(log => log!.split(',').filter(Boolean))
const noModal = (page: Page) => page.waitForSelector(MODAL, { state: 'detached' })

it('is worked by keyboard alone', async () => {
  const page = await openPanel('dialogs-sheets')
  await page.focus('nav [aria-current=true]')
  const rows = await page.locator('main > section button').allTextContents()
  const reached: string[] = []
  // Walks on until as many rows were reached as the panel has. The comparison at the end then
  // shows that none was skipped or met twice.
  while (reached.length < rows.length) {
    // Along the rows of a list, and from its last one to the next list.
    const before = await focused(page)
    await page.keyboard.press('ArrowDown')
    // An arrow that leaves the focus where it was means the end of a list, so Tab has to go on.
    if ((await focused(page)) === before) await page.keyboard.press('Tab')
    const row = await focused(page)
    // Tab may also stop on something that is no row, and that isn't counted.
    if (!rows.includes(row)) continue
    reached.push(row)
    if (reached.length <= 8) await openPickCancel(page, row)
  }
  expect(reached).toEqual(rows)
  expect(page.errors).toEqual([])

  async function openPickCancel(page: Page, row: string) {
    // Once to leave again …
    await page.keyboard.press('Enter')
    await page.waitForSelector(MODAL)
    await page.keyboard.press('Escape')
    await noModal(page)
    expect(await focused(page)).toBe(row)
    // … and once to take the first choice, and the first of what that one opens.
    await page.keyboard.press('Enter')
    await page.waitForSelector(MODAL)
    // A choice may open another modal, so it picks up to three times and stops as soon as none is
    // open.
    for (let step = 0; step < 3 && (await page.isVisible(MODAL)); step++) {
      const isChoice = () => page.evaluate(() => document.activeElement?.matches('dialog button'))
      // Passes fields and whatever else takes the focus first, until a button of the dialog has
      // it.
      while (!(await isChoice())) await page.keyboard.press('Tab')
      await page.keyboard.press('Enter')
      await page.waitForTimeout(150)
    }
    await noModal(page)
    // However the modal was left, the focus has to be back on the row that opened it, or the walk
    // would lose its place.
    expect(await focused(page)).toBe(row)
  }
})

it('keeps an editor open that refuses to close, and its text', async () => {
  const page = await openPanel('dialogs-sheets')
  await page.getByText('An editor that keeps its work').click()
  await page.keyboard.type('Unsaved')
  // Each Escape asks whether to leave, and the next one answers no.
  for (let i = 0; i < 10; i++) {
    await page.keyboard.press('Escape')
    // The waits alternate between 50 and 250 milliseconds, so some presses fall into a movement
    // and others come after it. Ten presses make five questions and five refusals.
    await page.waitForTimeout(i % 2 ? 250 : 50)
  }
  expect(await page.inputValue(`${MODAL} textarea`)).toBe('Unsaved')
})

it('gives the page back while a sheet still fades', async () => {
  const page = await openPanel('dialogs-sheets')
  // Taken while nothing covers the page, as the click below goes to this place without looking for
  // the button again.
  const { x, y } = await restingPlace(page.getByRole('button', { name: 'A viewer' }))
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.waitForSelector(MODAL)
  // Starts to watch before Escape, so that the end of the fading can't be missed.
  const faded = page.waitForSelector('dialog', { state: 'detached' }).then(() => 'faded')
  await page.keyboard.press('Escape')
  await page.mouse.click(x + 200, y + 10)
  const opened = page.waitForSelector('dialog[aria-label=Viewer]').then(() => 'opened')
  // The race goes to whichever came first. The click has to open the viewer before the sheet has
  // left the document.
  expect(await Promise.race([faded, opened])).toBe('opened')
})

it('takes a double click for one', async () => {
  const page = await openPanel('dialogs-sheets')
  await page.getByRole('button', { name: 'Confirm' }).dblclick()
  // Under the card lies a row that shows a toast.
  await page.getByRole('button', { name: 'Cancel' }).last().dblclick()
  await noModal(page)
  // Time for a second answer or the toast of the row below, had the second click got through.
  await page.waitForTimeout(300)
  expect(await answers(page)).toEqual(['kept'])
  expect((await page.getByRole('status').allInnerTexts()).join('')).toBe('')
})

it.each([false, true])(
  'gives each question exactly one answer (frames withheld: %s)',
  async withoutFrames => {
    const page = await openPanel('dialogs-sheets', withoutFrames)
    const ways = {
      // Sent straight to the button, without Playwright's wait for it to stand still, so the
      // answer may come while the card is still moving.
      choice: () => page.locator(`${MODAL} button`, { hasText: 'Delete' }).dispatchEvent('click'),
      card: () => page.locator(`${MODAL} button`, { hasText: 'Cancel' }).dispatchEvent('click'),
      backdrop: () => page.mouse.click(3, 3),
      escape: () => page.keyboard.press('Escape'),
    }
    const names = Object.keys(ways) as (keyof typeof ways)[]
    // Focused once for a hundred rounds. Enter opens the next question only if the focus has come
    // back here after the last one.
    await page.getByRole('button', { name: 'Confirm' }).focus()
    for (let i = 0; i < 100; i++) {
      // Drawn by lot, so the ways follow each other in changing order. Deleting is the one that
      // gives "deleted", the other three give "kept".
      const way = names[Math.floor(Math.random() * names.length)]!
      await page.keyboard.press('Enter')
      await page.waitForSelector(MODAL)
      await ways[way]()
      await noModal(page)
      // Round i leaves i + 1 answers: the first leaves one, the hundredth a hundred. A lost answer
      // never gets there, and a double one shows in the next round or in the final count.
      await expect.poll(async () => (await answers(page)).length, { interval: 5 }).toBe(i + 1)
      expect((await answers(page))[i]).toBe(way === 'choice' ? 'deleted' : 'kept')
    }
    // Nothing comes late a second time.
    await page.waitForTimeout(400)
    expect(await answers(page)).toHaveLength(100)
  },
)

it('puts no control inside another, and ships every icon that it shows', async () => {
  const page = await openPanel('lists')
  const panels = await page.locator('nav button').count()
  for (let i = 0; i < panels; i++) {
    await page.locator('nav button').nth(i).click()
    await page.waitForSelector('main > section > *')
    // A locator on a locator searches inside its matches, so this finds controls that lie within
    // other controls.
    const nested = page
      .locator('button, a, [role=button]')
      .locator('button, a, input, textarea, [role=button], [tabindex="0"]')
    expect(await nested.count()).toBe(0)
    // An icon frame without content is one whose drawing is missing.
    expect(await page.locator('svg[viewBox="0 0 512 512"]:empty').count()).toBe(0)
  }
})

it('asks for a missing picture once for all rows, later and later, and shows it everywhere when it comes', async () => {
  const log: string[] = []
  let answering = false
  // Refuses every request until told to answer, and notes each one by file name and query, such as
  // "0.svg?r=1".
  const server = createServer(({ url }, response) => {
    log.push(url!.replace('/velmo-avatars/', ''))
    if (!answering) return response.writeHead(503).end()
    response.setHeader('content-type', 'image/svg+xml')
    response.end(
      '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>',
    )
  })
  // Port 0 lets the system choose a free one, which is read back for the address below.
  await new Promise<void>(done => server.listen(0, done))
  onTestFinished(() => void server.close())

  const page = await openApp({ path: '/' })
  onTestFinished(() => page.context().close())
  // Installed before the panel is loaded, so that its timers run by this clock from the start.
  await page.clock.install()
  const { port } = server.address() as AddressInfo
  await page.goto(
    new URL(`/workspace?panel=avatars-that-fail&from=http://localhost:${port}`, page.url()).href,
  )
  const pictures = () => page.locator('main img').count()
  const round = async (mark: string) => {
    await expect.poll(() => log.length).toBe(3)
    // Refused, every row is back at its initials; a second request would have come by now.
    if (!answering) await expect.poll(pictures).toBe(0)
    // Takes the three entries out of the log, so that the next round starts from nothing. They are
    // sorted because the order of arrival doesn't matter.
    expect(log.splice(0).sort()).toEqual(['0.svg', '1.svg', '2.svg'].map(name => name + mark))
  }
  await round('')
  for (const [mark, pause] of [
    ['?r=1', 2],
    ['?r=2', 6],
    ['?r=3', 20],
  ] as const) {
    // Runs to one second before the retry is due, where nothing may have been asked, and then
    // through that last second. For the pause of 6 that is 5 quiet seconds and 1 more.
    await page.clock.runFor((pause - 1) * 1000)
    expect(log).toEqual([])
    // Set just before the third retry goes out, so that one is the first to get pictures.
    answering = mark === '?r=3'
    await page.clock.runFor(1000)
    await round(mark)
  }
  // An image that failed has a natural width of 0. Three requests have to fill thirty images.
  await expect
    .poll(() => page.evaluate(() => [...document.images].filter(image => image.naturalWidth).length))
    .toBe(30)
})

it('finds one of five thousand, and keeps the keyboard however far one scrolls', async () => {
  const page = await openPanel('frames')
  const rows = page.locator('button:has-text("@person")')
  const list = page.locator('main main div[tabindex="-1"]').first()
  // This fits Person 49, then 490 to 499 and 4900 to 4999. The first arrow down goes to Person 49,
  // the second to Person 490.
  await page.getByPlaceholder('Search by name').fill('person 49')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  expect(await focused(page)).toContain('Person 490')
  // Far fewer rows are in the document than match, as those out of sight aren't drawn.
  expect(await rows.count()).toBeLessThan(60)

  await list.evaluate(area => area.scrollTo(0, area.scrollHeight))
  await page.waitForSelector('text=Person 4999')
  // An element taken out of the document loses the focus, so the focused row has to stay although
  // the list has moved to its end.
  expect(await focused(page)).toContain('Person 490')
  expect(page.errors).toEqual([])
})

it('asks before it loses what was typed, and stays open when saving fails', async () => {
  const page = await openPanel('frames')
  const field = page.getByPlaceholder('Name', { exact: true })
  for (const look of ['A page', 'A card']) {
    await page.click(`text=${look}`)
    // Nothing was typed yet, so Escape closes it without a question.
    await page.keyboard.press('Escape')
    await noModal(page)

    await page.click(`text=${look}`)
    await field.fill('taken')
    await page.keyboard.press('Escape')
    await page.waitForSelector('text=Leave without saving?')
    // The second Escape answers the question with no, and the editor stays.
    await page.keyboard.press('Escape')
    await page.waitForSelector('text=Leave without saving?', { state: 'detached' })

    await field.press('Enter')
    // What is on its way waits for its answer.
    await page.keyboard.press('Escape')
    await page.click('text=This name is taken')
    // This one closes the message about the name. The editor and what was typed have to outlast
    // it.
    await page.keyboard.press('Escape')
    await page.waitForSelector('text=This name is taken', { state: 'detached' })
    expect(await field.inputValue()).toBe('taken')
    await field.fill('free')
    await field.press('Enter')
    await noModal(page)
  }
  expect(page.errors).toEqual([])
})
