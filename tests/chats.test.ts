import type { Page } from 'playwright-core'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { dialogsGone, type Look, newPerson, openApp } from './support/app'
import { countDraws, drawsRest, takeDrawnRows, takeDraws } from './support/draws'
import { front } from './support/moves'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

async function open(look: Look = {}) {
  const page = await openApp({ path: '/chats', ...look })
  onTestFinished(() => page.context().close())
  await page.getByText('Айгерим Омарова').waitFor()
  return page
}

const list = (page: Page) => page.getByRole('region', { name: 'Chats' })
const tabs = (page: Page) => list(page).getByRole('tab')
const row = (page: Page, name: string) => list(page).getByRole('button', { name }).first()
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const field = (page: Page) => list(page).getByPlaceholder('Search')

/** Right-clicks a chat and chooses from its menu. */
async function choose(page: Page, chat: string, action: string) {
  await row(page, chat).click({ button: 'right' })
  await page.getByRole('dialog').getByRole('button', { name: action, exact: true }).click()
}

test('tabs count their unread messages, go and come back, and a folder is one of them', async () => {
  const page = await open()
  expect(await tabs(page).allInnerTexts()).toEqual(['All\n16', 'Personal\n4', 'Channels\n12'])

  await tabs(page).getByText('Personal').click({ button: 'right' })
  await press(page, 'Remove the Personal tab')
  const left = ['All\n16', 'Channels\n12']
  await expect.poll(() => tabs(page).allInnerTexts()).toEqual(left)
  await page.reload()
  await expect.poll(() => tabs(page).allInnerTexts()).toEqual(left)
  await list(page).getByLabel('New folder').click()
  await press(page, 'Bring back the Personal tab')
  await expect.poll(() => tabs(page).count()).toBe(3)

  await list(page).getByLabel('New folder').click()
  await page.getByPlaceholder('For example, Work').fill('Groups')
  await page.getByRole('checkbox', { name: 'All groups' }).click()
  await press(page, 'Save')
  const chosen = list(page).getByRole('tab', { name: 'Groups', selected: true })
  await chosen.waitFor()
  await page.reload()
  await expect.poll(() => tabs(page).allInnerTexts()).toContain('Groups\n3')
  expect(await chosen.count()).toBe(1)
  expect(await page.getByText('Айгерим Омарова').count()).toBe(0)
  expect(page.errors).toEqual([])
})

test('removing several chats leaves one’s own, and an open channel can be had back', async () => {
  const page = await open({ height: 1200 })
  await choose(page, 'Product Crew', 'Select')
  const box = (name: string) => page.getByRole('checkbox', { name })
  await box('Velmo · заметки').click()
  await box('Данияр').click()
  await press(page, 'Delete')
  await page
    .getByRole('dialog', { name: 'Delete selected chats (3)?' })
    .getByText('Delete', { exact: true })
    .click()
  await page.getByText('Your own channels and groups (2) were left as is').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => row(page, 'Данияр').count()).toBe(0)
  expect([await row(page, 'Product Crew').count(), await row(page, 'Velmo · заметки').count()]).toEqual([
    1, 1,
  ])

  await choose(page, 'Алматы сегодня', 'Delete chat')
  await press(page, 'Unsubscribe')
  await expect.poll(() => row(page, 'Алматы сегодня').count()).toBe(0)
  await press(page, 'Undo')
  await row(page, 'Алматы сегодня').waitFor()
  expect(page.errors).toEqual([])
})

test('Escape ends the selecting first, and closes the chat beside it after that', async () => {
  const page = await open()
  await row(page, 'Данияр').click()
  await page.locator('[data-pane] textarea:focus').waitFor()
  await choose(page, 'Product Crew', 'Select')
  const boxes = list(page).getByRole('checkbox')
  await boxes.first().waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => boxes.count()).toBe(0)
  expect(page.url()).toContain('chat=')
  await page.keyboard.press('Escape')
  await page.waitForURL(/chats$/)
})

test('Escape in the results of a search ends that first, and closes the chat beside it after that', async () => {
  const page = await open()
  const search = page.getByPlaceholder('Search').first()
  await search.fill('а')
  await search.press('Enter')
  await page.locator('[data-pane] textarea:focus').waitFor()
  await search.press('ArrowDown')
  await page.keyboard.press('Escape')
  await expect.poll(() => search.inputValue()).toBe('')
  expect(page.url()).toContain('chat=')
  await page.keyboard.press('Escape')
  await page.waitForURL(/chats$/)
})

