/*
 * Walks through the app by keyboard alone and checks that the focus stays visible, lands where it
 * should and takes few presses. Many tests are journeys: a short script of keys, which `press`
 * reads and plays, then a selector and words that must show at the end. `travel` plays one, holds
 * it to the limit of presses and closes the context. Other tests call `press` piecemeal and look
 * at the focused element between steps. Some run on the app's demo chats, others on a scripted
 * server whose chats and failures the test sets itself.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { openApp } from './support/app'
import { calm } from './support/calm'
import { reachIntoChat, writingIn } from './support/open-chat'
import { coloured, dropFiles } from './support/pictures'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

/** Besides the words that one types. */
const MOST_PRESSES = 25

/** Whether one sees where the keyboard is. */
const isSeen = (page: Page) =>
  page.evaluate(() => {
    // Without a focused element the body is the active one, which counts as nowhere.
    const focused = document.activeElement
    if (!focused || focused === document.body || !focused.matches(':focus-visible')) return false
    const { left, top, width, height } = focused.getBoundingClientRect()
    // Probes a point at half the height, 8 pixels in from the left, or in the middle if the
    // element is narrower than 16. Something that lies over the element there makes it unseen.
    const hit = document.elementFromPoint(left + Math.min(8, width / 2), top + height / 2)
    // The point may hit a child of the focused element or, where that lets clicks through, one
    // that encloses it. Both count as seen.
    return hit !== null && (focused.contains(hit) || hit.contains(focused))
  })

/**
 * Names that may follow `>` in a script of keys. A name missing here gives an undefined selector.
 */
const PLACES: Record<string, string> = {
  list: '[aria-label="Chats"] section[tabindex]',
  tabs: '[aria-label="Chats"] [role=tablist]',
  messages: '[data-settled]',
  latest: '[class*=_toLatest]',
  hide: '[aria-label="Chats"] [aria-label="Hide"]',
}
/**
 * `closest` starts at the element itself, so the focus may be on the place or inside it.
 */
const isIn = (page: Page, place: string) =>
  page.evaluate(selector => document.activeElement!.closest(selector) !== null, PLACES[place]!)

/**
 * Presses `Key`, and `Key*3` three times, and `Key>list` until it is there; types what stands in quotes. Gives the
 * number of presses.
 */
function stepOf(part: string): [key: string, times?: number, place?: string] {
  // `Shift+Tab>latest` gives the key, no number and `latest`; `ArrowDown*3` gives the key and 3; a
  // bare `Enter` gives 1.
  const [key = '', place] = part.split('>')
  // The number is left undefined on purpose: `press` then falls back to `MOST_PRESSES` as the
  // bound of its search.
  if (place) return [key, undefined, place]
  const [single = '', times = '1'] = key.split('*')
  return [single, Number(times)]
}

async function press(page: Page, keys: string) {
  let presses = 0
  // A menu or sheet that opens or closes takes no keys. What is seen only for a moment comes after the last one.
  let stirred = false
  const rest = async () => {
    // Waits only after something that may have set the page in motion, so plain arrow keys go
    // quickly.
    if (stirred) await calm(page)
    stirred = false
  }
  // Quoted words are tried first, so that spaces within them don't split them. `words` is
  // undefined for a key.
  for (const [part, words] of keys.matchAll(/"([^"]*)"|\S+/g)) {
    await rest()
    if (words !== undefined) {
      // Else they are for the field of a chat, which takes a moment to open.
      if (!(await page.locator('input:focus').count())) await writingIn(page).waitFor()
      await page.keyboard.type(words)
      stirred = true
    }
    // After typed words the list is empty, the key is '' and the loop below doesn't run.
    const [key = '', times = MOST_PRESSES, place] = words === undefined ? stepOf(part) : []
    // The place is looked at before each press, so nothing is pressed if the focus is there
    // already.
    for (let i = 0; key && i < times && !(place && (await isIn(page, place))); i++) {
      await rest()
      await page.keyboard.press(key)
      presses += 1
      // One look is usually enough; if not, the focus gets time to settle, and the message tells
      // which step lost it.
      if (!(await isSeen(page)))
        await expect.poll(() => isSeen(page), { message: `the focus after ${part}` }).toBe(true)
      // The next key belongs to the menu, so the menu must hold the focus first.
      if (key === 'ContextMenu') await page.locator('dialog:focus, dialog :focus').waitFor()
      // Also true for combinations such as `Control+Enter`, as the pattern looks anywhere in the
      // key.
      stirred = /Enter|ContextMenu/.test(key)
    }
  }
  // Typed words are not counted, only keys.
  return presses
}

