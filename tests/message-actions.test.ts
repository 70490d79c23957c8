/*
 * Tests what can be done to a message in the chat: the menu with its reactions, answering,
 * selecting, copying and deleting. Each test opens a page on a scripted server that talk() has
 * filled with the same 200 numbered messages, so a test can name a message and know its writer.
 * The page offers that server as window.scripted, through which tests write, delete or delay
 * things while the page is open. Many checks compare places measured before and after a step, so
 * the list, the bubble and the menu must have come to rest before they are measured.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { newPerson } from './support/app'
import { restingPlace } from './support/calm'
import { countDraws, takeDrawnRows } from './support/draws'
import { reachIntoChat } from './support/open-chat'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

/**
 * Taken from the callback that openScripted accepts, so it follows that signature by itself.
 */
type Server = Parameters<Parameters<typeof openScripted>[0]>[0]

/**
 * Even numbers are written by demo-user, whose page is opened, and odd ones by anna. Tests rely on
 * this: No 198 is the person's own message and No 199, the last, is anna's.
 */
function talk(server: Server) {
  server.addPerson('anna', 'Anna Petrova')
  server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
  // Texts run from one to five sentences, so that rows differ in height: No 198 has 1 + 198 % 5 =
  // 4 of them.
  for (let i = 0; i < 200; i++)
    server.write(
      'c',
      i % 2 ? 'anna' : 'demo-user',
      `No ${i}. ${'We met by the bridge. '.repeat(1 + (i % 5))}`,
    )
  void server.connect('demo-user').markRead('c')
}

const list = '[data-settled]'
const menu = (page: Page) => page.getByRole('menu')

type Box = { x: number; y: number; width: number; height: number }
/**
 * Touching the edge counts as inside: in a window 820 high, a box at 500 with a height of 320 just
 * fits.
 */
const isInside = ({ x, y, width, height }: Box, page: Page) => {
  const window = page.viewportSize()!
  return x >= 0 && y >= 0 && x + width <= window.width && y + height <= window.height
}

/** The first, the last or a middle one of the messages that are wholly in view. */
async function openMenu(page: Page, which: 'first' | 'middle' | 'last') {
  // Bubbles less than 70 pixels from the top or 60 from the bottom are left out, as header and
  // composer may cover them. Of seven that remain, the middle one is at index 3. With none in view
  // this throws.
  const at = await page.evaluate(which => {
    const bubbles = [...document.querySelectorAll('article [data-item]')]
      .map(row => row.querySelector('[class*=_bubble_]')!.getBoundingClientRect())
      .filter(({ top, bottom }) => top > 70 && bottom < innerHeight - 60)
    const places = { first: 0, middle: Math.floor(bubbles.length / 2), last: bubbles.length - 1 }
    const { x, y } = bubbles[places[which]]!
    return { x: x + 12, y: y + 12 }
  }, which)
  // Clicked at a bare point, because a locator's click may scroll the list first and so change
  // which message is first or last.
  await page.mouse.click(at.x, at.y, { button: 'right' })
  await menu(page).waitFor()
  // Until bubble and menu have come to rest.
  await page.waitForTimeout(700)
}

/**
 * Measured once and without polling, so the element has to be at rest already. For one that is not
 * visible there is no box, and the test fails at the first use.
 */
const placeOf = async (page: Page, selector: string) => (await page.locator(selector).boundingBox())!
/**
 * The bubble of the message whose menu is open.
 */
const bubble = '[data-picked] [class*=_bubble_]'

test.each([
  [1180, 820],
  [420, 800],
])('at %i × %i the whole menu is within reach, and its message in view', async (width, height) => {
  const page = await openScripted(talk, { path: '/chat/c', width, height })
  await page.locator(list).waitFor()
  for (const which of ['first', 'middle', 'last'] as const) {
    await openMenu(page, which)
    const [card, picked] = [await placeOf(page, '[role=menu]'), await placeOf(page, bubble)]
    expect(isInside(card, page), `${which}: ${JSON.stringify(card)}`).toBe(true)
    // A low window may leave the menu to scroll within itself. Focus brings each entry into view,
    // and only then is it measured.
    for (const row of await menu(page).getByRole('menuitem').all()) {
      await row.focus()
      expect(isInside((await row.boundingBox())!, page)).toBe(true)
    }
    expect(isInside(picked, page)).toBe(true)
    // The menu stands below its message; two pixels are allowed for rounding.
    expect(picked.y + picked.height).toBeLessThanOrEqual(card.y + 2)
    await page.keyboard.press('Escape')
    // The old menu must be gone, or the next round could measure that one.
    await expect.poll(() => menu(page).count()).toBe(0)
  }
  expect(page.errors).toEqual([])
})