test('after a chat that an address has opened the keyboard goes on in the list', async () => {
  const page = await open({ path: '/chats?chat=c-aigerim' })
  await page.locator('[data-pane] textarea:focus').waitFor()
  await page.keyboard.press('Escape')
  await list(page).locator('button:focus').waitFor()
})

test('a row is pressed, held or swiped, and one never sets off another', async () => {
  const page = await open({ width: 420, height: 800, touch: true })
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints })
  const drag = async (name: string, across: number, along = 0) => {
    const { x, y, width, height } = (await row(page, name).boundingBox())!
    const at = { x: x + width - 20, y: y + height / 2 }
    const way = (step: number) => ({ x: at.x + (across * step) / 10, y: at.y + (along * step) / 10 })
    // Without a pause after the press, which would make it a long one.
    await Promise.all([touch('touchStart', at), touch('touchMove', way(5))])
    for (let step = 6; step <= 10; step++) await touch('touchMove', way(step))
    await touch('touchEnd')
    await page.waitForTimeout(400)
  }
  // What closes the open row again has the same name.
  const behind = () => page.locator(':not([inert]) > [aria-label="Delete chat"]')
  const onList = () => new URL(page.url()).pathname === '/chats'

  await drag('Айгерим', -60)
  await expect.poll(() => behind().count()).toBe(2)
  expect(onList()).toBe(true)
  await drag('Семья', -60)
  await expect.poll(() => behind().count()).toBe(2)
  await row(page, 'Семья').tap({ force: true })
  await expect.poll(() => behind().count()).toBe(0)

  await drag('Семья', -170)
  await page.getByRole('dialog', { name: 'Семья' }).getByText('Leave group').waitFor()
  await page.keyboard.press('Escape')
  await dialogsGone(page)

  const place = async () => (await row(page, 'Семья').boundingBox())!.y
  const before = await place()
  await drag('Семья', -10, -80)
  await expect.poll(place).toBeLessThan(before - 40)

  const { x, y } = (await row(page, 'Коротко').boundingBox())!
  await touch('touchStart', { x: x + 100, y: y + 30 })
  await page.getByRole('dialog').getByText('Open the chat').waitFor()
  await touch('touchEnd')
  await page.waitForTimeout(400)
  expect([await page.getByRole('dialog').count(), onList()]).toEqual([1, true])
  await page.keyboard.press('Escape')
  await row(page, 'Коротко').tap()
  await expect.poll(onList).toBe(false)
  expect(page.errors).toEqual([])
})

const address = (page: Page) => new URL(page.url()).pathname + new URL(page.url()).search

test('a chat at a topic and a message moves with the window, from the pane to a screen and back', async () => {
  const page = await open({ width: 700, path: '/chats?chat=c-product' })
  await press(page, 'More')
  await page.getByText('New topic').click()
  await page.getByPlaceholder('For example: Work').fill('Plans')
  await press(page, 'Create')
  await page.waitForURL(/topic=/)
  await page.goto(new URL('/chats?open=c-product&openTopic=general&openFocus=m6', page.url()).href)
  const inPane = page.locator('[data-pane]').getByText('Правки до пятницы')
  const beside = '/chats?chat=c-product&topic=general&focus=m6'
  const screen = '/chat/c-product?topic=general&focus=m6'
  for (let turn = 0; turn < 2; turn++) {
    await inPane.waitFor()
    await expect.poll(() => address(page)).toBe(beside)
    await page.setViewportSize({ width: 600, height: 820 })
    await expect.poll(() => address(page)).toBe(screen)
    await page.setViewportSize({ width: 700, height: 820 })
  }
  await inPane.waitFor()
  await page.setViewportSize({ width: 600, height: 820 })
  await expect.poll(() => address(page)).toBe(screen)
  await page.goBack()
  await front(page, '(tabs)/chats').getByText('Айгерим Омарова').waitFor()
  expect(page.errors).toEqual([])
})

