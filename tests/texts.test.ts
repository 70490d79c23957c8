/*
 * Checks how texts behave in the sample panel: hidden words, copying, marking by keys and buttons,
 * and staying within the width. All tests work on one page that is opened once, with leave to use
 * the clipboard, so what one test changes is still there for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { closeApp, newPerson, openApp } from './support/app'

let page: Awaited<ReturnType<typeof openApp>>

beforeAll(async () => {
  const context = await newPerson()
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  page = await openApp({ context, path: '/workspace?panel=texts' })
})
afterAll(closeApp)

it('shows hidden words to nobody before the press, and then all of that text', async () => {
  const devtools = await page.context().newCDPSession(page)
  // The tree that the browser gives to screen readers. The page's HTML alone would not tell what
  // is read aloud.
  const spoken = async () => JSON.stringify((await devtools.send('Accessibility.getFullAXTree')).nodes)
  const opened: string[] = []
  // The panel writes a pressed link to the console, which shows whether a press has opened it or
  // only the spoiler.
  page.on('console', message => opened.push(message.text()))

  const bubble = page.getByText('The killer is').first()
  await bubble.waitFor()
  expect((await page.content()).includes('butler')).toBe(false)
  const before = await spoken()
  expect([before.includes('butler'), before.includes('hidden text')]).toEqual([false, true])

  // Where the link lies, a press only opens the spoiler.
  await bubble.getByRole('button', { name: 'hidden text' }).first().click()
  await expect.poll(() => bubble.innerText()).toMatch(/the butler, see here .*and that is all\./)
  expect(opened).toEqual([])
  await bubble.getByRole('link', { name: 'here' }).click()
  expect(opened).toEqual(['link https://example.com'])
})

it('copies a text without its time, and a number when it is pressed', async () => {
  const bubble = page.getByText('See you at seven').first()
  // Three clicks select the whole paragraph, as a reader would. The pattern below ends with the
  // text's last words, so a time copied along would fail it.
  await bubble.click({ clickCount: 3 })
  await page.keyboard.press('Control+KeyC')
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  expect(copied.trim()).toMatch(/^See you at seven.* to eat\.$/)
  await page.getByRole('button', { name: '1 234 567,89' }).first().click()
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('1234567,89')
})

it('marks a word and takes the mark off again by keys of a Russian layout', async () => {
  const devtools = await page.context().newCDPSession(page)
  const field = page.getByRole('textbox', { name: 'Text' })
  await field.fill('одно слово тут')
  // Characters 5 up to 10 are 'слово': four letters and a space stand before it.
  await field.evaluate((element: HTMLTextAreaElement) => element.setSelectionRange(5, 10))
  const boldKey = async () => {
    // The key gives 'и' but lies where B does, and modifier 2 is Control. A shortcut that looked
    // only at the letter would miss it.
    const key = { key: 'и', code: 'KeyB', windowsVirtualKeyCode: 66, modifiers: 2 }
    await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
    await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
    return field.evaluate((element: HTMLTextAreaElement) => [
      element.value,
      element.value.slice(element.selectionStart, element.selectionEnd),
    ])
  }
  // The selection stays on the bare word, without the asterisks, so the same key can take them off
  // again.
  expect(await boldKey()).toEqual(['одно **слово** тут', 'слово'])
  expect(await boldKey()).toEqual(['одно слово тут', 'слово'])
  // The bar's buttons leave the selection where it is.
  await page.getByRole('button', { name: 'Italic' }).click()
  await expect.poll(() => field.inputValue()).toBe('одно __слово__ тут')
})

it('keeps everything inside its lane, whatever the width', async () => {
  for (const width of [380, 1180]) {
    await page.setViewportSize({ width, height: 800 })
    const outside = await page
      .getByText('See you at seven')
      .first()
      .evaluate(element => {
        const lane = element.closest('[class*=lane]')!
        const { left, right } = lane.getBoundingClientRect()
        const scrollers = [...lane.querySelectorAll('[class*=scroller]')]
        // What lies inside a scroller may be wider than the lane, but the scroller itself may not.
        // One pixel is allowed for rounding.
        const wide = [...lane.querySelectorAll('*')].filter(each => {
          const box = each.getBoundingClientRect()
          const scrolls = scrollers.some(scroller => scroller !== each && scroller.contains(each))
          return !scrolls && (box.left < left - 1 || box.right > right + 1)
        })
        return {
          wide: wide.length,
          scrolling: scrollers.filter(each => each.scrollWidth > each.clientWidth).length,
        }
      })
    expect(outside.wide).toBe(0)
    // Proves that there was something too wide to hold: with nothing to scroll, the check above
    // would pass for no reason.
    expect(outside.scrolling).toBeGreaterThanOrEqual(4)
  }
})
