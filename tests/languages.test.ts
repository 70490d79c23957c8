/*
 * Drives the app in a browser and checks that its texts follow the chosen language. The first
 * tests collect the texts a page shows, or block the files of a dictionary, to see what a start or
 * a change of language shows and fetches. A later one wraps the dictionary's texts in ⟦…⟧ and
 * visits the routes, so that words outside the brackets stand out. The others measure clipped
 * choices, the order of words and the calendar's month. Storage, watchers and blocked files go
 * into a context before its page opens, since the start already depends on them.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { channelLanguageNames } from '@/lib/media-kinds/channel-languages'
import { meetDemoBot } from '@/providers/messenger/local/core/demo-bot'
import { seed } from '@/providers/messenger/local/core/seed'
import { routeNames } from '@/router/routes'
import { closeApp, newPerson, openApp } from './support/app'
import { pathOf } from './support/moves'

afterAll(closeApp)

/** Notes every text that the page ever shows, from before its first script on. */
async function watchTexts(context: Awaited<ReturnType<typeof newPerson>>) {
  // Runs again in each document the context loads, so every start has a list of its own. It must
  // be called before openApp, or the first texts would be missed.
  await context.addInitScript(() => {
    const seen: string[] = []
    Object.assign(window, { seenTexts: seen })
    new MutationObserver(changes => {
      for (const { target, addedNodes } of changes) {
        // A change to the characters of a text node adds no nodes, so the target is read too. For
        // added nodes the target is their parent, whose whole text is then noted along with
        // theirs.
        for (const node of [target, ...addedNodes]) {
          // The preloaded head and the scripts themselves are no texts.
          if (document.body?.contains(node)) seen.push(node.textContent ?? '')
        }
      }
    }).observe(document, { childList: true, characterData: true, subtree: true })
  })
}

/**
 * Line breaks keep the end of one text from running into the start of the next and forming a word
 * that nobody saw.
 */
const seenTexts = (page: Page) =>
  page.evaluate(() => (window as unknown as { seenTexts: string[] }).seenTexts.join('\n'))

const SAMPLES = '/workspace?panel=languages'

test.each(['/', '/no/such/page'])('A cold start in English at %s shows no Russian letter', async path => {
  // The people of the demo write in Russian.
  const context = await newPerson({ storage: { 'velmo.cache.owner': '-' } })
  await watchTexts(context)
  const page = await openApp({ context, path })
  // An idle network alone doesn't prove that anything was drawn. Without a first letter on the
  // page, the check below would pass on an empty screen.
  await page.waitForFunction(() => /\p{L}/u.test(document.getElementById('root')?.textContent ?? ''))
  await page.waitForLoadState('networkidle')
  expect(await seenTexts(page)).not.toMatch(/\p{Script=Cyrillic}/u)
  expect(page.errors).toEqual([])
  await context.close()
})

test('An address that names Russian starts in Russian, and so does the next start', async () => {
  const context = await newPerson()
  await watchTexts(context)
  // Both starts share one context and thus its storage. The second address has no lang, so its
  // Russian must come from what the first start left behind.
  for (const path of [`${SAMPLES}&lang=ru`, SAMPLES]) {
    const page = await openApp({ context, path })
    await page.getByText('Язык', { exact: true }).waitFor()
    expect(await seenTexts(page)).not.toMatch(/Language|Message|online/)
    expect(await page.locator('html').getAttribute('lang')).toBe('ru')
  }
  await context.close()
})

test('Another language changes every word and leaves a half-typed text alone', async () => {
  const page = await openApp({ path: SAMPLES })
  const field = page.locator('input')
  const formats = page.locator('dd')
  await field.fill('Half a sen')
  // Read before the click, as these are the texts that the Russian ones are held against, whatever
  // their position in the list.
  const english = await formats.allInnerTexts()
  await page.getByText('Русский').click()
  await page.getByText('Язык', { exact: true }).waitFor()
  const russian = await formats.allInnerTexts()
  // Only digits may stay: the clock and the length of a call.
  expect(russian.filter(text => english.includes(text) && /\p{L}/u.test(text))).toEqual([])
  expect(await field.inputValue()).toBe('Half a sen')
  expect(await field.getAttribute('placeholder')).toBe('Сообщение')

  // What is fetched ahead may still come.
  await page.waitForLoadState('networkidle')
  // Listening begins after the network is idle, so that files fetched ahead don't count as fetched
  // for German.
  const fetched: string[] = []
  page.on('request', request => fetched.push(new URL(request.url()).pathname))
  await page.getByText('Deutsch').click()
  await page.getByText('Sprache', { exact: true }).waitFor()
  expect(await field.inputValue()).toBe('Half a sen')
  // The whole list is compared, so one request besides the German file would fail the test, as
  // would none at all.
  expect(fetched).toEqual([expect.stringMatching(/^\/assets\/de-/)])
  await page.context().close()
})