test('the address of a topic shows all of a group that has none, at the same message', async () => {
  for (const [path, width, whole] of [
    ['/chats?chat=c-product&topic=old&focus=m6', 1180, '/chats?chat=c-product&focus=m6'],
    ['/chat/c-product?topic=old&focus=m6', 420, '/chat/c-product?focus=m6'],
  ] as const) {
    const page = await openApp({ path, width })
    await expect.poll(() => address(page)).toBe(whole)
    await front(page).getByText('Правки до пятницы').waitFor()
  }
})

test('Back leads to the chat before, after a reload and in a narrow window as well', async () => {
  const page = await open()
  const writing = () => page.getByRole('main').getByPlaceholder('Message').inputValue()
  const chats = ['Семья', 'Product Crew', 'Айгерим']
  for (const chat of chats) {
    await row(page, chat).click()
    await page.locator('[data-pane]').getByText(chat).first().waitFor()
    await page.keyboard.type(`To ${chat}`)
  }
  const ids: string[] = []
  const arrive = async (text: string) => {
    await expect.poll(writing).toBe(text)
    ids.push(/c-\w+/.exec(address(page))![0])
  }
  await page.reload()
  await arrive('To Айгерим')
  await page.goBack()
  await arrive('To Product Crew')
  await page.goBack()
  await arrive('To Семья')
  await page.setViewportSize({ width: 600, height: 820 })
  await expect.poll(() => address(page)).toBe('/chat/c-family')
  await arrive('To Семья')
  expect(ids).toEqual(['c-aigerim', 'c-product', 'c-family', 'c-family'])
  await page.goBack()
  await front(page, '(tabs)/chats').getByText('Айгерим Омарова').waitFor()
  expect(address(page)).toBe('/chats')

  // Closed, a chat leaves no dead entry behind.
  await page.setViewportSize({ width: 1180, height: 820 })
  await row(page, 'Семья').click()
  await row(page, 'Айгерим').click()
  await page.getByRole('button', { name: 'Close chat' }).click()
  await expect.poll(() => address(page)).toBe('/chats')
  await page.goForward()
  await arrive('To Семья')
  expect(page.errors).toEqual([])
})

test('a chat that could not load leaves the list usable, and comes with the network', async () => {
  // The app fetches it ahead.
  const context = await newPerson()
  await context.route('**/ChatView-*.js', route => route.abort())
  const page = await open({ context })
  await row(page, 'Семья').click()
  const again = page.locator('[data-pane]').getByRole('button', { name: 'Try again' })
  await again.waitFor()
  await tabs(page).getByText('Channels').click()
  await expect.poll(() => row(page, 'Семья').count()).toBe(0)
  await context.unroute('**/ChatView-*.js')
  await again.click()
  await page.getByPlaceholder('Message').waitFor()
})

test('of two thousand chats only what one sees is drawn, and for a new message one row', async () => {
  const context = await newPerson()
  await countDraws(context)
  const page = await openScripted(
    server => {
      server.addPerson('ann', 'Ann')
      const since = (n: number) => new Date(Date.UTC(2026, 0, 1) + n * 60_000).toISOString()
      for (let n = 0; n < 2000; n++) {
        const id = `c${n}`
        server.addChat({ id, members: ['demo-user', 'ann', 'bob'], title: `Chat ${n}`, since: since(n) })
        server.write(id, 'ann', `Hello from ${n}`, { createdAt: since(n) })
      }
    },
    { path: '/chats', context },
  )
  const rows = () => list(page).getByText(/^Chat \d+$/)
  await rows().first().waitFor()
  expect(await rows().count()).toBeLessThan(60)
  await row(page, 'Chat 1999').hover()
  await page.mouse.wheel(0, 1_000_000)
  await list(page).getByText('Chat 0', { exact: true }).waitFor()
  expect(await rows().count()).toBeLessThan(60)
  await page.mouse.wheel(0, -1_000_000)
  await row(page, 'Chat 1999').waitFor()

  await drawsRest(page)
  await takeDrawnRows(page)
  await page.evaluate(() => window.scripted.write('c500', 'ann', 'Up I go'))
  await page.getByText('Up I go').waitFor()
  expect(await rows().first().innerText()).toBe('Chat 500')
  expect(await takeDrawnRows(page)).toEqual(['c500'])

  await page.setViewportSize({ width: 600, height: 820 })
  await row(page, 'Chat 1999').click()
  await front(page, 'chat/[id]').waitFor()
  await drawsRest(page)
  await takeDrawnRows(page)
  for (let n = 0; n < 10; n++) await page.evaluate(id => window.scripted.write(id, 'ann', 'Later'), `c${n}`)
  await drawsRest(page)
  expect(await takeDrawnRows(page)).toEqual([])
  await page.goBack()
  await expect.poll(() => rows().first().innerText()).toBe('Chat 9')
  expect(page.errors).toEqual([])
})

