/*
 * Checks that what is typed into a chat is kept and arrives once and in its place: drafts, edits,
 * replies, texts for later and sends over a bad line. Most tests run against a scripted server
 * that lives in the page: its callback runs there at each load, so a reload starts it anew and
 * only browser storage carries over. `window.scripted` steers the line and reads what has arrived.
 * `reachIntoChat` comes before `window.openChat`, through which a test puts the chat into editing
 * or replying without its menus.
 */
import { afterAll, expect, test } from 'vitest'
import { newPerson, openApp } from './support/app'
import { countDraws, drawsRest, takeDraws } from './support/draws'
import { reachIntoChat, writingIn } from './support/open-chat'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

// The last column is what the field holds in the end: the edit again if the server never got it,
// the draft beneath it if it did.
test.each([
  ['had not arrived goes on', false, 'Hello'],
  ['had arrived has ended', true, 'draft'],
])('an edit that %s after a reload, and so does one that was never sent', async (_, arrived, words) => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      // A reload builds this server from nothing, so the mark in storage decides what it knows:
      // `Hello` if the edit is to have arrived, `Helo` if not.
      const arrived = localStorage.getItem('arrived')
      server.write('c', 'demo-user', arrived ? 'Hello' : 'Helo', { id: 'm' })
    },
    { path: '/chat/c' },
  )
  const field = writingIn(page)
  const edit = async (words: string) => {
    // `Hel` and the pattern below fit both spellings, so the helper works before and after the
    // message has changed.
    await page.getByRole('article').getByText('Hel').waitFor()
    await reachIntoChat(page)
    await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages[0]! }))
    await expect.poll(() => field.inputValue()).toMatch(/^Hell?o$/)
    await field.fill(words)
  }
  // The draft comes first, so that each later look at the field tells whether the edit or the
  // draft is in it.
  await field.fill('draft')
  await edit('Helo you')
  await page.reload()
  await expect.poll(() => field.inputValue()).toBe('Helo you')
  await page.getByText('Editing message').waitFor()
  await page.getByRole('main').getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => field.inputValue()).toBe('draft')

  await edit('Hello')
  // With the line frozen the edit is sent but gets no answer, and the reload catches it halfway.
  await page.evaluate(() => window.scripted.link.freeze())
  await field.press('Enter')
  await expect.poll(() => field.inputValue()).toBe('draft')
  // Set after the sending and before the reload: for the page the edit is still open, for the next
  // server it is done.
  if (arrived) await page.evaluate(() => localStorage.setItem('arrived', 'yes'))
  await page.reload()
  await expect.poll(() => field.inputValue()).toBe(words)
  await page.waitForTimeout(500)
  // The same look again after half a second, because what is read late from storage could still
  // replace the right words.
  expect(await field.inputValue()).toBe(words)
  // Once more, to see that the outcome was also stored and does not change at the following start.
  await page.reload()
  await expect.poll(() => field.inputValue()).toBe(words)
})