// In windows this small the actions and the reactions come in one dialog, and no element with the
// role of a menu appears.
test.each([
  [590, 410],
  [320, 500],
])('at %i × %i a menu would cover the reactions, so a sheet has both', async (width, height) => {
  const page = await openScripted(talk, { path: '/chat/c', width, height })
  const last = page.locator('article').last()
  for (const emoji of ['👍', '❤️', '😂', '😮', '😢', '🔥']) {
    await last.locator('[class*=_bubble_]').click({ button: 'right', position: { x: 12, y: 12 } })
    expect(await menu(page).count()).toBe(0)
    await page.getByRole('dialog').getByRole('button', { name: emoji, exact: true }).click()
    await last.getByRole('button', { name: `${emoji} 1` }).waitFor()
    await last.getByRole('button', { name: `${emoji} 1` }).click()
  }
  await last.locator('[data-item]').first().focus()
  await page.keyboard.press('Enter')
  // Opened with the keyboard, the sheet has to put the focus on its first action.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Reply')
})

test('a press finds its reaction while they are still growing', async () => {
  const page = await openScripted(talk, { path: '/chat/c' })
  await page.locator(list).waitFor()
  await page.getByText('No 191.').click({ button: 'right' })
  const { x, y, width, height } = await restingPlace(page.getByRole('button', { name: 'More reactions' }))
  // The bare mouse does not wait for the button to be ready, as a locator's click would, so the
  // press lands at the measured spot whatever still moves around it.
  await page.mouse.click(x + width / 2, y + height / 2)
  await page.getByRole('dialog', { name: 'Reaction' }).waitFor()
})

test('in a pane the last message’s menu stands over the composer, which stays where it is', async () => {
  const page = await openScripted(talk, { path: '/chats' })
  await page.getByText('Anna Petrova').first().click()
  await page.locator(list).waitFor()
  await page.waitForTimeout(500)
  // The place to compare with, taken before the menu opens and once the pane has had time to
  // settle.
  const composer = await placeOf(page, 'textarea')
  // Notes the composer's place in each frame from before the menu opens. A jump that is over by
  // the time the menu rests would not show in a single measurement at the end.
  await page.evaluate(() => {
    const field = document.querySelector('textarea')!
    const seen = new Set<number>()
    const look = () => {
      seen.add(Math.round(field.getBoundingClientRect().y))
      requestAnimationFrame(look)
    }
    look()
    Object.assign(window, { seen })
  })
  await openMenu(page, 'last')
  // One entry in the set means that the composer never moved, to the nearest pixel.
  const places = await page.evaluate(() => [...(window as unknown as { seen: Set<number> }).seen])
  expect(places).toEqual([Math.round(composer.y)])
  const card = await placeOf(page, '[role=menu]')
  expect(card.y + card.height).toBeLessThanOrEqual(composer.y)
})

