import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { countDraws, takeDrawnRows, takeDraws } from './support/draws'
import { listenTo } from './support/heard'
import { openOnline } from './support/online'
import { coloured, dropFiles, seenIn } from './support/pictures'

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  await say(bob, 'What a shitty day')
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const opened: Page[] = []
afterEach(() => Promise.all(opened.splice(0).map(page => page.context().close())))

async function open(person: Somebody, path: string) {
  const page = await openOnline(server, person, { path })
  opened.push(page)
  return page
}
const beside = (page: Page, path: string) => openApp({ url: server.url, context: page.context(), path })

const say = ({ db }: Somebody, body: string, conversation_id = chat) =>
  good(db.from('messages').insert({ conversation_id, body }).select())

const bubble = (page: Page, text: string) => page.locator('article').filter({ hasText: text })
const control = (page: Page, role: 'button' | 'switch' | 'slider', name: string | RegExp) =>
  page.getByRole(role, { name, exact: typeof name === 'string' }).first()
const flip = (name: string) => (page: Page) => control(page, 'switch', name).click()
const press = (name: string | RegExp) => (page: Page) => control(page, 'button', name).click()
const pick = (row: RegExp, option: string) => async (page: Page) => {
  await control(page, 'button', row).click()
  await page.getByRole('dialog').getByText(option, { exact: true }).click()
}
const slide = (name: string, key: string) => (page: Page) => control(page, 'slider', name).press(key)

const root = (page: Page, property: string) =>
  page.evaluate(name => getComputedStyle(document.documentElement).getPropertyValue(name), property)
const look = (page: Page, property: string) =>
  bubble(page, 'day')
    .getByText('day')
    .last()
    .evaluate((text, name) => getComputedStyle(text).getPropertyValue(name), property)

type Step = {
  at: string
  choose: (page: Page) => Promise<unknown>
  /** What the page's storage holds then. */
  key: string
  text: string | RegExp
  /** Done once in another tab, which has a chat in front. */
  there?: (chat: Page) => Promise<unknown>
  /** What that tab shows of the choice at once. */
  elsewhere?: (chat: Page) => Promise<unknown>
  becomes?: unknown
  /** The control after a reload. */
  shown: (page: Page) => Promise<unknown>
}

const isOn = (name: string) => (page: Page) => control(page, 'switch', name).getAttribute('aria-checked')
const isPressed = (name: string | RegExp) => (page: Page) =>
  control(page, 'button', name).getAttribute('aria-pressed')
const says = (row: RegExp, value: string) => async (page: Page) =>
  String((await control(page, 'button', row).innerText()).includes(value))