test('an edit that is being typed opens in no other tab, goes on after a crash, and once given up stays away', async () => {
  // Both tabs belong to one context and so share their storage, which is how one could pick up the
  // other's edit.
  const context = await newPerson()
  const openTab = () =>
    openScripted(
      server => {
        server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
        server.write('c', 'demo-user', 'Helo', { id: 'm' })
      },
      { path: '/chat/c', context },
    )
  const first = await openTab()
  await first.getByRole('article').getByText('Helo').waitFor()
  await writingIn(first).fill('draft')
  await reachIntoChat(first)
  await first.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages[0]! }))
  await writingIn(first).fill('Hello')
  // Leaves the edit time to be stored, or the second tab would have nothing to take wrongly and
  // the third nothing to take up.
  await first.waitForTimeout(1000)
  const second = await openTab()
  await second.getByRole('article').getByText('Helo').waitFor()
  await second.waitForTimeout(1500)
  // The draft is common to both tabs; the edit belongs to the tab in which it is being typed.
  expect(await writingIn(second).inputValue()).toBe('draft')
  await second.close()

  // The disk never got the draft, and its copy comes late.
  await first.evaluate(() => {
    // Takes away only the drafts in `localStorage`. What is kept in IndexedDB is not touched.
    for (const key of Object.keys(localStorage))
      if (key.startsWith('velmo.draft')) localStorage.removeItem(key)
  })
  // Ends the page's process at once, so it has no chance to store anything on leaving. The
  // navigation itself rejects, which is expected.
  await first.goto('chrome://crash').catch(() => {})
  await first.close()
  await context.addInitScript(() => {
    // The setter of `onsuccess` belongs to `IDBRequest`. Defining one on the narrower
    // `IDBOpenDBRequest` puts it in front for the opening of a database only, which now succeeds
    // 1.5 seconds late; other requests keep their pace.
    const { set } = Object.getOwnPropertyDescriptor(IDBRequest.prototype, 'onsuccess')!
    Object.defineProperty(IDBOpenDBRequest.prototype, 'onsuccess', {
      set(run) {
        set!.call(this, (event: Event) => setTimeout(() => run.call(this, event), 1500))
      },
    })
  })
  const third = await openTab()
  // No living tab has the edit any more, so a new one may go on with it.
  await expect.poll(() => writingIn(third).inputValue()).toBe('Hello')
  await third.getByRole('main').getByRole('button', { name: 'Cancel' }).click()
  await third.waitForTimeout(1000)
  await third.reload()
  await third.getByRole('article').getByText('Helo').waitFor()
  // Longer than the 1.5 seconds by which the database is late, so an edit that was given up but
  // still stored would have come back by now.
  await third.waitForTimeout(2000)
  expect(await writingIn(third).inputValue()).toBe('draft')
})

test('the reload for a newer build waits for an edit on its way, and the one being typed goes on after it', async () => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      server.write('c', 'demo-user', 'Helo', { id: 'm' })
      // Two messages, because one edit has to be on its way while another is being typed.
      server.write('c', 'demo-user', 'Anybody?', { id: 'n' })
    },
    { path: '/chat/c' },
  )
  const edit = async (at: number, words: string) => {
    await page.evaluate(
      at => window.openChat.set({ editing: window.openChat.now().session.messages[at]! }),
      at,
    )
    await writingIn(page).fill(words)
  }
  await page.getByRole('article').getByText('Anybody?').waitFor()
  let asked = 0
  await page.route(
    ({ pathname }) => pathname === '/',
    (route, request) => {
      // A navigation goes through, or the awaited reload would get the made-up page. Any other
      // request for the start page is answered with one that names another script, as a newer
      // build would have.
      if (request.isNavigationRequest()) return route.fallback()
      asked++
      return route.fulfill({ body: '<script type="module" src="/assets/newer.js"></script>' })
    },
  )
  await reachIntoChat(page)
  await edit(0, 'Hello')
  await page.evaluate(() => window.scripted.link.freeze())
  await writingIn(page).press('Enter')
  await edit(1, 'Is anybody there?')
  let loads = 0
  page.on('load', () => loads++)
  // What listens for it comes after the start.
  await expect
    .poll(async () => {
      // Vite sends this event when a part of the program can't be loaded. It is sent again at each
      // try, until the page has asked for the start page.
      await page.evaluate(() => dispatchEvent(new Event('vite:preloadError')))
      return asked
    })
    .toBe(1)
  // The first edit is still held by the frozen line, and a reload now could lose it. Several
  // seconds without one show that the page waits for the answer.
  await page.waitForTimeout(5500)
  expect(loads).toBe(0)
  await page.evaluate(() => window.scripted.link.thaw())
  // The answer frees the reload, which comes once; the second edit is not sent yet and has to come
  // through it.
  await expect.poll(() => loads).toBe(1)
  await expect.poll(() => writingIn(page).inputValue()).toBe('Is anybody there?')
})

