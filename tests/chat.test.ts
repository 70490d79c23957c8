import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { dialogsGone, newPerson } from './support/app'
import { calm, restingPlace } from './support/calm'
import { countDraws, drawsRest, takeDrawnRows, takeDraws } from './support/draws'
import { front } from './support/moves'
import { reachIntoChat } from './support/open-chat'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

declare global {
  interface Window {
    /** Where something stood in each picture. */
    places?: (number | null)[]
    annaTypes: () => void
  }
}

type Server = Parameters<Parameters<typeof openScripted>[0]>[0]

/** Two people with five thousand messages, all read. */
function longChat(server: Server) {
  server.addPerson('anna', 'Anna Petrova')
  server.addChat({ id: 'long', members: ['demo-user', 'anna'] })
  const start = Date.now() - 5000 * 60_000
  for (let i = 0; i < 5000; i++)
    server.write(
      'long',
      i % 3 ? 'anna' : 'demo-user',
      `No ${i}. ${'We met by the old bridge. '.repeat(1 + ((i * 7) % 6))}`,
      {
        id: `m${i}`,
        createdAt: `${new Date(start + i * 60_000).toISOString().slice(0, -1)}000+00:00`,
      },
    )
  void server.connect('demo-user').markRead('long')
}

const list = '[data-settled]'

/** Notes in each picture how far below the window's edge the message stands, until the answer is called. */
async function follow(page: Page, words: string) {
  await page.evaluate(words => {
    const message = [...document.querySelectorAll('article')].find(({ textContent }) =>
      textContent.includes(words),
    )
    const places: number[] = []
    window.places = places
    const note = () => {
      if (window.places !== places) return
      places.push(message!.isConnected ? message!.getBoundingClientRect().top : Number.NaN)
      requestAnimationFrame(note)
    }
    note()
  }, words)
  return () =>
    page.evaluate(() => {
      const { places } = window
      window.places = undefined
      return places as number[]
    })
}

/** The first words of a message in the middle of the window. */
const middle = (page: Page) =>
  page.evaluate(() => {
    const messages = [...document.querySelectorAll('article')]
    return messages
      .find(message => message.getBoundingClientRect().top > innerHeight / 2)!
      .textContent.slice(0, 8)
  })

test('nothing moves under the reader, whatever arrives, loads, grows or goes', async () => {
  const page = await openScripted(longChat, { path: '/chat/long' })
  await page.locator(list).waitFor()
  await page.evaluate(() => {
    window.scripted.link.fateOf = ({ operation }) => (operation === 'listMessages' ? { back: 700 } : {})
  })
  await page.mouse.move(600, 400)
  for (let pages = 1; pages <= 3; pages++) {
    const height = () => page.locator(list).evaluate(element => element.scrollHeight)
    // Until the next page is on its way.
    const asked = () =>
      page.evaluate(
        () =>
          window.scripted.link.requests.filter(({ args }) => (args[1] as { before?: string })?.before).length,
      )
    const [before, loaded] = [await asked(), await height()]
    while ((await asked()) === before) await page.mouse.wheel(0, -600)
    await page.waitForTimeout(150)
    const stop = await follow(page, await middle(page))
    await page.evaluate(async pages => {
      const { scripted } = window
      const anna = scripted.connect('anna')
      for (let i = 0; i < 17; i++) {
        scripted.write('long', 'anna', `New ${pages}.${i}`, { id: `new${pages}.${i}` })
        await new Promise(done => setTimeout(done, 60))
      }
      // These stand in the page that has just come.
      const oldest = 5000 - 60 - 100 * pages
      for (let i = oldest + 40; i < oldest + 70; i++)
        if (i % 3) await anna.editMessage(`m${i}`, `No ${i}. ${'It grew. '.repeat(60)}`)
      for (let i = oldest + 70; i < oldest + 78; i++) if (i % 3) await anna.deleteMessage(`m${i}`)
      await new Promise(done => setTimeout(done, 200))
    }, pages)
    const places = await stop()
    expect(await height()).toBeGreaterThan(loaded + 3000)
    expect(places.length).toBeGreaterThan(10)
    expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(1)
  }

  await page.getByText('To the latest').click()
  await page.waitForTimeout(300)
  const stop = await follow(page, 'New 3.16')
  await page.evaluate(() => window.scripted.connect('anna').editMessage('new3.15', 'It grew. '.repeat(60)))
  await page.getByText('It grew.').waitFor()
  await page.waitForTimeout(300)
  const places = await stop()
  expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(1)
  expect(page.errors).toEqual([])
})

