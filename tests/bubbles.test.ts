/*
 * Checks what gestures on message bubbles do: swiping, scrolling, long presses, selecting and
 * clicking. The panel under test writes a line to the console for what a gesture causes, and the
 * tests compare those lines. Touch tests get their page and helpers from one opener and send raw
 * touch events through the browser's devtools protocol, while the mouse test uses Playwright's own
 * mouse. The last test measures the layout instead, and looks for words that run into the time.
 */
import type { CDPSession } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { closeApp, openApp } from './support/app'
import { restingPlace } from './support/calm'

afterAll(closeApp)

type Point = { x: number; y: number }

/** One finger, in steps as a real one reports them. */
async function drag(devtools: CDPSession, from: Point, by: Point) {
  // Without a share the list of points is empty, as the protocol wants it for the end of a touch.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: share === undefined ? [] : [{ x: from.x + by.x * share, y: from.y + by.y * share }],
    })
  await touch('touchStart', 0)
  // Ten equal steps: for a drag of -60 the finger moves 6 pixels at a time and ends at the full
  // distance.
  for (let step = 1; step <= 10; step++) await touch('touchMove', step / 10)
  await touch('touchEnd')
}

async function openByTouch() {
  const page = await openApp({ path: '/workspace?panel=bubbles', touch: true, width: 420, height: 800 })
  const heard: string[] = []
  page.on('console', message => heard.push(message.text()))
  const devtools = await page.context().newCDPSession(page)
  const text = page.getByText('See you at seven').first()
  await text.waitFor()
  // Measured afresh for each drag, because the one before may have scrolled the text away.
  const middle = async () => {
    const { x, y, width, height } = (await text.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  const dragged = async (x: number, y: number) => {
    heard.length = 0
    await drag(devtools, await middle(), { x, y })
    // Gives the page a frame to act on the last touch before the lines are read.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    // A copy, since the next drag empties the shared array.
    return [...heard]
  }
  return { page, dragged, devtools, middle, heard }
}

it('answers a message that is swiped far enough, once, and scrolls otherwise', async () => {
  const { page, dragged } = await openByTouch()
  const scrolled = () => page.locator('[class*=panel]').evaluate(panel => panel.scrollTop)
  // 50 pixels to the left are too few and 60 are enough, so the limit lies between them. To the
  // right even 60 answer nothing. A drag that is mostly upward isn't held at all and scrolls the
  // panel.
  expect(await dragged(-50, 4)).toEqual(['hold true', 'hold false'])
  expect(await dragged(-60, 4)).toEqual(['hold true', 'hold false', 'reply'])
  expect(await dragged(60, 0)).toEqual(['hold true', 'hold false'])
  expect(await scrolled()).toBe(0)
  expect(await dragged(-20, -120)).toEqual([])
  expect(await scrolled()).toBeGreaterThan(60)
})

it('leaves a finger that scrolls a table alone', async () => {
  const { page, devtools, heard } = await openByTouch()
  const table = page.getByRole('table').first()
  await table.scrollIntoViewIfNeeded()
  const { x, y } = (await table.boundingBox())!
  // Starts inside the table and moves sideways, the same movement that would answer on plain text.
  await drag(devtools, { x: x + 150, y: y + 20 }, { x: -100, y: 0 })
  expect(heard).toEqual([])
  expect(await table.evaluate(element => element.parentElement!.scrollLeft)).toBeGreaterThan(40)
})

it('opens the menu by a long press, and the press that ends it opens nothing', async () => {
  const { page, devtools, heard } = await openByTouch()
  const link = page.getByText('@alice_01').first()
  const { x, y } = (await link.boundingBox())!
  const at = [{ x: x + 10, y: y + 5 }]
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at })
  // The finger stays down without moving until the menu is announced, so it is time alone that
  // opens it.
  await expect.poll(() => heard.length).toBe(1)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  // Leaves time for a click that the lifted finger might still cause on the link.
  await page.waitForTimeout(100)
  const top = await link.evaluate(
    element => element.closest('[class*=_bubble_]')!.getBoundingClientRect().top,
  )
  expect(heard).toHaveLength(1)
  // The line reads "actions" and a number, which is the top edge of the bubble, to within half a
  // pixel.
  expect(Number(heard[0]?.replace('actions ', ''))).toBeCloseTo(top, 0)
  // A tap of its own still works, so the link wasn't left blocked by the long press.
  await link.tap()
  expect(heard.at(-1)).toBe('mention alice_01')
})

it('selects words with the mouse, swipes beside them, and opens the menu by a right click', async () => {
  const page = await openApp({ path: '/workspace?panel=bubbles' })
  // Nothing springs back then, and a click needn't wait for it.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const heard: string[] = []
  page.on('console', message => heard.push(message.text()))
  const text = page.getByText('See you at seven').last()
  await text.waitFor()
  const { x, y } = await restingPlace(text)
  // Pulls 80 pixels to the left from a given place. Where it starts decides: on the words it
  // selects text, 40 pixels beside them it swipes.
  const pull = async (fromX: number) => {
    await page.mouse.move(fromX, y + 10)
    await page.mouse.down()
    await page.mouse.move(fromX - 80, y + 12, { steps: 5 })
    await page.mouse.up()
  }
  await pull(x + 200)
  expect(await page.evaluate(() => String(getSelection()).length)).toBeGreaterThan(5)
  expect(heard).toEqual([])
  await pull(x - 40)
  expect(heard).toEqual(['hold true', 'hold false', 'reply'])
  await text.click({ button: 'right' })
  await expect.poll(() => heard.at(-1)).toMatch(/^actions \d/)
  // A double click reacts, and selects no word.
  await page.evaluate(() => getSelection()?.removeAllRanges())
  await text.dblclick()
  await expect.poll(() => heard.at(-1)).toBe('react 👍 null')
  expect(await page.evaluate(() => String(getSelection()))).toBe('')
})

it.each([380, 700, 1180])('keeps the time clear of every word at %i px', async width => {
  const page = await openApp({ path: '/workspace?panel=bubbles-growing', width, height: 800 })
  // Waits for the 201st message, so that the panel has grown well before it is measured.
  await page.getByText('We met').nth(200).waitFor()
  const crossed = await page.evaluate(() => {
    const bubbles = [...document.querySelectorAll('[class*=_bubble_]')]
    const found = bubbles.flatMap(bubble => {
      const time = bubble.querySelector('[class*=metaInline]')!.getBoundingClientRect()
      const words = document.createRange()
      words.selectNodeContents(bubble.querySelector('[class*=_words_]')!)
      const trailer = bubble.querySelector('[class*=_trailer_]')!
      // The trailer stands at the end of the words but is not one of them, so the range stops
      // before it.
      words.setEndBefore(trailer)
      // Goes line by line, as a box around the whole text would cover the time in a bubble that is
      // fine. With the time at left 300, top 40, a line that reaches right 310 but ends at bottom
      // 38 does not cross it.
      const crosses = [...words.getClientRects()].some(
        word => word.right > time.left && word.bottom > time.top && word.top < time.bottom,
      )
      return crosses ? [bubble.textContent] : []
    })
    return { count: bubbles.length, found }
  })
  // The count shows that bubbles were really measured. An empty page would also have found
  // nothing.
  expect(crossed).toEqual({ count: 300, found: [] })
})
