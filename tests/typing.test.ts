/*
 * Sends keys to the app and checks who takes them: the field that has the focus, or a command of
 * the page. Real presses go through page.keyboard. Where a test needs a certain key, code or
 * modifier, it dispatches a keydown at the focused element instead, which runs the page's handlers
 * but writes no letter. The answer is then what dispatchEvent returns, false once a handler has
 * prevented the default. Focus decides everything here, so each test first brings it to the right
 * place.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, expect, test } from 'vitest'
import { closeApp, closePages, newPerson, openApp } from './support/app'
import { writingIn } from './support/open-chat'

afterEach(closePages)
afterAll(closeApp)

/** What Safari tells of the key that accepts an input method's word: the composition has ended by then. */
const accept = (page: Page, key: 'Enter' | 'Escape') =>
  page.evaluate(key => {
    const field = document.activeElement!
    field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
    field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
    // The composition is over and isComposing is not set, so keyCode 229 is the one sign that the
    // key belongs to the input method. If the event were not cancelable, dispatchEvent would
    // return true whatever the page did.
    const init = { key, keyCode: 229, bubbles: true, cancelable: true }
    return field.dispatchEvent(new KeyboardEvent('keydown', init))
  }, key)

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** How one comes to a field; it has the focus then. */
const fields: Record<string, [path: string, reach: (page: Page) => Promise<void>]> = {
  'a message': ['/chats', openChat],
  'the search in a chat': [
    '/chats',
    async page => {
      await openChat(page)
      await button(page, 'Search in chat')
    },
  ],
  'the search in the list': ['/chats', page => page.getByPlaceholder('Search').first().click()],
  'a poll': [
    '/chats',
    async page => {
      await openChat(page)
      await button(page, 'Attach')
      await page.getByRole('tab', { name: 'Poll' }).click()
      await page.getByLabel('Option 1').click()
    },
  ],
  'a cell': [
    '/space',
    async page => {
      await button(page, 'New sheet')
      await page.getByRole('application').click()
      await page.keyboard.press('Enter')
    },
  ],
}

/**
 * Has to stay a function declaration, as fields uses it as a value further up, where a const would
 * not be set yet.
 */
async function openChat(page: Page) {
  await page.getByRole('region', { name: 'Chats' }).getByText('Айгерим Омарова').first().click()
  await writingIn(page).click()
}

test.each(Object.entries(fields))(
  'the key that accepts a composed word does nothing else in %s',
  async (_, [path, reach]) => {
    const page = await openApp({ path })
    await reach(page)
    await page.keyboard.type('kanji')
    const now = () => page.evaluate(() => (document.activeElement as HTMLInputElement).value)
    const heading = page.locator('[aria-modal=true]')
    // Counted before the keys, as some fields may stand in a dialog themselves. Escape may not
    // close that one, and Enter may not open another.
    const open = await heading.count()
    for (const key of ['Enter', 'Escape'] as const) {
      expect(await accept(page, key)).toBe(true)
      expect([await now(), await heading.count()]).toEqual(['kanji', open])
    }
  },
)

/** What the keys A, V, Y, Z, Q and K of an English keyboard say on others. */
const layouts: Record<string, string> = {
  English: 'avyzqk',
  German: 'avzyqk',
  French: 'qvywak',
  Russian: 'фмняйл',
  Arabic: 'شرغئضن',
  Persian: 'شرغظضن',
}
/**
 * In the same order as the signs in layouts, so one index gives both: German has "z" at index 2,
 * which is the key Y.
 */
const PLACES = 'AVYZQK'

type Letter = { letter: string; key: string; code: string; shiftKey: boolean }