test('forty messages over a bad line arrive once each, in the order typed', async () => {
  const context = await newPerson()
  // Lets the test run the page's timers ahead, so two minutes of repeated sending do not have to
  // be waited for.
  await context.clock.install()
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      server.write('c', 'ann', 'Hello')
      let n = 0
      server.link.fateOf = ({ operation }) => {
        if (operation !== 'sendMessage') return {}
        n++
        // Uneven but the same in each run: the first send takes 701 there and 433 back, the second
        // 1402 there, the third 603, so the third would overtake it. Sends 2, 7, 12 and so on
        // arrive but their answer is lost; the page sends them again, and the server must not end
        // up with two.
        return { there: (n * 701) % 1500, back: (n * 433) % 1500, lost: n % 5 === 2 ? 'back' : undefined }
      }
    },
    { path: '/chat/c', context },
  )
  await writingIn(page).click()
  const texts = Array.from({ length: 40 }, (_, i) => `${i + 1}`)
  // Typed without waiting for anything to arrive, so many sends are under way together.
  for (const text of texts) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  expect(await writingIn(page).inputValue()).toBe('')
  await context.clock.runFor('02:00')
  const arrived = await page.evaluate(() => window.scripted.messagesOf('c', 'ann').map(({ body }) => body))
  // One comparison covers loss, doubles and order, read from the other member's side.
  expect(arrived).toEqual(['Hello', ...texts])
})

test.each([1180, 420])(
  'who types before a chat has its field writes in it, at a width of %i',
  async width => {
    const context = await newPerson({ width })
    let come = () => {}
    // The code of the chat view is held back until `come` is called, which makes the gap between
    // the press on a chat and its field as long as the test needs.
    const coming = new Promise<void>(done => {
      come = done
    })
    await context.route(/assets\/ChatView-/, async route => {
      await coming
      await route.continue()
    })
    const page = await openScripted(
      server => {
        server.addPerson('ann', 'Ann')
        server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
        server.write('c', 'ann', 'Hello')
      },
      { path: '/chats', context },
    )
    await page.getByRole('region', { name: 'Chats' }).getByText('Ann').first().click()
    await page.keyboard.type('On my')
    // A pause in the typing, so that letters from before and after it both have to be kept while
    // there is no field.
    await page.waitForTimeout(300)
    await page.keyboard.type(' way')
    come()
    await writingIn(page).waitFor()
    // No click comes before it: the field must have taken the focus as well as the earlier
    // letters, which gives `On my`, ` way` and `!` in one.
    await page.keyboard.type('!')
    expect(await writingIn(page).inputValue()).toBe('On my way!')
  },
)

test('half a sentence in each of two chats outlives a reload, and an edit leaves it alone; a reply waits as well', async () => {
  const page = await openApp({ path: '/chats' })
  const open = (name: string) => page.getByRole('region', { name: 'Chats' }).getByText(name).first().click()
  await open('Семья')
  await writingIn(page).click()
  await page.keyboard.type('half a sen')
  await open('Айгерим Омарова')
  await writingIn(page).click()
  await page.keyboard.type('see you at')
  // Reloads right after the last letter, so a draft that is stored only after a pause would be
  // missing.
  await page.reload()
  await open('Айгерим Омарова')
  await expect.poll(() => writingIn(page).inputValue()).toBe('see you at')
  await open('Семья')
  await expect.poll(() => writingIn(page).inputValue()).toBe('half a sen')

  // Reads the stored draft itself, as the field shows the edit for the time being.
  const stored = () => page.evaluate(() => localStorage.getItem('velmo.draft.c-family'))
  await reachIntoChat(page)
  await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages[0]! }))
  await expect.poll(() => writingIn(page).inputValue()).toMatch(/^Балалар/)
  await writingIn(page).click()
  await page.keyboard.type(' and more')
  await page.keyboard.press('Control+KeyB')
  // A page that is left has its last chance to store here. What it stores as the draft must still
  // be the draft and not the edited message.
  await page.evaluate(() => dispatchEvent(new Event('pagehide')))
  expect(await stored()).toBe('half a sen')
  await open('Айгерим Омарова')
  await expect.poll(() => writingIn(page).inputValue()).toBe('see you at')
  await open('Семья')
  await expect.poll(() => writingIn(page).inputValue()).toMatch(/^Балалар.* and more/)
  await page.keyboard.press('Escape')
  // Escape gives the edit up, and both the field and the storage are back at the half sentence.
  expect([await writingIn(page).inputValue(), await stored()]).toEqual(['half a sen', 'half a sen'])

  await reachIntoChat(page)
  await page.evaluate(() => {
    const message = window.openChat.now().session.messages[0]!
    // The quote is narrower than the message, so coming back to the chat must bring back the
    // chosen words and not only the reply.
    window.openChat.set({ reply: message, quote: { id: message.id, text: 'Балалар' } })
  })
  await open('Айгерим Омарова')
  await expect.poll(() => writingIn(page).inputValue()).toBe('see you at')
  await open('Семья')
  await page.getByText('“Балалар”').waitFor()
})

