/*
 * Drives secret chats from end to end: people signed in to separate browsers against a test server
 * request, accept, write, attach, compare keys and close, while the tests watch the screens, the
 * database and what the browsers store. `open` gives a person a page, and `openChat` brings Ann
 * and Bob to an accepted chat. The server and the people are shared by all tests, whereas contexts
 * and rows of `secret_chats` are cleared after each one. A test that ends a shared session
 * therefore has to replace it.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../scripts/ensure.mjs'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Ann and Bob get an ordinary chat with a message, which the test of the list's order needs
  // beside the secret one. Eve's chat with Bob stays without a message, so her list still says
  // "All quiet" when the first test begins.
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  eve = await server.join('evelyn')
  await good(eve.db.rpc('open_dm', { p_other: bob.id }))
  await good(ann.db.from('messages').insert({ conversation_id: chat, body: 'Hi Bob' }).select('id'))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const contexts: BrowserContext[] = []
afterEach(async () => {
  // `splice(0)` empties the shared list and hands back its contents, so the next test starts with
  // none. The pages go before the rows do, so no open page is left to react to the deletion.
  for (const context of contexts.splice(0)) await context.close()
  await server.own(query => query('delete from secret_chats'))
})

/**
 * Signs the person in through stored session data. A context that is passed in is used as it
 * stands, so its maker must have put the session there already.
 */
async function open(person: Somebody, path = '/chats', given?: BrowserContext) {
  const storage = { 'sb-localhost-auth-token': JSON.stringify(person.session) }
  const context = given ?? (await newPerson({ storage }))
  // A second tab in a known context must not list it twice, or it would be closed twice.
  if (!contexts.includes(context)) contexts.push(context)
  return openOnline(server, person, { context, path })
}

const bubbles = (page: Page) => page.getByTestId('secret-bubble-text')
/**
 * `hasText` matches any part of the text, so the messages of one test shouldn't contain each
 * other: waiting on a locator that finds two bubbles throws.
 */
const bubble = (page: Page, text: string) => bubbles(page).filter({ hasText: text })

async function write(page: Page, text: string) {
  await page.getByTestId('secret-input').fill(text)
  await page.getByTestId('secret-send').click()
}

/**
 * Must begin on the other person's profile. It doesn't wait for the chat itself, so callers wait
 * for what they expect next: the waiting note, a row in the list or the input.
 */
async function start(page: Page, other: Somebody) {
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: 'Secret chat' }).click()
  await page.getByText('Start a secret chat?').waitFor()
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  expect(page.url()).toContain(other.id)
}

/** Both with the same secret chat in front. */
async function openChat(hers?: BrowserContext, his?: BrowserContext) {
  // Bob's request row can't appear before Ann has started the chat, and he has to accept before
  // both can write. The final wait for the input on both pages lets a test write as soon as this
  // returns. Contexts that are passed in must be signed in as Ann and Bob, in that order.
  const mine = await open(ann, `/person/${bob.id}`, hers)
  const theirs = await open(bob, '/chats', his)
  await start(mine, bob)
  await mine.getByText('Waiting for Bob Ray').waitFor()
  await theirs.getByTestId('secret-row-request').click()
  await theirs.getByRole('button', { name: 'Accept', exact: true }).click()
  for (const page of [mine, theirs]) await page.getByTestId('secret-input').waitFor()
  return { mine, theirs }
}

async function closeChat(page: Page) {
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: 'Close secret chat' }).click()
  // The menu entry and the confirming button have the same name. Waiting for the question first
  // makes sure that `.last()` finds the button in the prompt and doesn't press the menu entry
  // again.
  await page.getByText('Close the secret chat?').waitFor()
  await page.getByRole('button', { name: 'Close secret chat' }).last().click()
}

async function attach(page: Page, row: string, file: { name: string; mimeType: string; buffer: Buffer }) {
  await page.getByRole('button', { name: 'File', exact: true }).click()
  // The listener is set up together with the click, since a chooser that opened before anyone
  // listened would be missed. For a file, the row has the same name as the button that opened the
  // menu, hence `.last()`.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: row, exact: true }).last().click(),
  ])
  await chooser.setFiles(file)
}