/** Each of these keys, also with Shift or Caps Lock, and the letter that it stands for. */
const keysOf = (layout: string): Letter[] =>
  [...layouts[layout]!].flatMap((sign, at) => {
    // A Latin letter counts as what it says, wherever it lies: the French key A says "q" and
    // stands for q. Other scripts go by the place, so "ф" on the key A stands for a.
    const letter = /[a-z]/.test(sign) ? sign : PLACES[at]!.toLowerCase()
    const key = { letter, code: `Key${PLACES[at]}` }
    const large = sign.toUpperCase()
    // Plain, with Caps Lock and with Shift, in this order. Arabic and Persian signs have no
    // capitals, so there the first two are the same.
    return [
      { ...key, key: sign, shiftKey: false },
      { ...key, key: large, shiftKey: false },
      { ...key, key: large, shiftKey: true },
    ]
  })

/** Whether the page does something of its own with a key that is pressed together with Ctrl. */
const command = (page: Page, { key, code, shiftKey }: Omit<Letter, 'letter'>) =>
  page.evaluate(
    init => {
      const all = { ...init, ctrlKey: true, bubbles: true, cancelable: true }
      // True if a handler of the page has prevented the default.
      return !document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', all))
    },
    { key, code, shiftKey },
  )

test('with Ctrl each keyboard’s letters do what they say, in a chat, a sheet and a note', async () => {
  const page = await openApp({ path: '/chats' })
  await openChat(page)
  const pastes = async (key: Letter) => {
    // The field may still have the focus from the key before, which would make the answer true for
    // any key.
    await page.evaluate(() => (document.activeElement as HTMLElement).blur())
    await command(page, key)
    return writingIn(page).evaluate(field => field === document.activeElement)
  }
  // Gathered rather than checked one by one, so that a single run names every key that fails.
  const wrong: string[] = []
  async function hold(
    place: string,
    takes: (key: Letter) => boolean,
    does: (key: Letter) => Promise<boolean>,
  ) {
    for (const layout of Object.keys(layouts)) {
      for (const key of keysOf(layout)) {
        // Six layouts with six keys in three forms make 108 presses in each place.
        if ((await does(key)) !== takes(key)) wrong.push(`${place}, ${layout}: ${JSON.stringify(key)}`)
      }
    }
  }
  await hold('chat', ({ letter }) => letter === 'v', pastes)
  await page.goto(new URL('/space', page.url()).href)
  await button(page, 'New sheet')
  await page.getByRole('application').click()
  await hold(
    'sheet',
    ({ letter }) => letter === 'a',
    key => command(page, key),
  )
  await page.goto(new URL('/space', page.url()).href)
  await button(page, 'New note')
  await page.getByLabel('Note text').click()
  // Y and Z count with Shift too, A and K without it. K goes by its place, the others by their
  // letter: on a French keyboard the key Q is taken, as it says "a", and the key A is not.
  const inNote = ({ letter, code, shiftKey }: Letter) =>
    'yz'.includes(letter) || (!shiftKey && (letter === 'a' || code === 'KeyK'))
  await hold('note', inNote, async key => {
    const taken = await command(page, key)
    // Puts away whatever K has opened, so that the next key meets the note again.
    if (key.code === 'KeyK') await page.keyboard.press('Escape')
    return taken
  })
  expect(wrong).toEqual([])
})

test.each(['Persian', 'Russian'])(
  'a whole note is deleted, comes back and goes again by %s keys',
  async layout => {
    const page = await openApp({ path: '/space' })
    await button(page, 'New note')
    const note = page.getByLabel('Note text')
    await note.waitFor()
    await page.keyboard.type('Herons')
    for (const line of ['One', 'Two']) {
      await page.keyboard.press('Enter')
      await page.keyboard.type(line)
    }
    // After a reload the deletion is the first change made in this page, so one Z has to bring
    // back the three lines and not undo some typing.
    await page.reload()
    await note.click()
    const lines = () =>
      note
        .locator('[data-text]')
        .allInnerTexts()
        .then(texts => texts.map(text => text.trim()))
    const press = (code: string, shiftKey = false) => {
      // The sign that this layout has on the key: for Z that is "я" in Russian and "ظ" in Persian.
      const key = [...layouts[layout]!][PLACES.indexOf(code)]!
      return command(page, { key: shiftKey ? key.toUpperCase() : key, code: `Key${code}`, shiftKey })
    }
    await press('A')
    await page.keyboard.press('Delete')
    expect(await lines()).toEqual([''])
    await press('Z')
    expect(await lines()).toEqual(['Herons', 'One', 'Two'])
    await press('Z', true)
    expect(await lines()).toEqual([''])
  },
)

