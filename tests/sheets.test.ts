/*
 * Works the sheet editor with mouse and keyboard, then compares what the grid shows with what the
 * page keeps in `localStorage`. `press`, `drag` and `enter` put things in, `shown` waits for a
 * value as it is displayed, and `cellsOf` reads the text that is stored, such as a formula. Saving
 * may lag behind typing, so stored cells are mostly polled for. Pages opened from one `context`
 * share their storage, which the tests of reopening and of two tabs rely on. Ann and Bob are
 * needed only where a sheet is sent to a chat.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson, openApp } from './support/app'
import { openOnline } from './support/online'

/**
 * The start of the storage keys under which tests lay down documents before the page opens:
 * `.doc.` and an id for the content, `.index` for the list.
 */
const OWNER = 'velmo.space.demo-user'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const grid = (page: Page) => page.getByRole('application')

/** Some cell shows it. */
const shown = (page: Page, value: string) =>
  grid(page)
    .locator('[data-col] > span')
    .filter({ hasText: new RegExp(`^${value}$`) })
    .waitFor()

async function newSheet(page: Page) {
  await page.getByRole('button', { name: 'New sheet' }).first().click()
  await grid(page).waitFor()
}

/** The middle of a cell, while nothing is scrolled and no column is wider. */
async function placeOf(page: Page, name: string) {
  // Until the screen has come to rest.
  await grid(page).hover({ trial: true })
  // Measured anew at each call, as the grid may have moved since the last one.
  const { x, y } = (await grid(page).boundingBox())!
  // Takes one letter and a row counted from 1: `D5` gives column 3 and row 4. A name such as `AA1`
  // would not work.
  const [col, row] = [name.charCodeAt(0) - 65, Number(name.slice(1)) - 1]
  // Columns are 96 wide and rows 32 high, and 48 and 16 lead to the middle. `D5` lies at x + 44 +
  // 288 + 48 = x + 380 and y + 27 + 128 + 16 = y + 171.
  return [x + 44 + col * 96 + 48, y + 27 + row * 32 + 16] as const
}
const press = async (page: Page, name: string) => page.mouse.click(...(await placeOf(page, name)))

async function drag(page: Page, from: string, to: string) {
  await page.mouse.move(...(await placeOf(page, from)))
  await page.mouse.down()
  // Goes in five steps, so that the grid sees the pointer travel with the button held.
  await page.mouse.move(...(await placeOf(page, to)), { steps: 5 })
  await page.mouse.up()
}

/**
 * Enter moves on to the cell below, so several texts fill a column downwards from the selected
 * cell.
 */
async function enter(page: Page, ...texts: string[]) {
  for (const text of texts) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
}

/** What the page's storage has of its only sheet. */
const pagesOf = (page: Page) =>
  page.evaluate(() => {
    // Takes the first document it finds, so it is of use only where the storage holds a single
    // one. Before the first save the list is empty and `cellsOf` gives undefined, which lets a
    // poll go on.
    const key = Object.keys(localStorage).find(key => /^velmo\.space\..*\.doc\./.test(key))
    return key ? JSON.parse(localStorage.getItem(key)!).pages : []
  })
const cellsOf = async (page: Page) => (await pagesOf(page))[0]?.cells

it('a formula is typed by pressing and dragging, numbers by keyboard alone, and the last without Enter', async () => {
  const context = await newPerson()
  const page = await openApp({ context, path: '/space' })
  await newSheet(page)
  await enter(page, '1', '2', '3')
  // After the third Enter the selection is on A4. Two steps up reach A2, where 20 replaces the 2.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await enter(page, '20')
  await press(page, 'D5')
  // While a formula is being written, a pressed cell adds its address instead of ending the entry.
  // So `=SUM(A1,A2:A3)` comes together piece by piece, and 1 + 20 + 3 gives 24.
  await page.keyboard.type('=SUM(')
  await press(page, 'A1')
  await page.keyboard.type(',')
  await drag(page, 'A2', 'A3')
  await enter(page, ')')
  await shown(page, '24')
  await press(page, 'B2')
  await page.keyboard.type('4711')
  // Closed with 4711 still unconfirmed in B2. The next page has the same storage and must find it
  // there.
  await page.close()
  const next = await openApp({ context, path: '/space' })
  expect(await cellsOf(next)).toEqual({ A1: '1', A2: '20', A3: '3', D5: '=SUM(A1,A2:A3)', B2: '4711' })
})