test('an edit that the server refuses comes back with its words; so does a text for later', async () => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      server.write('c', 'demo-user', 'Helo')
      // `there` loses the request before the server has it, so edits and texts for later fail
      // while other requests get through.
      server.link.fateOf = ({ operation }) =>
        operation === 'editMessage' || operation === 'scheduleMessage' ? { lost: 'there' } : {}
    },
    { path: '/chat/c' },
  )
  const field = writingIn(page)
  await page.getByRole('article').getByText('Helo').waitFor()
  await field.fill('draft')
  await reachIntoChat(page)
  await page.evaluate(() => window.openChat.set({ editing: window.openChat.now().session.messages[0]! }))
  await field.fill('Hello')
  // Frozen, the failure can't come yet. That shows the field going back to the draft first, before
  // the edit returns to it.
  await page.evaluate(() => window.scripted.link.freeze())
  await field.press('Enter')
  await expect.poll(() => field.inputValue()).toBe('draft')
  await page.evaluate(() => window.scripted.link.thaw())
  // The refusal is told in a dialog, which has to be closed before the chat can be used again.
  await page.getByRole('dialog').getByRole('button').last().click()
  await expect.poll(() => field.inputValue()).toBe('Hello')
  await page.getByText('Editing message').waitFor()
  await page.getByRole('main').getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => field.inputValue()).toBe('draft')

  await page.evaluate(() => window.scripted.link.freeze())
  // The other button of the mouse on Send offers the later times.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('button', { name: 'Send later' }).click()
  await page.getByRole('button', { name: 'In an hour' }).click()
  await expect.poll(() => field.inputValue()).toBe('')
  // Typed while the outcome is still open. The text that comes back must neither overwrite these
  // words nor be dropped for them, so it stands before them on a line of its own.
  await field.fill('typed since')
  await page.evaluate(() => window.scripted.link.thaw())
  await expect.poll(() => field.inputValue()).toBe('draft\ntyped since')
})

test('a reply quotes exactly the words that were selected, out of a bold text in a table', async () => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      // Bold words in a cell, so the message's source has stars and bars that must not get into
      // the quote or shift it.
      server.write('c', 'ann', '| Who | What |\n|---|---|\n| Anna | **please bring the big map** |')
    },
    { path: '/chat/c' },
  )
  await writingIn(page).fill('Which one?')
  await reachIntoChat(page)
  await page.evaluate(() => window.openChat.set({ reply: window.openChat.now().session.messages[0]! }))
  await page.getByRole('button', { name: 'Quote', exact: true }).click()
  const words = page.getByRole('dialog').getByRole('textbox')
  await words.evaluate((field: HTMLTextAreaElement) => {
    field.focus()
    // The place is looked up in the field's own text, which need not be the source of the message.
    // The selection is 11 characters long.
    const start = field.value.indexOf('the big map')
    field.setSelectionRange(start, start + 'the big map'.length)
  })
  await page.getByRole('dialog').getByRole('button', { name: 'Quote', exact: true }).click()
  await page.getByText('“the big map”').waitFor()
  await writingIn(page).press('Enter')
  const answer = page.locator('article').last()
  // An exact match: one more word or a leftover star in the quote would fail it.
  await answer.getByText('the big map', { exact: true }).waitFor()
  await page.getByText('“the big map”').waitFor({ state: 'detached' })
})