test('under an open menu nothing moves and nothing is drawn again, whatever arrives', async () => {
  const context = await newPerson()
  // Counting is set up on the context before the page opens, so that it is there when the first
  // rows are drawn.
  await countDraws(context)
  const page = await openScripted(talk, { path: '/chat/c', context })
  await page.locator(list).waitFor()
  await page.mouse.move(600, 400)
  await openMenu(page, 'middle')
  const places = async () =>
    [await placeOf(page, bubble), await placeOf(page, '[role=menu]')].map(({ y }) => y)
  const before = await places()
  // Thirty messages, 20 ms apart, so that they come in one by one over at least 0.6 seconds and
  // not as a single change.
  await page.evaluate(async () => {
    for (let i = 0; i < 30; i++) {
      window.scripted.write('c', 'anna', `New ${i}.`)
      await new Promise(done => setTimeout(done, 20))
    }
  })
  const after = await places()
  for (const [i, y] of after.entries()) expect(Math.abs(y - before[i]!)).toBeLessThanOrEqual(1)

  // The names of the rows that are at least partly within the window, such as "No 120". The
  // arrivals are called "New", so that this pattern passes them by.
  const inView = () =>
    page.locator('article').evaluateAll(all =>
      all.flatMap(row => {
        const { top, bottom } = row.getBoundingClientRect()
        return bottom > 0 && top < innerHeight ? /No \d+/.exec(row.textContent)! : []
      }),
    )
  const known = await inView()
  // The result is dropped on purpose: it holds the draws up to here, and only those caused by
  // scrolling matter below.
  await takeDrawnRows(page)
  const { x, y } = (await page.locator(list).boundingBox())!
  await page.mouse.move(x + 200, y + 200)
  for (let i = 0; i < 3; i++) {
    await page.mouse.wheel(0, -100)
    await page.waitForTimeout(60)
  }
  // Three turns of the wheel by 100 must move the message and its menu down together, by 300 each.
  await expect.poll(async () => (await places()).map((y, i) => Math.round(y - after[i]!))).toEqual([300, 300])
  const drawn = await takeDrawnRows(page)
  // Turns the ids of the drawn rows into their texts, so that they can be compared with the names
  // seen on screen.
  const words = await page.evaluate(
    ids => window.scripted.messagesOf('c', 'anna').flatMap(m => (ids.includes(m.id) ? m.body : [])),
    drawn,
  )
  // Whenever the list rests, rows beyond its edges may be drawn anew.
  const stayed = (await inView()).filter(name => known.includes(name))
  // Guards the next check, which would pass without proving anything if no row had stayed in view.
  expect(stayed.length).toBeGreaterThan(2)
  expect(words.flatMap(body => /No \d+/.exec(body) ?? []).filter(name => stayed.includes(name))).toEqual([])

  await page.keyboard.press('Escape')
  await page.getByText('To the latest').click()
  // Goes upwards from the newest arrival, turning the wheel once at each try, to see that what
  // came under the open menu is in the list, from the last message to the first.
  for (const i of [29, 15, 0])
    await expect
      .poll(async () => {
        await page.mouse.wheel(0, -100)
        return page.getByRole('article').getByText(`New ${i}.`).isVisible()
      })
      .toBe(true)
  expect(page.errors).toEqual([])
})

test('after a menu under the header the newest messages are seen whole again', async () => {
  const page = await openScripted(talk, { path: '/chat/c' })
  await page.locator(list).waitFor()
  const { y: composer } = await placeOf(page, 'textarea')
  // The lower edge of the last message, looked up anew at each call, so that after the arrival it
  // speaks of the new message.
  const end = async () => {
    const { y, height } = (await page.locator('article').last().boundingBox())!
    return y + height
  }
  await openMenu(page, 'first')
  // Making room for a menu under the first message has pushed the end of the list below the
  // composer's upper edge. Without that the final check would have nothing to undo.
  expect(await end()).toBeGreaterThan(composer)
  await page.keyboard.press('Escape')
  await page.evaluate(() => window.scripted.write('c', 'anna', 'Here I am'))
  await page.getByRole('article').getByText('Here I am').waitFor()
  await expect.poll(end).toBeLessThan(composer)
})

test('by keyboard alone a message is answered, and several are selected and deleted', async () => {
  const page = await openScripted(talk, { path: '/chat/c', width: 420, height: 800 })
  await page.locator(list).waitFor()
  const focused = () => page.evaluate(() => document.activeElement?.textContent ?? '')
  await page.getByPlaceholder('Message').focus()
  // Goes back from the field until the last message has the focus. The number of controls in
  // between is left open, up to five presses.
  for (let i = 0; i < 5 && !(await focused()).startsWith('No 199'); i++)
    await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Reply')
  // From the first entry, Arrow Up goes round to the last.
  await page.keyboard.press('ArrowUp')
  expect(await focused()).toBe('Report')
  // Tab leaves the entries for the reactions, Arrow Right goes to the second of them and Enter
  // gives it, which is why a heart is expected.
  for (const key of ['Tab', 'ArrowRight', 'Enter']) await page.keyboard.press(key)
  await expect.poll(focused).toContain('No 199')
  await page.locator('article').last().getByLabel('❤️ 1').waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Reply')
  // Closing the menu must hand the focus back to the message, or the next Enter would reach
  // nothing.
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('No 199')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Reply')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.evaluate(() => document.activeElement?.matches('textarea'))).toBe(true)
  await page.keyboard.type('Yes')
  await page.keyboard.press('Enter')
  // The answer is the one message that has both the quoted No 199 and, after it, the new text.
  await page.locator('article', { hasText: /^(Anna Petrova)?.*No 199.*Yes/ }).waitFor()

  await page.getByText('No 198.').last().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Select' }).click()
  const mark = page.getByRole('checkbox')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('role'))).toBe('checkbox')
  // The focus moves up from No 198 to No 197, and Space adds that one to the selection.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Space')
  await page.getByText('Selected: 2').waitFor()
  // One of them goes meanwhile.
  await page.evaluate(() => {
    // 197 is odd and so anna's own message, which is why the deletion goes through her connection.
    const id = window.scripted.messagesOf('c', 'anna').find(({ body }) => body.startsWith('No 197'))!.id
    return window.scripted.connect('anna').deleteMessage(id)
  })
  // A message deleted by somebody else must leave the selection too, so that the deletion below
  // concerns No 198 alone.
  await page.getByText('Selected: 1').waitFor()
  await page.getByLabel('Delete').click()
  await page.getByRole('dialog').getByText('Delete', { exact: true }).click()
  await expect.poll(() => page.getByText('No 198.').count()).toBe(0)
  // With the selected message deleted, the selecting itself is over and the checkboxes are gone.
  expect(await mark.count()).toBe(0)
  expect(page.errors).toEqual([])
})