/**
 * The search is opened and filled; the words stand in quotes, so a name may contain spaces.
 */
const find = (words: string) => `Control+k "${words}"`
const open = (chat: string) => `${find(chat)} Enter`
/** Chooses from a chat's menu, by arrow keys. */
const choose = (chat: string, way: string) => `${find(chat)} ArrowDown ContextMenu ${way} Enter`

const FOCUS = '[data-item]:focus'
const folder = { id: 'f', title: 'Work', position: 0, kinds: ['group'], conversationIds: [] }
const withFolder = { 'velmo.demo.folders': JSON.stringify([folder]) }

/**
 * The name comes first because `test.each` puts it in for `%s`; `travel` skips it. Without `words`
 * any element that fits the selector will do.
 */
type Journey = [name: string, keys: string, shows: string, words?: RegExp, storage?: Record<string, string>]

async function travel(page: Page & { errors: string[] }, [, keys, shows, words]: Journey) {
  expect(await press(page, keys)).toBeLessThanOrEqual(MOST_PRESSES)
  await page.locator(shows).filter({ hasText: words }).first().waitFor()
  // A journey that arrives but left errors in the page fails as well.
  expect(page.errors).toEqual([])
  await page.context().close()
}

/** A chat of three days, the newest words of which can't be sent at first, and a poll in another one. */
async function openLong() {
  const page = await openScripted(
    server => {
      server.addPerson('ann', 'Ann')
      server.addChat({ id: 'c', members: ['demo-user', 'ann'], title: 'Ann' })
      for (let i = 0; i < 120; i++) {
        // 120 messages, 36 minutes apart, make 72 hours: message 0 is three days old and message
        // 119 is 36 minutes old.
        const createdAt = new Date(Date.now() - (120 - i) * 36 * 60_000).toISOString()
        server.write('c', i % 2 ? 'ann' : 'demo-user', `Message ${i}`, { createdAt })
      }
      let lost = 0
      // Other operations don't touch the counter. The first `sendMessage` makes it 1 and is lost;
      // the second makes it 2 and gets through.
      server.link.fateOf = ({ operation }) =>
        operation === 'sendMessage' && ++lost < 2 ? { lost: 'there' } : {}
    },
    { path: '/chats' },
  )
  await page.getByText('Message 119').waitFor()
  return page
}

// A day back means message 10 to 79: number 79 is 41 × 36 minutes old, a little over 24 hours. The
// `\b` keeps 119 from matching by its first two digits.
test.each<Journey>([
  ['a day back', `${open('Ann')} PageUp*6`, 'article', /Message [1-7]\d\b/],
  ['to the latest', `${open('Ann')} PageUp*4 Shift+Tab>latest Enter`, 'article', /Message 119/],
  ['send a failed text again', `${open('Ann')} "Hello" Enter Shift+Tab>messages Enter*2`, 'article', /Hello/],
])('%s', async (...journey) => travel(await openLong(), journey))

test('vote', async () => {
  const page = await openApp({ path: '/chats?chat=c-family' })
  await reachIntoChat(page)
  const poll = { question: 'Tea?', options: ['Yes', 'No'], anonymous: true, multiple: false, correct: null }
  // The poll is sent through the open chat's session, not by keys, as only the voting is to be
  // counted.
  await page.evaluate(poll => window.openChat.now().session.sendPoll(poll), poll)
  await page.getByText('Tea?').first().waitFor()
  // Dropping the query leads back to the list, so the journey starts with no chat chosen.
  await page.goto(page.url().replace(/\?.*/, ''))
  await page.getByText('Айгерим').first().waitFor()
  await travel(page, ['vote', `${open('Семья')} Shift+Tab>messages ArrowRight Enter`, 'article', /1 vote/])
})