test('a chat that stays open lets old messages go, but not while one reads further up, and nothing moves', async () => {
  const context = await newPerson()
  await context.clock.install()
  const page = await openScripted(longChat, { path: '/chat/long', context })
  await page.locator(list).waitFor()
  await reachIntoChat(page)
  await page.evaluate(() => {
    window.scripted.link.fateOf = ({ operation }) => (operation === 'messagesByIds' ? { lost: 'there' } : {})
    for (let i = 0; i < 2100; i++)
      window.scripted.write('long', 'anna', `New ${i}.`, { replyToId: i === 2098 ? 'm4950' : null })
  })
  await front(page).getByText('New 2099.').waitFor()
  const count = () => page.evaluate(() => window.openChat.now().session.messages.length)
  const passTime = async () => {
    await page.clock.fastForward(31_000)
    await page.waitForTimeout(500)
  }
  await page.mouse.move(600, 400)
  await page.mouse.wheel(0, -300)
  await page.waitForTimeout(300)
  await passTime()
  expect(await count()).toBe(2160)

  await page.mouse.wheel(0, 600)
  await page.waitForTimeout(300)
  const answer = page.locator('article', { hasText: 'New 2098.' })
  const words = await answer.textContent()
  expect(words).toContain('No 4950.')
  const stop = await follow(page, 'New 2098.')
  await passTime()
  const places = await stop()
  expect(await count()).toBe(1000)
  expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(1)
  expect(await answer.textContent()).toBe(words)
  expect(page.errors).toEqual([])
})

/** Notes in each picture by how much the messages in view have moved. */
const followSteps = (page: Page) =>
  page.evaluate(() => {
    const steps: number[] = []
    window.places = steps
    let before = new Map<Element, number>()
    const note = () => {
      const drawn = [...document.querySelectorAll('article')].filter(message =>
        message.checkVisibility({ opacityProperty: true, visibilityProperty: true }),
      )
      const inView = drawn.map(message => [message, message.getBoundingClientRect().top] as const)
      const known = inView.find(([message, top]) => top > 200 && top < 700 && before.has(message))
      if (known) steps.push(known[1] - before.get(known[0])!)
      before = new Map(inView)
      requestAnimationFrame(note)
    }
    note()
  })
/** Of one turn of the wheel or several, and nothing else. */
const isTurns = (step: number) => Math.abs(step - 300 * Math.round(step / 300)) <= 1

async function turnWheel(page: Page, by: number) {
  await page.mouse.wheel(0, by)
  await page.evaluate(() => new Promise(requestAnimationFrame))
}

test('messages that come into view while one scrolls up push nothing aside', async () => {
  const page = await openScripted(longChat, { path: '/chat/long?focus=m2500' })
  await page.locator(list).waitFor()
  await page.waitForTimeout(1000)
  await page.mouse.move(600, 400)
  await followSteps(page)
  // Further at once than the list draws ahead.
  for (let i = 0; i < 20; i++) await turnWheel(page, -300)
  await page.waitForTimeout(300)
  const steps = (await page.evaluate(() => window.places)) as number[]
  // Heights that are guessed by half a pixel add up to a few.
  expect(Math.round(steps.reduce((sum, step) => sum + step, 0) / 300)).toBe(20)
  expect(steps.filter(step => !isTurns(step))).toEqual([])
})