/** A picture that the page draws, as a file. */
const picture = (page: Page) =>
  page.evaluate(async () => {
    const canvas = new OffscreenCanvas(1200, 800)
    const pen = canvas.getContext('2d')!
    pen.fillStyle = 'teal'
    pen.fillRect(200, 200, 500, 300)
    // Only plain data comes back from `evaluate`, so the bytes travel as an array of numbers and
    // callers wrap them in a `Buffer`. `convertToBlob` makes a PNG unless told otherwise, which
    // fits the type that callers give.
    return [...new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())]
  })

const keyOf = async (page: Page) => {
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('button', { name: 'Verify key' }).click()
  const seen = await page.getByTestId('secret-fingerprint-hex').innerText()
  // Closes the view of the key, so that the test can go on using the page.
  await page.keyboard.press('Escape')
  return seen
}

test('a list of nothing but secret chats isn’t called empty', async () => {
  const page = await open(eve)
  const quiet = page.getByText('All quiet')
  // Seen once before the secret chat exists; otherwise its absence at the end would prove nothing.
  await quiet.waitFor()
  await page.goto(`${server.url}/person/${bob.id}`)
  await start(page, bob)
  await page.getByText('Waiting for Bob Ray').waitFor()
  await page.goto(`${server.url}/chats`)
  await page.getByTestId('secret-row-here').waitFor()
  await quiet.waitFor({ state: 'hidden' })
})

test('two people talk, compare their key, and closing erases it all for both', async () => {
  const { mine, theirs } = await openChat()
  await write(theirs, 'Hello')
  await bubble(mine, 'Hello').waitFor()
  // Bob wrote the message, so the read mark on his side shows that Ann's page reported back.
  await theirs.getByTestId('secret-status-read').waitFor()

  const buffer = Buffer.from(await picture(mine))
  await attach(mine, 'Photo', { name: 'lake.png', mimeType: 'image/png', buffer })
  await theirs.locator('[data-testid=secret-photo] img').click()
  // As on macOS, whose own buttons stand over the window.
  await theirs.evaluate(() => document.documentElement.style.setProperty('--window-top', '36px'))
  const full = theirs.getByTestId('secret-photo-full')
  // The top element of the full view has to start below the 36 pixels set just before.
  expect((await full.locator('span').first().boundingBox())!.y).toBeGreaterThanOrEqual(36)
  await full.click()
  await attach(theirs, 'File', {
    name: 'a.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.alloc(400_000, 7),
  })
  // Once both have them the server has none.
  const files = () => server.own(query => query("select from app.stored_files where bucket = 'secret-files'"))
  await mine.getByText('a.pdf').waitFor()
  // A select without columns still returns one row per file, so the length counts them. It is
  // polled because the removal may come a moment after the file shows up.
  await expect.poll(async () => (await files()).length).toBe(0)
  const saved = mine.waitForEvent('download')
  await mine.getByText('a.pdf').click()
  expect((await saved).suggestedFilename()).toBe('a.pdf')

  const seen = await keyOf(mine)
  // Two lines of four groups with eight hex digits each: 2 × 4 × 8 = 64 digits, or 256 bits.
  expect(seen).toMatch(/^([0-9a-f]{8} ){3}[0-9a-f]{8}\n([0-9a-f]{8} ){3}[0-9a-f]{8}$/)
  expect(await keyOf(theirs)).toBe(seen)

  await bubble(mine, 'Hello').click({ button: 'right' })
  // Ann deletes a message that Bob wrote, so deleting for both isn't reserved for the sender.
  await mine.getByRole('button', { name: 'Delete for both' }).click()
  await expect.poll(() => bubbles(theirs).count()).toBe(0)

  await closeChat(mine)
  await mine.getByText('You closed this secret chat').waitFor()
  await theirs.getByText('The other person closed this secret chat').waitFor()
  expect(theirs.errors).toEqual([])
})

