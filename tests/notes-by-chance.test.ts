/*
 * Throws random typing, keys, pastes, clicks and compositions at a note and compares, after each
 * step, the lines on the page with the blocks in storage. The choices come from one seeded
 * generator, so the SEED in a failure message brings back the same steps. Neither side is compared
 * with an expected text: the rule is that both agree, whatever the note has become.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { closeApp, openApp } from './support/app'

afterAll(closeApp)

const STEPS = Number(process.env.STEPS ?? 300)
const SEED = Number(process.env.SEED ?? Date.now() % 1e6)

const OWNER = 'velmo.space.demo-user'
const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
const start = [
  { id: 'p1', type: 'image', text: '', uri: dot, ratio: 8 },
  { id: 'a', type: 'title', text: 'Begin **here** and' },
  { id: 'b', type: 'check', text: 'milk', done: true },
  { id: 'p2', type: 'drawing', text: '', strokes: [{ p: [1, 2, 300, 90], c: 'ink', w: 6 }], ratio: 8 },
  { id: 'c', type: 'number', text: 'one_two _three_' },
  { id: 'd', type: 'bullet', text: 'a [link](https://a.b) there' },
  { id: 'p3', type: 'image', text: '', uri: dot, ratio: 8 },
]
const storage = {
  [`${OWNER}.index`]: JSON.stringify([{ id: 'n', kind: 'note', title: '', preview: '', updatedAt: 1 }]),
  [`${OWNER}.doc.n`]: JSON.stringify({ kind: 'note', blocks: start }),
}

/** Repeatable from its seed. */
function chance(seed: number) {
  let state = seed
  return (below: number) => {
    // The product stays below about 1.04e14, well within exact integers. With seed 1 the state
    // becomes 48282, so next(20) gives 2, which means typing; then it becomes 183136786, and
    // next(11) gives 8, the emoji in signs.
    state = (state * 48_271 + 11) % 2_147_483_647
    return state % below
  }
}

/** Each line as the page shows it, and as it is stored. */
const lines = (page: Page) =>
  page.evaluate(owner => {
    // Has the page write what it still holds back, so that storage is not read too early.
    dispatchEvent(new Event('pagehide'))
    const shown = [...document.querySelector('[aria-multiline]')!.children].map(line => {
      const picture = line.querySelector('img, svg')
      const check = line.querySelector('[role=checkbox]')
      // A line with a picture is known by its tag, any other by its data-type. The block "milk"
      // reads check|milk|true on both sides.
      const kind = picture?.tagName.toLowerCase() ?? (line as HTMLElement).dataset.type
      return [kind, line.textContent, check?.ariaChecked === 'true'].join('|')
    })
    const doc = JSON.parse(localStorage.getItem(`${owner}.doc.n`)!) as { blocks: typeof start }
    // Brings the stored types to the tag names used for the shown lines.
    const names: Record<string, string> = { image: 'img', drawing: 'svg' }
    const stored = doc.blocks.map(({ type, text, done }) =>
      [names[type] ?? type, text, type === 'check' && done === true].join('|'),
    )
    return { shown, stored }
  }, OWNER)

/**
 * Keys that are listed twice or more come up that much more often.
 */
const keys = [
  ...['Enter', 'Enter', 'Shift+Enter', 'Backspace', 'Backspace', 'Delete', 'Delete'],
  ...['Control+Backspace', 'Control+Delete', 'Control+Enter', 'Control+b', 'Control+i', 'Control+u'],
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'Control+Home', 'Control+End'],
  ...['Shift+ArrowLeft', 'Shift+ArrowRight', 'Shift+ArrowUp', 'Shift+ArrowDown', 'Shift+ArrowDown'],
  ...['Shift+End', 'Shift+Home', 'Control+Shift+End', 'Control+Shift+ArrowLeft', 'Control+a'],
  ...['Control+z', 'Control+z', 'Control+z', 'Control+Shift+z', 'Control+y', 'Control+c', 'Control+x'],
]
const signs = ['a', 'b', ' ', '*', '**', '_', '[x](y.z)', 'é', '😀', 'word ', '1']
const pasted = ['one', 'one\ntwo', '\n', 'x\r\n\r\n**y**', '<b>no</b>\nz']

it(`a note has what its page shows after ${STEPS} steps (SEED=${SEED})`, async () => {
  const page = await openApp({ path: '/note/n', storage })
  const text = page.getByRole('textbox')
  await text.click()
  const cdp = await page.context().newCDPSession(page)
  const next = chance(SEED)
  const pick = <T>(all: readonly T[]) => all[next(all.length)]!
  const buttons = ['Checklist', 'Bulleted list'].map(name => page.getByRole('button', { name }))

  const act = async (): Promise<string> => {
    // Of twenty numbers, seven type, nine press a key, and pasting, list buttons, ticking and
    // composing get one each.
    const kind = next(20)
    if (kind < 7) {
      const sign = pick(signs)
      await page.keyboard.type(sign)
      return `type ${sign}`
    }
    if (kind < 16) {
      const key = pick(keys)
      await page.keyboard.press(key)
      return key
    }
    if (kind === 16) {
      const words = pick(pasted)
      await text.evaluate((body, words) => {
        const clipboardData = new DataTransfer()
        clipboardData.setData('text/plain', words)
        clipboardData.setData('text/html', `<h1>${words}</h1>`)
        body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
      }, words)
      return `paste ${JSON.stringify(words)}`
    }
    if (kind === 17) {
      await pick(buttons).click()
      return 'list button'
    }
    if (kind === 18) {
      const checks = page.getByRole('checkbox')
      const count = await checks.count()
      // Without a checkbox the step does nothing; next(0) would give NaN and no usable position.
      if (count) await checks.nth(next(count)).click()
      return 'tick'
    }
    // Playwright's keyboard has no input method, so the protocol opens a composition, and the
    // inserted text then takes its place.
    await cdp.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 })
    await cdp.send('Input.insertText', { text: '日本' })
    return 'compose'
  }
  const past: string[] = []
  for (let step = 0; step < STEPS; step++) {
    const before = await lines(page)
    past.push(await act())
    const { shown, stored } = await lines(page)
    const story = `SEED=${SEED}, step ${step}: ${past.slice(-8).join(', ')}`
    // Is -1 when each shown line has its match. Both lookups then give undefined, and the lengths
    // alone decide, which catches surplus stored lines.
    const odd = shown.findIndex((line, at) => line !== stored[at])
    expect([stored.length, stored[odd]], `${story}; before: ${before.shown[odd]}`).toEqual([
      shown.length,
      shown[odd],
    ])
    // First true at step 399, so the default of 300 steps never reloads; set STEPS to 400 or more
    // for that.
    if (step % 400 === 399) {
      await page.reload()
      await text.click()
      expect((await lines(page)).shown, story).toEqual(shown)
    }
  }
  expect(page.errors).toEqual([])
}, 600_000)
