/*
 * Tries out the message composer in one page that nearly all tests share, by typing as a user
 * would and reading back the field and the log the page writes into `[data-heard]`. Before each
 * test the field is emptied and the length of the log noted, so that a test sees just its own
 * entries. Input methods are imitated through Chrome's DevTools protocol, as Playwright's keyboard
 * has no composition. The last test needs a browser that behaves differently and opens a page in a
 * new context.
 */
import type { CDPSession } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { closeApp, newPerson, openApp } from './support/app'

let page: Awaited<ReturnType<typeof openApp>>
let devtools: CDPSession

beforeAll(async () => {
  page = await openApp({ path: '/workspace?panel=composer' })
  devtools = await page.context().newCDPSession(page)
})
afterAll(closeApp)

const field = () => page.locator('[data-live] textarea')
const press = (name: string) => page.locator('[data-live]').getByRole('button', { name, exact: true }).click()
/**
 * One entry a line; empty lines are dropped, so an empty log gives an empty list and not [''].
 */
const allHeard = async () => (await page.locator('[data-heard]').innerText()).split('\n').filter(Boolean)
/** What the page was told since the text was begun. */
const heard = async () => (await allHeard()).slice(before)
let before = 0

/** The text, with the selection or the caret in it. */
const shown = () =>
  field().evaluate(({ value, selectionStart: start, selectionEnd: end }: HTMLTextAreaElement) =>
    start === end
      ? `${value.slice(0, start)}|${value.slice(start)}`
      : `${value.slice(0, start)}<${value.slice(start, end)}>${value.slice(end)}`,
  )

/**
 * The log is measured after the old text is deleted and before the new one is typed: entries about
 * the deletion are left out, those about `text` count.
 */
async function startWith(text: string) {
  await field().click()
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.press('Delete')
  before = (await allHeard()).length
  await page.keyboard.type(text)
}

beforeEach(() => startWith(''))

it('formats the selection by keys and by the bar, and takes each step back by Ctrl+Z', async () => {
  await startWith('one two three')
  await field().press('ArrowLeft')
  // Six steps back from the end, 13, put the caret at 7, right behind 'two'. Three more with Shift
  // select 4 to 7.
  for (let i = 0; i < 5; i++) await page.keyboard.press('ArrowLeft')
  for (let i = 0; i < 3; i++) await page.keyboard.press('Shift+ArrowLeft')
  expect(await shown()).toBe('one <two> three')
  await page.keyboard.press('Control+KeyB')
  expect(await shown()).toBe('one **<two>** three')
  await page.keyboard.press('Control+KeyB')
  expect(await shown()).toBe('one <two> three')
  await page.getByRole('button', { name: 'Italic' }).click()
  expect(await shown()).toBe('one __<two>__ three')
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => field().inputValue()).toBe('one two three')
})

// In the results "|" is the caret and "<>" the selection, but the bars in the table are its own
// text. One Ctrl+Z has to take back the whole insertion.
it.each([
  ['Mention', 'Hi @al', 'Hi @alice |'],
  ['Emoji', 'Hi', 'Hi👍|'],
  ['Table', 'Hi', 'Hi\n| <Column 1> | Column 2 |\n|---|---|\n|  |  |'],
])('puts in what is picked, and takes it back: %s', async (name, typed, after) => {
  await startWith(typed)
  await press(name)
  await expect.poll(shown).toBe(after)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => field().inputValue()).toBe(typed)
})

it('leaves the Enter that accepts a proposal to the input method, and sends once by the next', async () => {
  await devtools.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 })
  // 229 is the key code a browser reports while an input method handles the key. The composer must
  // not take such an Enter for the one that sends.
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 }
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  await devtools.send('Input.insertText', { text: '日本' })
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  expect([await field().inputValue(), await heard()]).toEqual(['日本', []])
  // Pressing a key again without letting go counts as repetition, as when it is held down. Just
  // the first may send.
  for (let i = 0; i < 4; i++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect([await field().inputValue(), await heard()]).toEqual(['', ['submit "日本"']])
})