test('by ear alone a chat is found, read and answered', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('ann', 'Ann Lee')
      server.addChat({ id: 'c', members: ['demo-user', 'ann'], title: 'Ann Lee' })
      server.addChat({ id: 'new', members: ['demo-user', 'ann'] })
      server.write('c', 'ann', 'Will you **bring** the map?', { createdAt: '2026-03-01T10:00:00Z' })
      server.write('c', 'demo-user', 'I will', { createdAt: '2026-03-01T10:05:00Z' })
      // Ann reads the chat, which is why the own message is announced below with "read".
      void server.connect('ann').markRead('c')
    },
    { path: '/chats' },
  )
  await page.getByText('Ann Lee').first().waitFor()
  const heard = () => page.locator(':focus').ariaSnapshot()
  await press(page, `${open('Ann Lee')} Shift+Tab>messages`)
  expect(await heard()).toMatch(/^- group "You, I will, \d\d:05, read"/)
  await press(page, 'ArrowUp')
  // The stars that make a word bold in the text must not be read out.
  expect(await heard()).toMatch(/^- group "Ann Lee, Will you bring the map\?, \d\d:00"/)

  // The list lives in the page and grows there; the handle lets each `jsonValue` read its present
  // state. Emptied regions are left out.
  const said = await page.evaluateHandle(() => {
    const all: string[] = []
    for (const region of document.querySelectorAll('main [role=status]'))
      new MutationObserver(() => region.textContent && all.push(region.textContent)).observe(region, {
        childList: true,
        characterData: true,
        subtree: true,
      })
    return all
  })
  await press(page, 'Tab "At the bridge" Enter')
  await page.getByRole('article').filter({ hasText: 'At the bridge' }).waitFor()
  await page.evaluate(() => window.scripted.write('c', 'ann', 'Good!'))
  // "At the bridge" is missing from the list on purpose: what one wrote oneself isn't announced.
  await expect.poll(() => said.jsonValue()).toEqual(['Ann Lee: Good!'])
  // All fifty are written in one go within the page, so they are to be announced as one number,
  // not fifty times.
  await page.evaluate(() => {
    for (let i = 0; i < 50; i++) window.scripted.write('c', 'ann', `And ${i}`)
  })
  await page.getByRole('article').filter({ hasText: 'And 49' }).waitFor()
  await expect.poll(() => said.jsonValue()).toEqual(['Ann Lee: Good!', 'New messages: 50'])

  // `new` is here the id of the empty chat made above.
  await page.goto(page.url().replace(/\/chat.*/, '/chat/new'))
  await page.getByText('Start the conversation').waitFor()
  await page.evaluate(() => window.scripted.write('new', 'ann', 'The first words'))
  await page.getByRole('status').getByText('Ann Lee: The first words').waitFor()
  expect(page.errors).toEqual([])
})

test('among two thousand chats that change places, the focus stays on its chat and in sight', async () => {
  const page = await openScripted(
    server => {
      for (let i = 0; i < 2000; i++) {
        // The full stop ends the number, so that `Chat 1.` isn't also found in `Chat 19.`.
        server.addChat({ id: `c${i}`, members: ['demo-user', `p${i}`], title: `Chat ${i}.` })
        server.write(`c${i}`, `p${i}`, 'Hello')
      }
    },
    { path: '/chats' },
  )
  await page.getByText('Chat 1999.').waitFor()
  const focused = () => page.evaluate(() => /Chat \d+/.exec(document.activeElement!.textContent!)?.[0])
  await press(page, 'Tab>list')
  await press(page, 'End')
  // The chat written to last stands on top, so the first one made, number 0, is at the very end.
  expect(await focused()).toBe('Chat 0')
  await press(page, 'Home')
  expect(await focused()).toBe('Chat 1999')
  for (let i = 0; i < 100; i++) {
    await press(page, 'ArrowDown')
    const chat = await focused()
    // One from far below comes to the top, and now and then the very chat.
    const writer = i % 10 === 9 ? chat!.slice(5) : `${i}`
    // In nine rounds of ten chat `i` writes, which starts far down the list. In the tenth it is
    // the focused one: `Chat 1990` cut at 5 gives `1990`.
    await page.evaluate(id => {
      window.scripted.write(`c${id}`, `p${id}`, 'News')
      // The second frame begins after the first was drawn, so the list has had a chance to move
      // before the focus is read.
      return new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))
    }, writer)
    expect(await focused()).toBe(chat)
    await expect.poll(() => isSeen(page)).toBe(true)
  }
})

/**
 * Each one starts at the list of chats in a freshly opened app and is run by the last test here.
 * Arrow counts follow the order of the demo chats and of the menus' entries, so a new entry in a
 * menu can shift them.
 */