test('from an old message one reads on to the newest, and what arrives meanwhile is counted', async () => {
  const page = await openScripted(longChat, { path: '/chat/long?focus=m4200' })
  await page.locator(list).waitFor()
  await page.waitForTimeout(1000)
  await page.evaluate(() => {
    for (let i = 0; i < 60; i++) window.scripted.write('long', 'anna', `New ${i}.`)
  })
  await page.getByRole('button', { name: 'To the latest' }).getByText('60', { exact: true }).waitFor()
  await page.mouse.move(600, 400)
  await followSteps(page)
  const newest = page.getByText('New 59.')
  for (let turns = 0; turns < 1000 && !(await newest.isVisible()); turns++) await turnWheel(page, 300)
  await newest.waitFor()
  const steps = (await page.evaluate(() => window.places)) as number[]
  expect(steps.length).toBeGreaterThan(100)
  // The last turn ends where the messages do.
  expect(steps.filter(step => !isTurns(step)).length).toBeLessThanOrEqual(1)
  await expect.poll(() => page.getByText('To the latest').count()).toBe(0)
  expect(page.errors).toEqual([])
})

test('a message higher than the window is shown, also as it arrives', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('anna', 'Anna Petrova')
      server.addChat({ id: 'tall', members: ['demo-user', 'anna'] })
      server.write('tall', 'anna', `First: ${'We met by the old bridge. '.repeat(300)}`)
    },
    { path: '/chat/tall' },
  )
  await front(page).getByText('First:').waitFor()
  await page.evaluate(() => {
    window.scripted.write('tall', 'anna', `Second: ${'We met by the old bridge. '.repeat(300)}`)
  })
  await front(page).getByText('Second:').waitFor()
  expect(page.errors).toEqual([])
})

test('a message is found among thousands, and the way back to the latest', async () => {
  const page = await openScripted(longChat, { path: '/chat/long?focus=m2500' })
  const message = page.locator('article', { hasText: 'No 2500.' })
  await message.waitFor()
  const { y, height } = (await message.boundingBox())!
  expect(Math.abs(y + height / 2 - 410)).toBeLessThan(30)
  expect(await page.locator('article').count()).toBeLessThan(60)
  await page.getByText('To the latest').click()
  await front(page).getByText('No 4999.').waitFor()
  await expect.poll(() => page.getByText('To the latest').count()).toBe(0)
  // The button comes back under the mouse, and the wheel goes on turning.
  await expect
    .poll(async () => {
      await page.mouse.wheel(0, -300)
      return page.getByText('No 4950.').isVisible()
    })
    .toBe(true)
  expect(page.errors).toEqual([])
})

test.each([
  [12, 'at the newest message'],
  [13, 'at the first unread one'],
])('with %i unread messages a chat opens %s, and is never seen elsewhere', async unread => {
  const page = await openScripted(longChat, { path: '/chats', width: 420, height: 800 })
  await page.getByText('Anna Petrova').waitFor()
  await page.evaluate(unread => {
    for (let i = 0; i < unread; i++)
      window.scripted.write('long', 'anna', `Unread ${i}, ${'and on it goes. '.repeat(8)}`)
    const places: (number | null)[] = []
    window.places = places
    const note = () => {
      const box = document.querySelector('[data-settled]')
      if (box) places.push(box.scrollHeight - box.clientHeight - box.scrollTop)
      requestAnimationFrame(note)
    }
    note()
  }, unread)
  await page.getByText('Anna Petrova').click()
  await page.locator(list).waitFor()
  await page.waitForTimeout(1200)
  const places = (await page.evaluate(() => window.places)) as number[]
  expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(1)
  if (unread === 12) expect(places[0]).toBeLessThan(1)
  else {
    const { y } = (await page.getByText('Unread', { exact: true }).boundingBox())!
    expect(y).toBeGreaterThan(60)
    expect(y).toBeLessThan(120)
  }
})