const twoChats: Parameters<typeof openScripted>[0] = server => {
  for (const name of ['ann', 'bob']) {
    server.addPerson(name, name)
    server.addChat({ id: name, members: ['demo-user', name] })
    server.write(name, name, 'The quick brown fox')
  }
}

test('a message in another chat draws nothing of the open one', async () => {
  const context = await newPerson()
  await countDraws(context)
  const page = await openScripted(
    server => {
      for (const id of ['open', 'other']) {
        server.addChat({ id, members: ['demo-user', 'ann'] })
        server.write(id, 'ann', `Hello in ${id}`)
      }
    },
    { path: '/chats?chat=open', context },
  )
  await page.locator('article').getByText('Hello in open').waitFor()
  await drawsRest(page)
  await takeDraws(page, 'body')
  await page.evaluate(() => window.scripted.write('other', 'ann', 'Over here'))
  await list(page).getByText('Over here').waitFor()
  await drawsRest(page)
  const { inside, elsewhere } = await takeDraws(page, '[data-pane]')
  expect(inside).toEqual([])
  expect(elsewhere).not.toEqual([])
})

test('a chat is muted at once, sounds again when the server refuses, and follows other devices', async () => {
  const page = await openScripted(twoChats, { path: '/chats' })
  const muted = () => row(page, 'ann').getByLabel('Muted').count()
  await row(page, 'ann').waitFor()
  await page.evaluate(() => window.scripted.link.freeze())
  await choose(page, 'ann', 'Mute')
  await expect.poll(muted).toBe(1)
  await row(page, 'ann').click({ button: 'right' })
  await page.getByRole('button', { name: 'Unmute' }).waitFor()
  await page.keyboard.press('Escape')

  await page.evaluate(() => {
    const { link } = window.scripted
    link.fateOf = ({ operation }) => (operation === 'setMuted' ? { lost: 'there' } : {})
    link.thaw()
  })
  // The frozen request had its fate already, so this one is refused.
  await expect.poll(muted).toBe(1)
  await choose(page, 'ann', 'Unmute')
  await page.getByText('Error', { exact: true }).waitFor()
  expect(await muted()).toBe(1)
  await page.keyboard.press('Escape')

  await page.evaluate(() => {
    window.scripted.link.fateOf = () => ({})
    return window.scripted.connect('demo-user').setMuted('ann', false)
  })
  await expect.poll(muted).toBe(0)
  expect(page.errors).toEqual([])
})

test('a list that could not load says so, and not that there are no chats', async () => {
  const context = await newPerson()
  await context.clock.install()
  const offline: Parameters<typeof openScripted>[0] = server => {
    server.link.fateOf = () => ({ lost: 'there' })
  }
  const page = await openScripted(offline, { path: '/chats', context })
  await list(page).waitFor()
  await page.clock.runFor(20_000)
  await list(page).getByText('No connection').waitFor()
  const claims = list(page).getByText(/All quiet|Invite your friends/)
  expect(await claims.count()).toBe(0)
})

test('only the answer to what stands in the field is shown', async () => {
  const page = await openScripted(twoChats, { path: '/chats', width: 1000 })
  await row(page, 'ann').waitFor()
  await page.evaluate(() => {
    window.scripted.write('ann', 'ann', 'quiet')
    window.scripted.write('ann', 'ann', 'quince')
    // The shorter the text, the later its answer.
    window.scripted.link.fateOf = ({ operation, args }) =>
      operation === 'searchMessages' ? { back: 4000 - 900 * String(args[0]).length } : {}
  })
  const hits = async () => (await list(page).innerText()).split(/^Messages$/im)[1]?.match(/\bqui\w+/g)
  for (const text of ['qu', 'qui', 'quin']) {
    await field(page).fill(text)
    await page.waitForTimeout(350)
  }
  await expect.poll(hits).toEqual(['quince'])
  await page.waitForTimeout(2500)
  expect(await hits()).toEqual(['quince'])
  expect(page.errors).toEqual([])
})