const journeys: Journey[] = [
  ['open a chat', 'Tab>list ArrowDown*2 Enter', 'main', /Семья/],
  ['write two lines', `${open('Семья')} "one" Shift+Enter "two" Enter`, 'article', /one\s+two/],
  ['the next chat', 'Tab>list ArrowDown Enter Escape ArrowDown Enter', 'main', /Семья/],
  ['the last chat', 'Tab>list End Enter', 'main', /Данияр/],
  ['the third hit', `${find('в')} ArrowDown*3 Enter`, 'main [aria-label="Close chat"]'],
  ['end the search', `${find('Семья')} Escape ArrowDown`, FOCUS, /Вкусно/],
  [
    'into the archive and back',
    `${choose('Семья', 'ArrowDown*2')} Control+k Escape Home Enter*2`,
    FOCUS,
    /Archive/,
  ],
  ['pin', `${choose('Семья', 'ArrowDown*3')} ContextMenu`, 'dialog', /Unpin/],
  ['mute', choose('Семья', 'ArrowDown*4'), '[aria-label="Muted"]'],
  ['archive one', `Tab>list ContextMenu ArrowDown*2 Enter`, FOCUS, /Вкусно/],
  ['mark as unread', choose('Product', 'ArrowDown*4'), `${FOCUS} [class*=badge]`],
  [
    'read three',
    'Tab>list ContextMenu ArrowUp*2 Enter ArrowDown Space ArrowDown Space Tab Enter',
    '[role=tab][aria-selected=true]',
    /All\s*7/,
  ],
  ['leave a channel', `${choose('Коротко', 'ArrowUp')} Enter`, '[role=status], [class*=toast]', /Undo/],
  ['remove a chat', `${choose('Айгерим', 'ArrowUp')} Enter Control+k Escape`, FOCUS, /Вкусно/],
  ['a new folder', 'Tab>tabs Tab Enter "Work" Tab Space Control+Enter', '[role=tab]', /Work/],
  ['change a folder', 'Tab>tabs End ContextMenu Enter "Office" Enter', '[role=tab]', /Office/, withFolder],
  ['remove a folder', 'Tab>tabs End ContextMenu ArrowDown Enter*2', 'nav', /Velmo/, withFolder],
  [
    'jump to a date',
    `${open('Айгерим')} Shift+Tab>messages Home Enter*2`,
    '[data-item]:focus',
    /Today|Yesterday/,
  ],
  ['bold', `${open('Семья')} "word" Shift+Home Control+b Enter`, 'article b', /word/],
  ['send with an effect', `${open('Семья')} "wow" Tab*2 ContextMenu ArrowRight Enter`, '[class*=_particle_]'],
  ['send later', `${open('Семья')} "later" Tab*2 ContextMenu End Enter*2`, 'main [class*=_scheduled]'],
  [
    'write on after sending later',
    `${open('Семья')} "later" Tab*2 ContextMenu End Enter*2`,
    'main [class*=_composer] :is(textarea, [contenteditable]):focus',
  ],
  ['close the chat', `${open('Семья')} Escape`, FOCUS, /Семья/],
  ['hide the invitation', 'Tab>hide Enter', FOCUS, /Айгерим/],
]

test('from post to post, and to a post’s buttons', async () => {
  const page = await openApp({ path: '/browse' })
  await page.getByRole('tab', { name: 'All', exact: true }).click()
  await page.getByRole('article').nth(2).waitFor()
  // Gives the post's place and either `post`, if the post itself has the focus, or the label of
  // the button within. Outside of any post the place is -1.
  const focused = () =>
    page.evaluate(() => {
      const { activeElement } = document
      const post = activeElement!.closest('article')
      const place = [...document.querySelectorAll('article')].indexOf(post!)
      return [place, activeElement === post ? 'post' : activeElement!.getAttribute('aria-label')]
    })
  await press(page, 'Tab*2')
  expect(await focused()).toEqual([0, 'post'])
  await press(page, 'ArrowDown*2')
  expect(await focused()).toEqual([2, 'post'])
  const buttons = await page.getByRole('article').nth(2).locator('[data-item]').count()
  // Makes sure that the post has buttons to walk through before their number is used.
  expect(buttons).toBeGreaterThan(4)
  // One press more than there are buttons: the focus must stop at the end of this post and not run
  // on into the next.
  await press(page, `ArrowRight*${buttons + 1}`)
  expect(await focused()).toEqual([2, expect.not.stringMatching('post')])
  // The same number of presses back reaches the post itself, and from there ArrowUp goes to the
  // one before.
  await press(page, `ArrowLeft*${buttons + 1} ArrowUp`)
  expect(await focused()).toEqual([1, 'post'])
  await press(page, 'Enter')
  // The post may lead to a chat or to a channel that one hasn't subscribed to, so either button
  // will do.
  await page
    .getByRole('button', { name: 'Close chat' })
    .or(page.getByRole('button', { name: 'Subscribe' }))
    .first()
    .waitFor()
})