test('Offline the language stays, and can be chosen again later', async () => {
  const page = await openApp({ path: SAMPLES })
  // Set after the page has opened and before the click, so it is the change of language that fails
  // and not the start.
  await page.route('**/assets/ru-*.js', route => route.abort())
  await page.getByText('Русский').click()
  await page.getByText('No connection to the server.').first().waitFor()
  expect(await page.locator('html').getAttribute('lang')).toBe('en')
  await page.unroute('**/assets/ru-*.js')
  await page.getByText('Русский').click()
  await page.getByText('Язык', { exact: true }).waitFor()
  await page.context().close()
})

test.each(['en', 'start'])('A start without its file "%s" says so', async file => {
  const context = await newPerson()
  await context.route(`**/assets/${file}-*.js`, route => route.abort())
  const page = await openApp({ context })
  await page.getByText('Velmo не смог запуститься').waitFor()
  await context.close()
})

/** No dictionary holds the product's name, those of a key, of orbits and of days, addresses, and my note on somebody. */
const MAY_STAND = new Set([
  ...Object.values(channelLanguageNames),
  ...['https', 'velmo', 'example', 'mychannel'],
  ...['Velmo', 'Ctrl', 'quietfox', 'velmoid', 'DEMO', 'demo', 'Aa', 'fx', 'Архитектор', 'бюро', 'Двор'],
  ...['comet', 'constellation', 'crown'],
  // Shortly after midnight the demo has chats of the day before yesterday.
  ...['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'],
  // The demo's bot, and libraries for bots.
  ...['demobot', 'aiogram', 'Python', 'python', 'telegram', 'bot', 'Telegraf', 'Node', 'js'],
])

/**
 * The names of properties, at any depth of the demo's data, whose strings count as written by
 * people.
 */
const WRITTEN = ['displayName', 'velmoId', 'bio', 'title', 'description', 'handle', 'body', 'name']

/** The demo's chats without a letter in what people have written: every word left on a screen is its own. */
function wordlessDemo() {
  const demo = seed()
  meetDemoBot(demo)
  // JSON.stringify hands each nested value to this function. Under a listed name 'Anna 2' becomes
  // '0000 2', so lengths in UTF-16 units may shrink for rare letters but blanks and digits stay. A
  // listed name that holds an object is passed on, and its own properties are looked at in turn.
  return JSON.stringify(demo, (key, value) =>
    WRITTEN.includes(key) && typeof value === 'string' ? value.replace(/\p{L}/gu, '0') : value,
  )
}