test('Escape hides the names, then drops the reply, and only then closes the chat', async () => {
  const page = await openApp({ path: '/chats' })
  await page.getByText('Семья').first().click()
  await writingIn(page).click()
  await page.keyboard.type('Hi @M')
  await page.getByRole('button', { name: '@madina' }).click()
  // The chosen name takes the place of the letters typed after the sign, with a space behind it to
  // go on typing.
  await expect.poll(() => writingIn(page).inputValue()).toBe('Hi @madina ')
  await reachIntoChat(page)
  await page.evaluate(() => window.openChat.set({ reply: window.openChat.now().session.messages[0]! }))
  await page.keyboard.type('@')
  const names = page.getByRole('main').getByRole('button', { name: /^\S+.*@/ })
  await expect.poll(() => names.count()).toBe(2)
  const reply = page.getByRole('main').getByRole('button', { name: 'Cancel' })
  // Names offered, reply being written, field of the chat: one number for each layer, from the top
  // one down.
  const left = async () => [await names.count(), await reply.count(), await writingIn(page).count()]
  const steps = [await left()]
  for (let i = 0; i < 3; i++) {
    await page.keyboard.press('Escape')
    steps.push(await left())
  }
  // Each press takes away one layer and leaves those beneath: the names first, then the reply,
  // then the chat with its field.
  expect(steps).toEqual([
    [2, 1, 1],
    [0, 1, 1],
    [0, 0, 1],
    [0, 0, 0],
  ])
})

test('a message that was not sent can be sent again, or be deleted', async () => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      let sends = 0
      server.link.fateOf = ({ operation }) =>
        operation === 'sendMessage' && ++sends < 3 ? { lost: 'there' } : {}
    },
    { path: '/chat/c' },
  )
  for (const text of ['one', 'two']) {
    await writingIn(page).fill(text)
    await writingIn(page).press('Enter')
  }
  const choose = async (text: string, action: string) => {
    await page.locator('article', { hasText: text }).getByText('not sent').last().click({ button: 'right' })
    await page.getByRole('dialog').getByRole('button', { name: action, exact: true }).click()
  }
  await choose('one', 'Delete')
  await choose('two', 'Send again')
  const arrived = () => page.evaluate(() => window.scripted.messagesOf('c', 'ann').map(({ body }) => body))
  await expect.poll(arrived).toEqual(['two'])
  // The deleted message must be gone from the sender's own view too, and the other one may stand
  // there only once.
  await expect.poll(() => page.locator('article').allInnerTexts()).toEqual([expect.stringMatching(/^two/)])
})

test('texts typed offline are marked in the list, and there once each after the next start', async () => {
  const page = await openScripted(
    server => {
      for (const person of ['anna', 'boris']) {
        server.addPerson(person, person)
        server.addChat({ id: person, members: ['demo-user', person] })
        server.write(person, person, 'Hello')
      }
      server.link.fateOf = ({ operation }) =>
        operation === 'sendMessage' && localStorage.getItem('offline') ? { lost: 'there' } : {}
    },
    { path: '/chats', storage: { offline: 'yes' } },
  )
  const chats = page.getByRole('region', { name: 'Chats' })
  for (const [person, text] of [
    ['anna', 'one'],
    ['boris', 'two'],
    ['anna', 'three'],
  ] as const) {
    await chats.getByText(person, { exact: true }).click()
    await writingIn(page).fill(text)
    await writingIn(page).press('Enter')
    // Waits for the failure before going to the next chat, so all three texts are known to be
    // unsent before the reload.
    await page.locator('article', { hasText: text }).getByText('not sent').last().waitFor()
  }
  // Counts chats and not texts: three are unsent, two of them in one chat, and each chat carries
  // one mark.
  expect(await chats.getByLabel('Message not sent').count()).toBe(2)

  await page.evaluate(() => localStorage.removeItem('offline'))
  // The scripted server starts again with its greetings only, so the three texts can come from
  // nowhere but the browser's storage.
  await page.reload()
  const arrived = () =>
    page.evaluate(() =>
      ['anna', 'boris'].map(person => window.scripted.messagesOf(person, person).map(({ body }) => body)),
    )
  await expect.poll(arrived).toEqual([
    ['Hello', 'one', 'three'],
    ['Hello', 'two'],
  ])
  await expect.poll(() => chats.getByLabel('Message not sent').count()).toBe(0)
  await chats.getByText('anna', { exact: true }).click()
  // The greeting and the two texts: what was sent after the start is not shown a second time
  // beside its stored copy.
  await expect.poll(() => page.locator('article').count()).toBe(3)
})