it('by keyboard alone every value stands where it belongs, also behind cells that were left empty', async () => {
  const page = await openApp({ path: '/space' })
  await newSheet(page)
  const pressKeys = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const cells: Record<string, string> = {}
  for (let row = 1; row <= 20; row++) {
    // Rows 3, 6 and so on to 18 stay empty. Enter is pressed there all the same and has to move on
    // down.
    if (row % 3) {
      cells[`A${row}`] = String(row)
      await page.keyboard.type(String(row))
    }
    await pressKeys('Enter')
  }
  // The loop ends on A21, so going up twice reaches A19.
  await pressKeys('Shift+Enter', 'Shift+Enter')
  await enter(page, '19a')
  cells.A19 = '19a'
  // Enter after `19a` leads to A20. One step right and 19 up make it B1.
  await pressKeys('ArrowRight', ...Array(19).fill('ArrowUp'))
  for (let row = 1; row <= 20; row++) {
    for (const col of 'BCD') {
      cells[`${col}${row}`] = `${col}${row}`
      await page.keyboard.type(`${col}${row}`)
      // Enter goes straight down from D, not back to the column where the row was begun. The two
      // steps left then reach B of the next row.
      await pressKeys(col === 'D' ? 'Enter' : 'Tab')
    }
    await pressKeys('ArrowLeft', 'ArrowLeft')
  }
  await expect.poll(() => cellsOf(page)).toEqual(cells)
  // A cell that one has gone to is opened.
  await pressKeys('ArrowUp', 'Enter', 'End')
  // The loop ended on B21, so the arrow led up to B20. Enter opened that cell rather than moving
  // on, and End put the caret behind its text, so the mark is added and replaces nothing.
  await enter(page, '!')
  await expect.poll(async () => (await cellsOf(page)).B20).toBe('B20!')
})

it('codes are shown as they were typed, and the cell that one writes in stays above the keyboard', async () => {
  const page = await openApp({ path: '/space', width: 420, height: 800 })
  await newSheet(page)
  await enter(page, '+77015550102', '8 701 555 01 02', '007', '1250', '=A4*2')
  // A leading plus, spaces or leading zeros keep an entry as it is, while 1250 is grouped as a
  // number and A4 * 2 gives 2,500. The texts become patterns in `shown`, hence the escaped plus.
  for (const text of ['\\+77015550102', '8 701 555 01 02', '007', '1,250', '2,500']) await shown(page, text)
  await press(page, 'A14')
  await press(page, 'A14')
  await page.keyboard.type('here')
  // The lower window plays the part of an opened keyboard. The middle of row 14 is 27 + 416 + 16 =
  // 459 below the grid's top, so it hardly fits into 480 unless the grid scrolls.
  await page.setViewportSize({ width: 420, height: 480 })
  const typed = grid(page).getByText('here')
  await expect
    .poll(async () => {
      // Both boxes are measured at each try, since the grid may still be scrolling. The whole cell
      // has to lie inside it.
      const [cell, area] = [await typed.boundingBox(), await grid(page).boundingBox()]
      return cell!.y >= area!.y && cell!.y + cell!.height <= area!.y + area!.height
    })
    .toBe(true)
})

it('numbers are typed as the language shows them, and those of a file keep their worth when one types on', async () => {
  // Stored with a decimal point, as a file brings it, though German shows a comma.
  const pages = [{ name: 'a', cells: { A1: '1.125' } }]
  const storage = {
    'velmo.language': 'de',
    'velmo.language.chosen': '1',
    [`${OWNER}.doc.file`]: JSON.stringify({ kind: 'sheet', pages }),
  }
  const page = await openApp({ storage, path: '/sheet/file' })
  await shown(page, '1,125')
  await page.keyboard.press('F2')
  // The opened cell must offer `1,125`. Taking off the 5 and typing 6 gives 1,126, whereas with a
  // point the entry would read as thousands.
  await page.keyboard.press('Backspace')
  await enter(page, '6', '1.250', '1.234,5', '=A2*2')
  for (const text of ['1,126', '1\\.250', '1\\.234,5', '2\\.500']) await shown(page, text)
  // Points typed between thousands are dropped when stored, and the decimal comma stays: `1.234,5`
  // is kept as `1234,5`.
  await expect.poll(() => cellsOf(page)).toEqual({ A1: '1,126', A2: '1250', A3: '1234,5', A4: '=A2*2' })
})