/** Goes there without a page load and reads what stands outside ⟦…⟧, and placeholders that nobody filled. */
async function looseWords(path: string) {
  // This function is sent into the page as text, so it can't use constants of the module; the
  // caller filters by MAY_STAND. pushState fires no popstate of its own, hence the event by hand
  // for the router.
  history.pushState(null, '', path)
  dispatchEvent(new PopStateEvent('popstate', { state: null }))
  const end = Date.now() + 5000
  // A screen counts as settled when two looks 150 ms apart find the same markup, the front screen
  // has content and nothing in it is busy. The first look has nothing to compare with, so this
  // takes two rounds or more. After five seconds the words are read as they stand.
  for (let before = ''; Date.now() < end; ) {
    await new Promise(done => setTimeout(done, 150))
    const now = document.body.innerHTML
    const front = document.querySelector('[data-phase]:not([inert])')
    const coming = front?.querySelector('[aria-busy=true]')
    if (front?.childElementCount && !coming && now === before) break
    before = now
  }

  const texts: string[] = []
  for (const element of document.body.querySelectorAll<HTMLElement>(':not(script, style)')) {
    // What names its own language, such as a licence, comes from no dictionary.
    if (element.closest('body [lang]')) continue
    if (!element.checkVisibility({ visibilityProperty: true })) continue
    // Takes just the element's own text nodes. With textContent a word would be counted again for
    // each element around it.
    for (const child of element.childNodes) if (child instanceof Text) texts.push(child.data)
    for (const name of ['aria-label', 'placeholder', 'title', 'alt'])
      texts.push(element.getAttribute(name) ?? '')
  }
  return texts.flatMap(text => {
    // '⟦Hi ⟦Bob⟧⟧ now' loses ⟦Bob⟧ in the first round and the rest of the bracket in the second,
    // which leaves 'now'.
    let outside = text
    // Innermost first: a filled text may hold another one.
    while (/⟦[^⟦⟧]*⟧/.test(outside)) outside = outside.replace(/⟦[^⟦⟧]*⟧/g, ' ')
    // Single letters are let through. Placeholders such as {name} are looked for in the whole
    // text, as an unfilled one sits inside the brackets with its sentence.
    return [...(outside.match(/\p{L}{2,}/gu) ?? []), ...(text.match(/\{\w+\}/g) ?? [])]
  })
}

test('No screen has words of its own', async () => {
  const context = await newPerson({ storage: { 'kiv.demo.state.v2': wordlessDemo() } })
  // The dictionary itself comes under another address, so that this one can wrap its texts.
  await context.route(/assets\/en-[^?]*\.js$/, route =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `import * as plain from '${new URL(route.request().url()).pathname}?plain'
        const wrap = value =>
          typeof value === 'string' ? '⟦' + value + '⟧'
          : Array.isArray(value) ? value.map(wrap)
          : value && Object.fromEntries(Object.entries(value).map(([key, each]) => [key, wrap(each)]))
        // Some of its texts come first, in a file of their own.
        export default wrap(plain.default)
        export const en = wrap(plain.en)`,
    }),
  )
  const routes = routeNames.filter(route => route !== 'workspace')
  const loose: Record<string, string[]> = {}
  const visit = async (page: Page) => {
    // The pages share this list and empty it from its end. pop runs without a pause between
    // reading and removing, so no two pages get the same route, and a quick page simply takes more
    // of them.
    for (let route = routes.pop(); route; route = routes.pop()) {
      const words = (await page.evaluate(looseWords, pathOf(route))).filter(word => !MAY_STAND.has(word))
      if (words.length) loose[route] = [...new Set(words)]
    }
  }
  // Pages of one context share the wordless demo and the wrapped dictionary.
  const pages = await Promise.all([1, 2, 3, 4].map(() => openApp({ context })))
  await Promise.all(pages.map(visit))
  expect(loose).toEqual({})
  // Proves that the words were wrapped at all.
  const samples = await openApp({ context, path: SAMPLES })
  await samples.getByText('⟦Language⟧', { exact: true }).waitFor()
  await context.close()
})

const EXPLAINED = [
  '/settings',
  '/appearance',
  '/tabs-edit',
  '/settings-privacy',
  '/settings-chats',
  '/settings-data',
  '/settings-notifications',
  '/sky',
  '/manage/c-product',
  '/manage/c-velmo',
  '/new-channel',
  '/g?chat=c-family',
]

test.each(['ru', 'de'])('in a narrow window %s cuts no choice off before it is explained', async code => {
  const storage = { 'velmo.language': code, 'velmo.language.chosen': '1' }
  const context = await newPerson({ storage, width: 360, height: 800 })
  // Kept by path, so that a failure names the screen together with the texts it cuts.
  const cut: Record<string, string[]> = {}
  for (const path of EXPLAINED) {
    const page = await openApp({ context, path })
    const texts = page.locator('[data-phase]:not([inert]) main button span')
    await texts.first().waitFor()
    // Looks at spans that hide what overflows. One pixel of difference is allowed for rounding: a
    // scrollWidth of 101 in a clientWidth of 100 passes, 102 is reported.
    cut[path] = await texts.evaluateAll(all =>
      all
        .filter(each => getComputedStyle(each).overflow === 'hidden')
        .filter(each => each.scrollWidth > each.clientWidth + 1 || each.scrollHeight > each.clientHeight + 1)
        .map(each => each.textContent),
    )
    await page.close()
  }
  expect(cut).toEqual(Object.fromEntries(EXPLAINED.map(path => [path, []])))
  await context.close()
})