test('whoever writes before it is known how far they had read stays with what they wrote', async () => {
  const page = await openScripted(longChat, { path: '/chats' })
  const row = page.getByRole('region', { name: 'Chats' }).getByText('Anna Petrova')
  await row.click()
  await page.locator(`${list} article`).first().waitFor()
  await page.getByRole('button', { name: 'Close chat' }).click()
  await page.evaluate(() => {
    for (let i = 0; i < 40; i++) window.scripted.write('long', 'anna', `Unread ${i}.`)
    window.scripted.link.fateOf = ({ operation }) => (operation === 'myReadAt' ? { back: 3000 } : {})
  })
  await row.click()
  await page.getByPlaceholder('Message').click()
  await page.keyboard.type('On my way')
  await page.keyboard.press('Enter')
  const written = page.locator('article', { hasText: 'On my way' })
  await written.waitFor()
  // The answer comes meanwhile.
  await page.waitForTimeout(3000)
  await calm(page)
  expect(await written.isVisible()).toBe(true)
})

test('a chat that was open before stands whole in its first picture', async () => {
  const page = await openScripted(
    server => {
      for (const id of ['anna', 'boris']) {
        server.addPerson(id, `${id} Petrov`)
        server.addChat({ id: `with-${id}`, members: ['demo-user', id] })
        for (let i = 0; i < 60; i++) server.write(`with-${id}`, id, `No ${i} of ${id}`)
        void server.connect('demo-user').markRead(`with-${id}`)
      }
    },
    { path: '/chats' },
  )
  const row = (name: string) => page.getByRole('button', { name: `${name} Petrov` }).first()
  for (const name of ['anna', 'boris']) {
    await row(name).click()
    await page.locator('article', { hasText: `No 59 of ${name}` }).waitFor()
  }
  const opened = await row('anna').evaluateHandle(row => {
    const isSeen = () =>
      [...document.querySelectorAll('article')].some(
        message =>
          message.textContent.includes('No 59 of anna') &&
          message.checkVisibility({ visibilityProperty: true, opacityProperty: true }),
      )
    const pictures = new Promise<number>(done =>
      row.addEventListener('click', async () => {
        // Called just before each picture: what it finds was in the one before.
        for (let before = 0; ; before++) {
          await new Promise(requestAnimationFrame)
          if (isSeen()) return done(before)
        }
      }),
    )
    return { pictures }
  })
  await row('anna').click()
  expect(await opened.evaluate(({ pictures }) => pictures)).toBeLessThanOrEqual(1)
})

test('an answer leads out of its topic, and back there everything stands as it was left', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('anna', 'Anna Petrova')
      server.addChat({ id: 'club', members: ['demo-user', 'anna', 'boris'], title: 'Book club' })
      server.write('club', 'anna', 'Who brings the tea?', { id: 'tea' })
      for (let i = 0; i < 60; i++)
        server.write('club', 'boris', `Plan ${i}`, { topicId: 'plans', replyToId: i === 30 ? 'tea' : null })
    },
    { path: '/chat/club?topic=plans', width: 420, height: 800 },
  )
  const quote = front(page).locator('article', { hasText: 'Plan 30' }).getByText('Who brings the tea?')
  const place = () => quote.evaluate(element => element.getBoundingClientRect().top)
  const asked = () => page.evaluate(() => window.scripted.link.requests.length)
  await page.locator(list).waitFor()
  await page.mouse.move(200, 400)
  while (!(await quote.isVisible())) await page.mouse.wheel(0, -300)
  await page.mouse.wheel(0, -111)
  await page.waitForTimeout(300)
  const left = await place()
  await quote.click()
  await page.waitForURL('**/chat/club?focus=tea')
  await front(page).locator('article', { hasText: 'Who brings the tea?' }).waitFor()
  await page.waitForTimeout(500)
  const before = await asked()
  await front(page).getByLabel('Back').click()
  await page.waitForURL('**/chat/club?topic=plans')
  await page.waitForTimeout(500)
  expect(await place()).toBe(left)
  const since = await page.evaluate(
    from => window.scripted.link.requests.slice(from).map(({ operation }) => operation),
    before,
  )
  expect(since).not.toContain('listMessages')
})