it('what lies over a sheet keeps its keys, and copied formulas follow when nothing does', async () => {
  const page = await openApp({ path: '/space' })
  await newSheet(page)
  await enter(page, '1', '=A1*2')
  const before = { A1: '1', A2: '=A1*2' }
  await expect.poll(() => cellsOf(page)).toEqual(before)
  // Keys that would empty, cut, paste over or overwrite the selected cells if they got through to
  // the grid.
  const pressAll = async () => {
    for (const key of ['Backspace', 'Control+x', 'Control+v', 'Delete', '9']) await page.keyboard.press(key)
  }
  // Selects both filled cells first, so that any key that slipped through would change them.
  await drag(page, 'A1', 'A2')
  await page.getByRole('button', { name: 'Cell A1' }).click()
  await page.getByText('Insert row above').waitFor()
  await pressAll()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Publish to Channel' }).click()
  await page.getByText('What subscribers will see').waitFor()
  await pressAll()
  await page.getByRole('button', { name: 'Back' }).last().click()
  await drag(page, 'A1', 'A2')
  await page.keyboard.press('Control+c')
  await press(page, 'C1')
  await page.keyboard.press('Control+v')
  // Moved two columns to the right, `=A1*2` becomes `=C1*2`. That A1 and A2 are as before shows
  // that neither round of keys reached them.
  await expect.poll(() => cellsOf(page)).toEqual({ ...before, C1: '1', C2: '=C1*2' })
})

it('two tabs with the same sheet keep what is typed in either', async () => {
  const context = await newPerson()
  const one = await openApp({ context, path: '/space' })
  await newSheet(one)
  await enter(one, '1')
  await expect.poll(() => cellsOf(one)).toEqual({ A1: '1' })
  const other = await openApp({ context, path: new URL(one.url()).pathname })
  await shown(other, '1')
  await press(other, 'B1')
  await enter(other, '2')
  await shown(one, '2')
  // The first tab's selection must still be on A2 after the other tab's change came in, so 3 lands
  // there.
  await enter(one, '3')
  await expect.poll(() => cellsOf(one)).toEqual({ A1: '1', A2: '3', B1: '2' })
  await other.getByRole('button', { name: 'Untitled' }).click()
  await other.getByRole('textbox', { name: 'Spreadsheet name' }).fill('Prices')
  await other.keyboard.press('Enter')
  await press(one, 'C1')
  // Typed without Enter, yet it has to reach the other tab. When that one then writes 5, leaving
  // C1 here must not put the 4 back.
  await one.keyboard.type('4')
  await shown(other, '4')
  await press(other, 'C1')
  await enter(other, '5')
  await shown(one, '5')
  await press(one, 'D1')
  await enter(one, '6')
  await expect.poll(() => cellsOf(one)).toEqual({ A1: '1', A2: '3', B1: '2', C1: '5', D1: '6' })
  // Whoever goes on in another window is quicker than the pause after typing.
  await press(one, 'E1')
  await one.keyboard.type('7')
  // The event and the look into the storage happen in one go, with no wait between them, so the
  // save must be done before `dispatchEvent` returns.
  const isSaved = await one.evaluate(() => {
    dispatchEvent(new Event('blur'))
    return Object.values(localStorage).some(text => text.includes('"E1":"7"'))
  })
  expect(isSaved).toBe(true)
  const next = await openApp({ context, path: new URL(one.url()).pathname })
  // The name given in the other tab must have outlived all later saves from the first.
  await next.getByRole('button', { name: 'Prices' }).waitFor()
})

it('5,000 rows of running totals end in the right sum, and only those in view are in the page', async () => {
  const cells: Record<string, string> = { A1: '1', B1: '=A1' }
  for (let row = 2; row <= 5000; row++) {
    cells[`A${row}`] = String(row)
    // Each total builds on the one above it, a chain of 5,000 links. The last is 5000 * 5001 / 2 =
    // 12,502,500.
    cells[`B${row}`] = `=B${row - 1}+A${row}`
  }
  const storage = {
    [`${OWNER}.index`]: JSON.stringify([{ id: 'sums', kind: 'sheet', title: 'Sums', updatedAt: 1 }]),
    [`${OWNER}.doc.sums`]: JSON.stringify({ kind: 'sheet', pages: [{ name: 'a', cells }] }),
  }
  const page = await openApp({ storage, path: '/sheet/sums' })
  // Aims past the last row, and the browser stops at the end. A jump without animation leaves
  // nothing to wait for.
  await grid(page).evaluate(area => area.scrollTo({ top: 5000 * 32, behavior: 'instant' }))
  await shown(page, '12,502,500')
  // There are 10,000 filled cells, so a count this low is possible only if rows out of view are
  // left out.
  expect(await grid(page).locator('*').count()).toBeLessThan(1500)
})