test('words that stand in the field outlive a look elsewhere, and the browser asks before it takes them', async () => {
  const { mine, theirs } = await openChat()
  const field = mine.getByTestId('secret-input')
  await field.fill('Half a sentence')
  await mine.getByRole('button', { name: 'Close', exact: true }).click()
  await field.waitFor({ state: 'detached' })
  const asked = mine.waitForEvent('dialog')
  // The timer lets `evaluate` return before the reload starts. Reloading directly would leave the
  // call waiting on a page that is held up by the browser's question.
  await mine.evaluate(() => setTimeout(() => location.reload()))
  const question = await asked
  expect(question.type()).toBe('beforeunload')
  // Dismissing it keeps the page, so going forward returns to the chat within the same document.
  await question.dismiss()
  await mine.goForward()
  await expect.poll(() => field.inputValue()).toBe('Half a sentence')

  // What can be sent no more holds no page.
  await closeChat(theirs)
  await mine.getByText('The other person closed this secret chat').waitFor()
  await mine.reload()
  await mine.getByText('The other person closed this secret chat').waitFor()
})

test('words that stand in the field wait while the person looks into another account', async () => {
  const { session } = await server.signIn('evelyn')
  const saved = { id: eve.id, displayName: 'Eve', refreshToken: session.refresh_token }
  // Ann is signed in and Eve is only a saved account with a refresh token, so the settings can
  // switch between them without an access code.
  const storage = { ...sessionOf(ann), 'velmo.accounts.v1': JSON.stringify([saved]) }
  const { mine } = await openChat(await newPerson({ storage }))
  const field = mine.getByTestId('secret-input')
  await field.fill('Half a sentence')
  await mine.getByRole('button', { name: 'Close', exact: true }).click()
  await mine.getByRole('button', { name: 'Back', exact: true }).click()
  // Over to Eve and back to Ann. Each switch ends on the list, from where the next round can reach
  // the settings tab.
  for (const name of ['Eve', 'Ann Lee']) {
    await mine.getByRole('tab', { name: 'Settings' }).click()
    await mine.getByRole('button', { name }).last().click()
    await mine.waitForURL('**/chats')
  }
  await mine.getByTestId('secret-row-here').click()
  await expect.poll(() => field.inputValue()).toBe('Half a sentence')
})

test('a photo that the other person deletes closes while one looks at it', async () => {
  const { mine, theirs } = await openChat()
  const buffer = Buffer.from(await picture(mine))
  await attach(mine, 'Photo', { name: 'lake.png', mimeType: 'image/png', buffer })
  await theirs.locator('[data-testid=secret-photo] img').click()
  const full = theirs.getByTestId('secret-photo-full')
  // The photo has to be open before Ann deletes it, or its absence afterwards would say nothing.
  await full.waitFor()
  await mine.getByTestId('secret-photo').click({ button: 'right' })
  await mine.getByRole('button', { name: 'Delete for both' }).click()
  await full.waitFor({ state: 'detached' })
})

test('whoever signs out takes no secret chat along, and leaves none open', async () => {
  const { mine, theirs } = await openChat()
  await write(mine, 'Bye')
  await bubble(theirs, 'Bye').waitFor()
  const vaults = () =>
    mine.evaluate(
      async () => (await indexedDB.databases()).filter(({ name }) => name?.includes('secret-')).length,
    )
  // One before signing out proves that the count finds the store, which gives the zero further
  // down its meaning.
  expect(await vaults()).toBe(1)
  await mine.goto(`${server.url}/settings`)
  await mine.getByText('Sign out').click()
  await mine.getByText('Get started').waitFor()
  await theirs.getByText('The other person closed this secret chat').waitFor()
  expect(await vaults()).toBe(0)
  // Signing out ended the session held in `ann`, and later tests put that session into new
  // browsers.
  ann = await server.signIn('annie')
})