test('a post that goes gives the keyboard to the next one, as a whole', async () => {
  const page = await openApp({ path: '/browse' })
  await page.getByRole('tab', { name: 'All', exact: true }).click()
  const posts = () => page.getByRole('article').evaluateAll(all => all.map(post => post.dataset.post))
  await page.getByRole('article').nth(2).waitFor()
  const before = await posts()
  await press(page, 'Tab*2 ArrowDown ContextMenu Enter')
  await expect.poll(posts).not.toContain(before[1])
  const left = await posts()
  // The removal may take more than one post with it, so the next is the first later one that is
  // still there, not simply `before[2]`.
  const next = before.slice(1).find(post => left.includes(post))
  await expect.poll(() => page.locator(':focus').getAttribute('data-post')).toBe(next)
})

test('a screen that opens at once has the keyboard, and gives it back to the row that led there', async () => {
  const page = await openApp({ path: '/settings' })
  const row = page.getByRole('button', { name: 'Notifications and Sounds' })
  await row.waitFor()
  await page.waitForLoadState('networkidle')
  await page.keyboard.press('Tab')
  await row.focus()
  await page.keyboard.press('Enter')
  await page.waitForURL('**/settings-notifications')
  // Nothing matches `:focus` while the body is the active element, so a count of 1 means that the
  // new screen took the focus.
  await expect.poll(() => page.locator(':focus').count()).toBe(1)
  await page.goBack()
  await expect.poll(() => row.evaluate(node => node === document.activeElement)).toBe(true)
})

test('the keyboard stays in a screen whose next step takes away what was pressed', async () => {
  const page = await openApp({ path: '/passcode' })
  const holder = () => page.locator(':focus').innerText()
  // `press` on a locator focuses the button first. That button goes away with the step, and the
  // focus must not fall to the body.
  await page.getByRole('button', { name: 'Turn passcode on' }).press('Enter')
  await expect.poll(holder).toMatch(/^Create a passcode/)
  // The digits go to whatever has the focus, so they arrive only if the screen has kept it.
  await page.keyboard.type('1234')
  await page.getByText('Repeat the passcode').waitFor()
  await page.keyboard.type('1234')
  await page.getByRole('button', { name: 'Done' }).press('Enter')
  await expect.poll(holder).toMatch(/^Change passcode/)
})

test('the last row of a narrow window’s settings has the focus above the tabs', async () => {
  const page = await openApp({ path: '/settings', width: 420, height: 800 })
  const last = page.getByRole('button', { name: /Licenses$/ })
  await page.getByRole('button', { name: 'Sign out' }).focus()
  await page.keyboard.press('Tab')
  // The row must be next after "Sign out" in the order of Tab; the focus isn't put there by hand.
  await expect.poll(() => last.evaluate(row => row === document.activeElement)).toBe(true)
  const [row, tabs] = await Promise.all([last.boundingBox(), page.getByRole('tablist').last().boundingBox()])
  // The row's lower edge has to lie above the tabs' upper one, else the tabs would cover the
  // focused row.
  expect(row!.y + row!.height).toBeLessThan(tabs!.y)
})

test('an album that was sent leaves one in the field', async () => {
  const page = await openApp({ path: '/chats?chat=c-family' })
  await writingIn(page).waitFor()
  await dropFiles(page, await coloured(page, 2))
  // The dialog with the pictures has to be open before typing, so that the words go into its
  // caption and not into the chat's field.
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).waitFor()
  await page.keyboard.type('Look')
  await page.keyboard.press('Enter')
  await page.getByRole('article').filter({ hasText: 'Look' }).waitFor()
  // The dialog had the focus, so it must come back to the field once the album is sent.
  await expect.poll(() => writingIn(page).evaluate(field => field === document.activeElement)).toBe(true)
})

test.each(journeys)('%s', async (...journey) => {
  // The fifth entry is the storage to start with; it is undefined but for the journeys that need a
  // folder.
  const page = await openApp({ path: '/chats', storage: journey[4] })
  await page.getByText('Айгерим').first().waitFor()
  await travel(page, journey)
})