/** Where the words of a text begin, from left to right. */
const orderOf = (place: Locator, words: string[]) =>
  place.evaluate((element, words) => {
    // Marked words sit in elements of their own, so a line may consist of several text nodes. The
    // walker reaches them all, however deep.
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    const lefts = new Map<string, number>()
    while (texts.nextNode()) {
      const node = texts.currentNode as Text
      for (const word of words.filter(word => node.data.includes(word))) {
        // The range spans just the word, so its left edge is where the word is drawn and not where
        // its node begins. That differs once several words share a node.
        const range = document.createRange()
        range.setStart(node, node.data.indexOf(word))
        range.setEnd(node, range.startOffset + word.length)
        lefts.set(word, range.getBoundingClientRect().left)
      }
    }
    return words.toSorted((a, b) => lefts.get(a)! - lefts.get(b)!)
  }, words)

test('in the Arabic app the words of a text stay in their order, however they are marked', async () => {
  const storage = { 'velmo.language': 'ar', 'velmo.language.chosen': '1' }
  const arabic = ['خبز', 'حليب', 'شاي']
  const english = ['bread', 'milk', 'tea']
  // The second part lists the words as the eye meets them from the left. Arabic runs from right to
  // left, so its first word stands rightmost and the list is reversed; English words keep their
  // order even in the Arabic app.
  const texts: [text: string, fromLeft: string[]][] = [
    ['خبز **حليب** شاي', arabic.toReversed()],
    ['**خبز** **حليب** **شاي**', arabic.toReversed()],
    ['bread **milk** tea', english],
    ['**bread** **milk** **tea**', english],
  ]
  const chat = await openApp({ path: '/chats?chat=c-velmo', storage })
  const field = chat.getByRole('main').locator('textarea, [contenteditable]').last()
  const note = await openApp({ path: '/space', storage })
  await note.getByRole('button', { name: 'ملاحظة جديدة' }).first().click()
  const lines = note.locator('[data-text]')
  await lines.first().waitFor()
  for (const [text, fromLeft] of [...texts, ['#خبز #حليب #شاي', arabic.toReversed()] as const]) {
    await field.fill(text)
    await field.press('Enter')
    const message = chat.getByRole('article').last().locator('[class*=_text_]')
    // Until the new message is there, the last article is still the one before. Waiting for the
    // text without its asterisks, 'bread milk tea' for 'bread **milk** tea', makes sure that the
    // right one is measured.
    await expect.poll(() => message.textContent()).toContain(text.replace(/[*]/g, ''))
    expect(await orderOf(message, fromLeft), text).toEqual(fromLeft)
    // Keys go to whatever has the focus, so the note must hold it from its opening on. Enter at
    // the end of each round starts the line that the next text is typed into.
    await note.keyboard.type(text)
    expect(await orderOf(lines.last(), fromLeft), text).toEqual(fromLeft)
    await note.keyboard.press('Enter')
  }
})

test.each([
  ['fa', 'امروز', 'fa-u-ca-gregory'],
  // This browser has no Kazakh months, and Russian ones stand in.
  ['kk', 'Бүгін', 'ru'],
])('the calendar of a chat in %s names the month whose days it shows', async (code, today, locale) => {
  const storage = { 'velmo.language': code, 'velmo.language.chosen': '1' }
  const page = await openApp({ path: '/chats', storage })
  await page.getByText('Айгерим').first().click()
  await page.getByRole('button', { name: today }).click()
  const month = page.getByRole('dialog').locator('[aria-live]')
  // Persian dates default to the Persian calendar, so the locale of that row asks for Gregorian
  // months. Both sides are put in lower case, because a heading may start with a capital where the
  // bare name of the month has none.
  const name = new Intl.DateTimeFormat(locale, { month: 'long' }).format(new Date())
  const shown = (await month.textContent())?.toLowerCase()
  expect(shown).toContain(name.toLowerCase())
  expect(shown).toContain(String(new Date().getFullYear()))
})