test('both press "Start" at once: one chat, on both screens', async () => {
  const mine = await open(ann, `/person/${bob.id}`)
  const theirs = await open(bob, `/person/${ann.id}`)
  // Nobody presses Accept here: two requests that cross have to turn into one open chat. The same
  // path and the same key on both sides show that it isn't two chats.
  await Promise.all([start(mine, bob), start(theirs, ann)])
  for (const page of [mine, theirs]) await page.getByTestId('secret-input').waitFor()
  expect(new URL(mine.url()).pathname).toBe(new URL(theirs.url()).pathname)
  expect(await keyOf(mine)).toBe(await keyOf(theirs))
})

test('the list begins with the secret chats, though they come after the others', async () => {
  await start(await open(ann, `/person/${bob.id}`), bob)
  // So low that the list has to scroll.
  const context = await newPerson({ storage: sessionOf(bob), width: 420, height: 380 })
  const page = await open(bob, '/chats', context)
  await page.getByTestId('secret-row-request').waitFor()
  await page.waitForTimeout(300)
  const heading = await page.getByRole('heading', { name: 'Secret chats' }).boundingBox()
  const search = await page.getByPlaceholder('Search').boundingBox()
  // The heading must begin below the lower edge of the search field, so the list hasn't scrolled
  // it away even though the secret chats arrived later.
  expect(heading!.y).toBeGreaterThan(search!.y + search!.height)

  // The next start keeps their place, and nothing moves away from under a press.
  await page.setViewportSize({ width: 420, height: 800 })
  // Holds the secret chats back for 1.5 seconds, long enough for the ordinary chat to be drawn
  // without them.
  server.fail({ on: 'secret_chats', delayMs: 1500 })
  await page.reload()
  // The secret row names Ann too once it arrives and stands above, so the last match is the
  // ordinary chat throughout.
  const chat = page.getByRole('button', { name: /Ann Lee/ }).last()
  const tops = new Set<number>()
  const request = page.getByTestId('secret-row-request')
  for (let isThere = false; !isThere; ) {
    isThere = (await request.count()) > 0
    // Runs once more after the request is found, so the position after its arrival is in the set
    // as well. A single value means that the row never moved between samples.
    tops.add((await chat.boundingBox())!.y)
  }
  expect(tops.size).toBe(1)
  server.heal()
})

test('a chat that is open in two tabs goes on in whichever is used', async () => {
  const { mine, theirs } = await openChat()
  // The same context means the same storage, so this is a second tab of Ann's browser and not a
  // second device.
  const second = await open(ann, new URL(mine.url()).pathname, mine.context())
  await second.getByTestId('secret-input').waitFor()
  const written: string[] = []
  // The order has Ann's tabs take over from each other directly and with Bob in between. Each
  // message has to reach all three pages before the next is written.
  for (const [n, page] of [mine, second, theirs, mine, theirs, second].entries()) {
    written.push(`Message ${n}`)
    await write(page, `Message ${n}`)
    for (const each of [mine, second, theirs]) await bubble(each, `Message ${n}`).waitFor()
  }
  await mine.close()
  written.push('After that')
  await write(second, 'After that')
  await bubble(theirs, 'After that').waitFor()
  for (const page of [second, theirs]) {
    await page.reload()
    await bubble(page, 'After that').waitFor()
    const texts = await bubbles(page).allInnerTexts()
    // Only the first line of a bubble is compared. Equality with the whole list shows that nothing
    // was lost, doubled or reordered by the reload.
    expect(texts.map(text => text.split('\n')[0])).toEqual(written)
  }
})