it('sends by the button what an input method still composes, and nothing of it stays', async () => {
  await devtools.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 })
  await press('Send')
  // Typing on shows whether the composition comes back into the emptied field.
  await page.keyboard.type('next')
  expect([await field().inputValue(), (await heard()).at(-1)]).toEqual(['next', 'submit "にほん"'])
})

it('keeps what was typed over a reload, but neither what the page set nor an edit', async () => {
  const reloaded = async () => {
    await page.reload()
    return field().inputValue()
  }
  await startWith('half a sen')
  await press('Same text')
  // Moves the caret off the end, so that one can see it stay when the page sets the text that is
  // already there.
  await field().press('ArrowLeft')
  await press('Same text')
  expect(await shown()).toBe('half a se|n')
  expect(await reloaded()).toBe('half a sen')

  await press('Set')
  expect(await reloaded()).toBe('half a sen')

  // What is typed into an edit, by key or by button, must not replace the draft 'half a sen' that
  // was kept before.
  await press('Editing')
  await field().press('End')
  await page.keyboard.type('X')
  await press('Emoji')
  expect(await reloaded()).toBe('half a sen')
})

it('tells the name after an "@" at the end, and what is asked of a bot, only when they change', async () => {
  await page.keyboard.type('a@b @al/ x@')
  await page.keyboard.press('Backspace')
  await page.keyboard.type(' @')
  expect(await heard()).toEqual(['mention ""', 'mention "a"', 'mention "al"', 'mention null', 'mention ""'])
  await startWith('/start')
  // Compares the last entry alone, since the letters before it may have told something too.
  expect((await heard()).at(-1)).toBe('bot {"kind":"command","word":"start"}')
})

it('opens the send menu by a right click and by a long press, and sends nothing then', async () => {
  await startWith('later')
  const send = page.locator('[data-live]').getByRole('button', { name: 'Send', exact: true })
  await send.click({ button: 'right' })
  // Held for 600 ms, the button opens the menu; letting go then also makes a click, which must not
  // send.
  await send.click({ delay: 600 })
  expect(await heard()).toEqual(['menu', 'menu'])
})

it('grows with its text up to six lines, and keeps the buttons at its foot', async () => {
  const height = async () => (await field().boundingBox())!.height
  const one = await height()
  await field().press('Shift+Enter')
  // Exactly twice one line, which holds as long as the field's own box has no padding.
  expect(await height()).toBe(2 * one)
  // Eleven lines by now, but the height stops at six.
  for (let i = 0; i < 9; i++) await field().press('Shift+Enter')
  expect(await height()).toBe(6 * one)
  const send = page.locator('[data-live]').getByRole('button', { name: 'Send', exact: true })
  const foot = async (of: ReturnType<typeof field>) => {
    const box = await of.boundingBox()
    return Math.round(box!.y + box!.height)
  }
  await expect.poll(async () => (await foot(send)) - (await foot(field()))).toBe(8)
})

it('grows also in a browser whose style sheets leave that to scripts', async () => {
  const context = await newPerson()
  // Both halves are needed: the page must be told that the style is missing, and the style must
  // really be off, or the browser would grow the field by itself and hide a broken script.
  await context.addInitScript(() => {
    CSS.supports = () => false
    // The script runs before the document is parsed, when there may be no head yet to put the
    // style into.
    addEventListener('DOMContentLoaded', () =>
      document.head.append(
        Object.assign(document.createElement('style'), {
          textContent: 'textarea { field-sizing: fixed !important }',
        }),
      ),
    )
  })
  const old = await openApp({ context, path: '/workspace?panel=composer' })
  const text = old.locator('[data-live] textarea')
  const height = async () => (await text.boundingBox())!.height
  const one = await height()
  await text.fill('1\n2\n3')
  expect(await height()).toBe(3 * one)
  // Enter sends and empties the field, so the script has to shrink it as well.
  await text.press('Enter')
  expect(await height()).toBe(one)
})