test('what is selected stays so wherever one goes in the chat', async () => {
  const page = await openScripted(talk, { path: '/chat/c' })
  await page.locator(list).waitFor()
  await reachIntoChat(page)
  await openMenu(page, 'last')
  await page.getByRole('menuitem', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Select' }).click()
  await page.getByText('Selected: 1').waitFor()
  // Messages were written in order, so index 10 is "No 10", far from the place where the first one
  // was selected.
  await page.evaluate(() => window.openChat.showMessage(window.scripted.messagesOf('c', 'anna')[10]!.id))
  // While selecting, a plain click on a message adds it.
  await page.locator('article', { hasText: 'No 10.' }).click()
  await page.getByText('Selected: 2').waitFor()
  await page.getByText('To the latest').click()
  await page.getByText('No 199.').waitFor()
  // A selection lost through the jump might vanish a little late, so the count is looked at after
  // a pause.
  await page.waitForTimeout(500)
  expect(await page.getByText('Selected: 2').count()).toBe(1)
})

test('what waits to be sent can be copied and deleted, and then reaches nobody', async () => {
  const page = await openScripted(talk, { path: '/chat/c', width: 420, height: 800 })
  await page.locator(list).waitFor()
  await page.evaluate(() => {
    // Only sending is held up, for five seconds on its way there; other operations run as usual.
    // The message therefore stays waiting while the test works on it.
    window.scripted.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? { there: 5000 } : {})
  })
  await page.getByPlaceholder('Message').fill('Not this')
  await page.keyboard.press('Enter')
  await page.locator('article').getByText('Not this').click({ button: 'right' })
  await menu(page).waitFor()
  // For a message the server does not have yet, the menu offers these two and no more, neither
  // Reply nor Select.
  expect(await page.getByRole('menuitem').allTextContents()).toEqual(['Copy', 'Delete'])
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByText('Delete', { exact: true }).click()
  const mine = page.locator('article').getByText('Not this')
  await expect.poll(() => mine.count()).toBe(0)
  // Longer than the five seconds of the delay, so a message that was only hidden and not withdrawn
  // would have arrived by now.
  await page.waitForTimeout(6000)
  const there = await page.evaluate(() => window.scripted.messagesOf('c', 'anna').map(({ body }) => body))
  expect([there.includes('Not this'), await mine.count()]).toEqual([false, 0])
  expect(page.errors).toEqual([])
})

// Tried at the very end of the chat and 3000 pixels above it, since a list held at its end may
// behave differently from one with more below.
test.each([0, 3000])(
  'with %i pixels below it, a message that begins a selection stays where it is',
  async below => {
    const page = await openScripted(talk, { path: '/chat/c', width: 420, height: 800 })
    await page.locator(list).waitFor()
    // The wheel acts on what lies under the pointer, so it has to be over the list first.
    await page.mouse.move(200, 400)
    await page.mouse.wheel(0, -below)
    await page.waitForTimeout(500)
    await openMenu(page, 'middle')
    // The full stop is kept, so that "No 19." cannot also match "No 190.".
    const words = /No \d+\./.exec(await page.locator('[data-picked]').innerText())![0]
    const row = page.locator('article', { hasText: words })
    // Measured with the menu open, so closing it and showing the checkboxes together may shift the
    // message by one pixel at most.
    const before = (await row.boundingBox())!
    await page.getByRole('menuitem', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Select' }).click()
    await page.waitForTimeout(800)
    expect(Math.abs((await row.boundingBox())!.y - before.y)).toBeLessThanOrEqual(1)
    // Escape ends the selecting and takes the checkboxes away.
    await page.keyboard.press('Escape')
    await expect.poll(() => page.getByRole('checkbox').count()).toBe(0)
  },
)