test('a letter that takes AltGr is written, not taken for a command', async () => {
  const page = await openApp({ path: '/space' })
  const taken = async () => {
    const results: boolean[] = []
    for (const [key, code] of [
      ['ą', 'KeyA'],
      ['ż', 'KeyZ'],
      ['@', 'KeyV'],
    ]) {
      results.push(
        await page.evaluate(
          ([key, code]) => {
            // Windows reports AltGr as Ctrl and Alt together, so a page that looks at ctrlKey
            // alone would take the letter for a command.
            const altGr = { ctrlKey: true, altKey: true, modifierAltGraph: true }
            const init = { key, code, ...altGr, bubbles: true, cancelable: true }
            return !document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', init))
          },
          [key, code],
        ),
      )
    }
    return results
  }
  await button(page, 'New note')
  await page.getByLabel('Note text').click()
  expect(await taken()).toEqual([false, false, false])
  await page.goto(new URL('/space', page.url()).href)
  await button(page, 'New sheet')
  await page.getByRole('application').click()
  expect(await taken()).toEqual([false, false, false])
  // The focus has to be in a field as well, or the letter would be left alone but written nowhere.
  expect(await page.evaluate(() => document.activeElement!.matches('input, textarea'))).toBe(true)
})

/**
 * Far longer than the typing, which takes eight letters at 20 ms, so the whole name is typed
 * before the files arrive.
 */
const LATE_MS = 1500

/** Presses that lead to a field. */
const ways: Record<string, [path: string, press: (page: Page) => Promise<void>]> = {
  'the search, from another tab': ['/settings', page => page.keyboard.press('Control+k')],
  'a new group': [
    '/chats',
    async page => {
      await button(page, 'New circle')
      await button(page, 'Group')
    },
  ],
  'a new folder': ['/chats', page => button(page, 'New folder')],
  'a new note': ['/space', page => button(page, 'New note')],
}

// Four ways at two widths make eight runs. Name and width come first because the title is filled
// from them in that order.
test.each(
  Object.entries(ways).flatMap(([name, way]) => [1000, 420].map(width => [name, width, ...way] as const)),
)(
  'whoever types at once writes the first word into %s, though its files are late (%i px)',
  async (_, width, path, press) => {
    const context = await newPerson({ width, height: 800 })
    // Scripts whose names begin with index, start or en come at once, the others late. A page may
    // be closed while one is held back, and continuing then fails, which is no fault of the test.
    await context.route(/assets\/(?!index|start|en)[^/]*\.js/, async route => {
      await new Promise(done => setTimeout(done, LATE_MS))
      await route.continue().catch(() => {})
    })
    const page = await openApp({ context, path })
    await page.getByRole('tablist').first().waitFor()
    await press(page)
    await page.keyboard.type('Anna Lee', { delay: 20 })
    const written = () =>
      page.evaluate(() => {
        const field = document.activeElement as HTMLInputElement
        // A note is not an input and has no value, so its text is taken instead.
        return field.value ?? field.textContent.trim()
      })
    await expect.poll(written).toBe('Anna Lee')
    expect(page.errors).toEqual([])
  },
)

test('what is typed right after Ctrl+K is searched for, not written into the open chat', async () => {
  const page = await openApp({ path: '/chats?chat=c-family', width: 1000 })
  // The chat's field has the focus first, so letters typed before the search is ready would end up
  // there if nothing caught them.
  await writingIn(page).click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Anna')
  await expect.poll(() => page.locator('input:focus').inputValue()).toBe('Anna')
  expect(await writingIn(page).inputValue()).toBe('')
})