it('a document opens on its own screen, whatever its address says, and the keys of a menu empty no cell', async () => {
  const cells = { A1: '1', A2: '2' }
  const storage = {
    [`${OWNER}.doc.prices`]: JSON.stringify({ kind: 'sheet', pages: [{ name: 'a', cells }] }),
    [`${OWNER}.doc.words`]: JSON.stringify({
      kind: 'note',
      blocks: [{ id: 'a', type: 'text', text: 'Milk' }],
    }),
  }
  const context = await newPerson({ storage })
  const note = await openApp({ context, path: '/sheet/words' })
  await note.getByText('Milk').waitFor()
  // The kind of the stored document decides on the screen, and the address is put right to match.
  expect(new URL(note.url()).pathname).toBe('/note/words')
  const page = await openApp({ context, path: '/note/prices' })
  await shown(page, '2')
  expect(new URL(page.url()).pathname).toBe('/sheet/prices')
  await drag(page, 'A1', 'A2')
  await page.getByRole('button', { name: 'Copy', exact: true }).focus()
  // Space has to press the focused button. If the grid took it as typing, the selected cells would
  // change and the paste into C1 would show it.
  await page.keyboard.press('Space')
  await press(page, 'C1')
  await page.keyboard.press('Control+v')
  const stored = () => page.evaluate(key => JSON.parse(localStorage.getItem(key)!), `${OWNER}.doc.prices`)
  await expect.poll(stored).toMatchObject({ pages: [{ cells: { ...cells, C1: '1', C2: '2' } }] })
})

it('a sheet sent to a chat opens there as the other’s own, and the next time the same one', async () => {
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  await page.getByRole('button', { name: 'Attach' }).click()
  await page.getByRole('tab', { name: 'Excel' }).click()
  await grid(page).waitFor()
  await enter(page, '2', '=A1*3')
  await press(page, 'A1')
  // Gives the sheet some formatting, so that the comparison with Bob's copy covers more than
  // cells.
  await page.getByRole('button', { name: 'Bold' }).click()
  await page.getByRole('button', { name: 'New sheet' }).click()
  // Refers from the second sheet to the first, so both have to arrive.
  await enter(page, '=Sheet1!A2+1')
  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByRole('button', { name: 'Send to chat' }).click()

  const there = await openOnline(server, bob, { path: `/chat/${chat}` })
  const open = () => there.getByText('table.xlsx').last().click()
  await open()
  await shown(there, '6')
  expect(await pagesOf(there)).toEqual(await pagesOf(page))
  // Changes Bob's copy alone: his A2 becomes 5 * 3 = 15, while Ann's A1 is still 2 at the end.
  await enter(there, '5')
  await shown(there, '15')
  await there.getByRole('button', { name: 'Back' }).last().click()
  await open()
  await shown(there, '15')
  // Opening the message a second time must lead to the copy made the first time, not make another.
  const documents = await there.evaluate(() => Object.keys(localStorage).filter(key => key.includes('.doc.')))
  expect(documents).toHaveLength(1)
  expect((await cellsOf(page)).A1).toBe('2')
})

it('a pressed “Paste” takes the last cells, but not once something else may have been copied elsewhere', async () => {
  const page = await openApp({ path: '/space' })
  await newSheet(page)
  await press(page, 'A1')
  await page.keyboard.type('777')
  await page.keyboard.press('Enter')
  const paste = async (name: string) => {
    await drag(
      page,
      name,
      name.replace(/\d/, row => String(Number(row) + 1)),
    )
    await page.getByRole('button', { name: 'Paste' }).click()
  }
  await drag(page, 'A1', 'A2')
  await page.getByRole('button', { name: 'Copy' }).click()
  await paste('B1')
  await expect.poll(() => grid(page).getByText('777', { exact: true }).count()).toBe(2)
  // Stands for a visit to another window, where something else may have been copied. From then on
  // the button may only point to Ctrl+V, and the count stays at 2.
  await page.evaluate(() => dispatchEvent(new Event('blur')))
  await paste('C1')
  await page.getByText('Press Ctrl+V to paste').waitFor()
  expect(await grid(page).getByText('777', { exact: true }).count()).toBe(2)
})