test('a press on a poll’s answer votes for it', async () => {
  const page = await openApp({ path: '/chat/c-daniyar' })
  await writingIn(page).waitFor()
  await reachIntoChat(page)
  const poll = { question: 'When?', options: ['At six', 'At seven'], anonymous: true, multiple: false }
  // The function runs in the page and sees none of the test's variables, so the poll is handed
  // over as an argument.
  await page.evaluate(poll => window.openChat.now().session.sendPoll({ ...poll, correct: null }), poll)
  await page.getByText('At seven').click()
  await page.getByText('1 vote').waitFor()
})

test('two hundred letters draw nothing but the place they are written in', async () => {
  const context = await newPerson()
  // Set up on the context before a page exists, so that the drawing is counted from the start.
  await countDraws(context)
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      for (let i = 0; i < 500; i++) server.write('c', i % 3 ? 'ann' : 'demo-user', `Message ${i}`)
    },
    { path: '/chat/c', context },
  )
  await page.getByText('Message 499').waitFor()
  await reachIntoChat(page)
  // Loads the older messages page by page. The check of all 500 after it makes sure that the
  // measuring is done with a long list.
  for (let pages = 0; pages < 6; pages++) await page.evaluate(() => window.openChat.now().session.loadOlder())
  expect(await page.evaluate(() => window.openChat.now().session.messages.length)).toBe(500)
  await writingIn(page).click()
  await drawsRest(page)
  // Takes what was counted so far and drops it, once the drawing has come to rest, so that only
  // the typing is measured.
  await takeDraws(page, 'main')
  // Narrow ones: with a second line the list gets another end.
  await page.keyboard.type('ill. '.repeat(40))
  // Draws are split by the part of the chat that holds the text field. `inside` must not be empty,
  // which shows that counting works at all; `elsewhere` has to be.
  const { inside, elsewhere } = await takeDraws(page, 'main > :has(textarea)')
  expect([inside.length > 0, elsewhere]).toEqual([true, []])
})

test('a text for later goes out by itself, once, and the badge goes', async () => {
  const context = await newPerson()
  // A fixed start, so the run does not depend on the day or hour at which it takes place.
  await context.clock.install({ time: new Date('2026-05-12T10:00:00') })
  const page = await openApp({ context, path: '/chat/c-aigerim' })
  await writingIn(page).fill('Happy birthday!')
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('button', { name: 'Send later' }).click()
  await page.getByRole('button', { name: 'In an hour' }).click()
  const badge = page.getByRole('button', { name: 'Scheduled messages: 1' })
  await badge.waitFor()
  const sent = page.locator('article', { hasText: 'Happy birthday!' })
  // Minutes and seconds. At 59 minutes the text must still wait; three more take the clock to 62,
  // past the hour.
  await context.clock.runFor('59:00')
  expect(await sent.count()).toBe(0)
  await context.clock.runFor('03:00')
  await badge.waitFor({ state: 'detached' })
  // Counted after the badge has gone, so a text that went out twice would show as 2.
  expect(await sent.count()).toBe(1)
})