test('what was written lies nowhere in the clear: not with the server, not in the browsers', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-profiles-'))
  const profile = async (name: string, person: Somebody) => {
    // A persistent context keeps its profile in a folder that grep can search afterwards.
    const context = await chromium.launchPersistentContext(join(folder, name), {
      executablePath: findChromium(),
    })
    const session = JSON.stringify(person.session)
    await context.addInitScript(text => localStorage.setItem('sb-localhost-auth-token', text), session)
    return context
  }
  const { mine, theirs } = await openChat(await profile('ann', ann), await profile('bob', bob))
  const sentence = 'The heron stands by the weir at dawn'
  await write(mine, sentence)
  await bubble(theirs, sentence).waitFor()
  // With Bob's browser closed the second message can't be delivered, so the server still holds
  // something to search. The same sentence is then left in the field, so that the draft is covered
  // too.
  await theirs.context().close()
  await write(mine, sentence)
  await mine.getByTestId('secret-status-sent').waitFor()
  await mine.getByTestId('secret-input').fill(sentence)
  await mine.waitForTimeout(1000)
  const [{ held }] = (await server.own(query =>
    query('select string_agg(m::text, $1) as held from secret_messages m', [' ']),
  )) as [{ held: string }]
  // Both browsers are closed before the search, and the list is emptied so that the cleanup
  // doesn't close them again.
  await mine.context().close()
  contexts.length = 0

  // In base64 a text looks one of three ways, by where it begins.
  const encoded = [0, 1, 2].map(at => Buffer.from(sentence.slice(at, at + 30)).toString('base64'))
  // Text kept in two bytes per character has another byte between the letters; in grep's pattern
  // the dot stands for it.
  const wide = [...sentence].join('.')
  // Guards against a search through next to nothing, which would pass whatever the server did.
  expect(held.length).toBeGreaterThan(100)
  // Each piece is 30 ASCII characters, thus 30 bytes or ten groups of three, which give 40 base64
  // characters without padding. Padding would keep the piece from matching inside a longer
  // encoding.
  for (const form of [sentence, ...encoded]) expect(held).not.toContain(form)
  const find = (form: string, ...more: string[]) => {
    try {
      // grep exits with an error when nothing matches, and `execFileSync` throws then, so the
      // catch turns "not found" into an empty string. Other failures of grep look the same.
      return execFileSync('grep', ['-rlaP', ...more, form, folder, server.copy.files], { encoding: 'utf8' })
    } catch {
      return ''
    }
  }
  // A marker that has to be found shows that grep runs and reaches the stored data; without it,
  // the empty results below could come from a broken search.
  expect(find('velmo-secret')).not.toBe('')
  // The form is compared along with the result, so a failure tells which one was found.
  for (const form of [sentence, wide, ...encoded]) expect([form, find(form)]).toEqual([form, ''])
  rmSync(folder, { recursive: true, force: true })
})

test('while the desktop’s key store is silent the screen says so, and then all chats are there', async () => {
  const context = await newPerson({
    storage: { 'sb-localhost-auth-token': JSON.stringify(ann.session) },
  })
  // Runs before the page's own scripts on each load, so the app finds the key store from the
  // start. The flag lies in local storage and therefore outlives the reload.
  await context.addInitScript(() => {
    const works = () => !localStorage.getItem('silent')
    const secretKey = {
      // A silent store answers `null`, just as it does for a name that was never set, and `set`
      // reports false.
      get: async (name: string) => (works() ? localStorage.getItem(`key ${name}`) : null),
      set: async (name: string, value: string) => {
        if (works()) localStorage.setItem(`key ${name}`, value)
        return works()
      },
      remove: async (name: string) => localStorage.removeItem(`key ${name}`),
    }
    Object.assign(window, { velmoDesktop: { secretKey } })
  })
  const { mine, theirs } = await openChat(context)
  await write(theirs, 'Still here')
  await bubble(mine, 'Still here').waitFor()
  await mine.evaluate(() => localStorage.setItem('silent', '1'))
  await mine.reload()
  await mine.getByText('can’t be opened right now').waitFor()
  await mine.evaluate(() => localStorage.removeItem('silent'))
  await mine.reload()
  // The old message is readable again, so the start without a key neither dropped the chat nor
  // replaced its key.
  await bubble(mine, 'Still here').waitFor()
})