const steps: Step[] = [
  {
    at: 'appearance',
    choose: press('Dark'),
    key: 'kiv.theme.mode',
    text: 'dark',
    elsewhere: page => root(page, 'color-scheme'),
    becomes: 'dark',
    shown: isPressed('Dark'),
  },
  {
    at: 'appearance',
    choose: press('Black').bind(null),
    key: 'velmo.appearance',
    text: /"theme":"black"/,
    elsewhere: page => root(page, '--bg'),
    becomes: '#000000',
    shown: isPressed('Black'),
  },
  {
    at: 'appearance',
    choose: press('Color: Rose'),
    key: 'velmo.appearance',
    text: /"accent":"rose"/,
    elsewhere: page => root(page, '--bubble-mine'),
    becomes: '#C2255C',
    shown: isPressed('Color: Rose'),
  },
  {
    at: 'appearance',
    choose: slide('Text size', 'End'),
    key: 'velmo.appearance',
    text: /"textSize":22/,
    elsewhere: page => look(page, 'font-size'),
    becomes: '22px',
    shown: async page => String((await control(page, 'slider', 'Text size').inputValue()) === '7'),
  },
  {
    at: 'appearance',
    choose: slide('Message corners', 'Home'),
    key: 'velmo.appearance',
    text: /"bubbleRadius":6/,
    elsewhere: page => root(page, '--bubble-radius'),
    becomes: '6px',
    shown: async page => String((await control(page, 'slider', 'Message corners').inputValue()) === '0'),
  },
  {
    at: 'appearance',
    choose: flip('Animations'),
    key: 'velmo.appearance',
    text: /"animations":false/,
    elsewhere: page => page.locator(':root[data-still]').count(),
    becomes: 1,
    shown: async page => String((await isOn('Animations')(page)) === 'false'),
  },
  ...(
    [
      ['Autoplay GIFs', /"gifAutoplay":false/, 'false'],
      ['Sticker sounds autoplay', /"stickerSound":true/, 'true'],
      ['Tap to switch media', /"tapFlip":true/, 'true'],
    ] as const
  ).map(([name, text, state]) => ({
    at: 'appearance',
    choose: flip(name),
    key: 'velmo.appearance',
    text,
    shown: async (page: Page) => String((await isOn(name)(page)) === state),
  })),
  {
    at: 'wallpaper',
    choose: press('Wallpaper 5'),
    key: 'velmo.wallpaper',
    text: 'dusk',
    elsewhere: page =>
      page.locator('[data-wallpaper]').evaluate(area => getComputedStyle(area).backgroundImage),
    becomes: 'linear-gradient(rgb(42, 52, 87), rgb(20, 26, 46))',
    shown: isPressed('Wallpaper 5'),
  },
  {
    at: 'settings-chats',
    choose: flip('Hide rude words'),
    key: 'velmo.filter.objectionable',
    text: 'off',
    elsewhere: page => bubble(page, 'shitty').count(),
    becomes: 1,
    shown: async page => String((await isOn('Hide rude words')(page)) === 'false'),
  },
  {
    at: 'settings-chats',
    choose: pick(/^Photo size/, '2560 pixels'),
    key: 'velmo.photo-size',
    text: '2560',
    there: async page => {
      await dropFiles(page, await coloured(page, 1, 3000, 300))
      await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
    },
    elsewhere: async page => (await seenIn(page, 1))[0]?.width,
    becomes: 2560,
    shown: says(/^Photo size/, '2560'),
  },
  {
    at: 'reactions',
    choose: async page => {
      await press('Replace 👍')(page)
      await page.getByRole('tab', { name: 'Smileys' }).click()
      await page.getByRole('dialog').getByRole('button', { name: '😀', exact: true }).click()
    },
    key: 'velmo.reactions.quick',
    text: /^\["😀","❤️"/,
    there: page => page.getByText('What a').last().click({ button: 'right' }),
    elsewhere: page => page.getByRole('button', { name: '😀' }).count(),
    becomes: 1,
    shown: async page => String((await control(page, 'button', 'Replace 😀').count()) === 1),
  },
  {
    at: 'sounds',
    choose: press(/^Chime/),
    key: 'velmo.sound.received',
    text: 'chime',
    there: async page => {
      await page.keyboard.press('Escape')
      await page.evaluate(() => window.media.clear())
      await say(bob, 'Ding')
      await bubble(page, 'Ding').waitFor()
    },
    elsewhere: page => page.evaluate(() => [...window.media].some(({ src }) => src.includes('in-chime'))),
    becomes: true,
    shown: isPressed(/^Chime/),
  },
  {
    at: 'sounds',
    choose: flip('Sounds in chats'),
    key: 'velmo.sounds',
    text: 'off',
    there: async page => {
      await page.evaluate(() => window.media.clear())
      await say(bob, 'Silence')
      await bubble(page, 'Silence').waitFor()
      await page.waitForTimeout(500)
    },
    elsewhere: page => page.evaluate(() => window.media.size),
    becomes: 0,
    shown: async page => String((await isOn('Sounds in chats')(page)) === 'false'),
  },
  {
    at: 'tabs-edit',
    choose: press('Remove “Calls”'),
    key: 'velmo.tabs.order',
    text: '["people","chats","browse","settings"]',
    there: async page => {
      await page.goto(`${server.url}/browse`)
      await page.getByRole('tab', { name: 'Settings' }).waitFor()
    },
    elsewhere: page => page.getByRole('tab', { name: 'Calls' }).count(),
    becomes: 0,
    shown: async page => String((await control(page, 'button', 'Add “Calls”').count()) === 1),
  },
  {
    at: 'feed-tabs',
    choose: flip('Deutsch'),
    key: 'velmo.feed-tabs',
    text: '["ru","kk","en","de","all"]',
    elsewhere: page => page.getByRole('tab', { name: 'Deutsch' }).count(),
    becomes: 1,
    shown: isOn('Deutsch'),
  },
  {
    at: 'settings',
    choose: pick(/^Language/, 'Русский'),
    key: 'velmo.language',
    text: 'ru',
    shown: async page => String((await page.getByRole('heading', { name: 'Настройки' }).count()) === 1),
  },
]

test('whatever is chosen holds at once, in the other tab too, and after a reload', async () => {
  const page = await open(ann, '/chats')
  await listenTo(page.context())
  const other = await beside(page, `/chat/${chat}`)
  await bubble(other, 'day').waitFor()
  for (const { at, choose, key, text, there, elsewhere, becomes } of steps) {
    if (!page.url().endsWith(`/${at}`)) await page.goto(`${server.url}/${at}`)
    await choose(page)
    const stored = () => page.evaluate(key => localStorage.getItem(key) ?? '', key)
    await expect.poll(stored, { message: `${at} ${key}` }).toMatch(text)
    await there?.(other)
    if (elsewhere)
      await expect.poll(() => elsewhere(other), { message: `${at} ${key} ${text}` }).toBe(becomes)
  }
  await page.evaluate(() => localStorage.setItem('velmo.language', 'en'))
  for (const { at, shown, text } of steps.slice(0, -1)) {
    if (!page.url().endsWith(`/${at}`)) await page.goto(`${server.url}/${at}`)
    await page.getByRole('heading', { level: 1 }).waitFor()
    await expect.poll(() => shown(page), { message: `${at} ${text}` }).toBe('true')
  }
  expect([...page.errors, ...other.errors]).toEqual([])
})