test('a day without messages leads to the next one that has some', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('anna', 'Anna Petrova')
      server.addChat({ id: 'anna', members: ['demo-user', 'anna'] })
      for (const day of [5, 14])
        for (let i = 0; i < 12; i++)
          server.write('anna', 'anna', `Written on ${day}, ${i}`, {
            createdAt: `2026-03-${day > 9 ? day : `0${day}`}T12:${10 + i}:00.000000+00:00`,
          })
    },
    { path: '/chat/anna' },
  )
  const pick = async (day: string) => {
    await page.getByRole('button', { name: /March/ }).first().click()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: new RegExp(`\\b${day}\\b`) })
      .click()
    await dialogsGone(page)
  }
  await page.locator(list).waitFor()
  await pick('5')
  await expect.poll(() => page.getByText('Written on 5, 0').isVisible()).toBe(true)
  expect(await page.getByText('No messages that day').count()).toBe(0)
  await pick('9')
  await page.getByText('No messages that day').waitFor()
  await expect.poll(() => page.getByText('Written on 14, 0').isVisible()).toBe(true)
})

test('a change draws the messages that it changes, and typing none', async () => {
  const context = await newPerson()
  await countDraws(context)
  const page = await openScripted(longChat, { path: '/chat/long', context })
  await page.getByText('No 4999.').waitFor()
  const drawnBy = async (act: () => Promise<unknown>) => {
    await drawsRest(page)
    await takeDrawnRows(page)
    await act()
    await drawsRest(page)
    // Others may have come into view above.
    return (await takeDrawnRows(page)).filter(id => id > 'm4990').sort()
  }
  expect(await drawnBy(() => page.getByPlaceholder('Message').pressSequentially('Are you there?'))).toEqual(
    [],
  )
  const react = () => page.evaluate(() => window.scripted.connect('anna').toggleReaction('m4998', '🔥', true))
  expect(await drawnBy(react)).toEqual(['m4998'])
  // The one before no longer ends its series.
  const write = (id: string) =>
    page.evaluate(id => window.scripted.write('long', 'anna', `Message ${id}`, { id }), id)
  await write('new1')
  expect(await drawnBy(() => write('new2'))).toEqual(['new1', 'new2'])
})

test('somebody who starts to type changes one line of the chat', async () => {
  const context = await newPerson()
  await countDraws(context)
  const page = await openScripted(
    server => {
      server.addChat({ id: 'chat', members: ['demo-user', 'anna'] })
      server.write('chat', 'anna', 'Wait')
      const { connect } = server
      server.connect = person => ({
        ...connect(person),
        watchTyping(_, listener) {
          window.annaTypes = () => listener([{ name: 'Anna', kind: 'text' }])
          return () => {}
        },
      })
    },
    { path: '/chat/chat', context },
  )
  await page.getByText('Wait').waitFor()
  await drawsRest(page)
  await takeDraws(page, 'main')
  await page.evaluate(() => window.annaTypes())
  await page.getByText('Anna is typing…').waitFor()
  const { inside, elsewhere } = await takeDraws(page, 'main')
  expect([...inside, ...elsewhere].length).toBeLessThanOrEqual(5)
})

test('text of a protected chat can’t be selected, also when the first two questions fail', async () => {
  const page = await openScripted(
    server => {
      for (const person of ['anna', 'boris']) {
        server.addPerson(person, person)
        server.addChat({ id: person, members: ['demo-user', person] })
        server.write(person, person, 'Between us')
      }
      const { connect } = server
      let asked = 0
      server.connect = person => ({
        ...connect(person),
        async chatPrivacy(id) {
          if (id === 'boris') return null
          asked += 1
          if (asked < 3) throw new TypeError('Failed to fetch')
          return { autoDeleteSeconds: null, protected: true }
        },
      })
    },
    { path: '/chat/anna' },
  )
  const selected = async () => {
    await page.locator(list).waitFor()
    const { x, y, width } = await restingPlace(page.getByText('Between us'))
    await page.mouse.move(x + 2, y + 8)
    await page.mouse.down()
    await page.mouse.move(x + width / 2, y + 8, { steps: 5 })
    await page.mouse.up()
    return page.evaluate(() => String(getSelection()).trim())
  }
  await page.locator(list).waitFor()
  await page.waitForTimeout(8000)
  expect(await selected()).toBe('')
  await page.goto(page.url().replace('anna', 'boris'))
  expect(await selected()).not.toBe('')
})
