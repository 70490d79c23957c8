/*
 * Changes settings through the interface and checks the effect in storage, after a reload, in a
 * second tab, in another person's browser or on the server. The first test walks a table of steps,
 * each with a page, a choice, the value stored for it and ways to see it at work. Small helpers
 * return functions that take a page, so the table can hold actions before any page exists. The
 * remaining tests cover privacy, 18+ content, other sessions, the cache, deleting an account and
 * how much is redrawn.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { good, password, type Somebody } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { closePages, openApp } from './support/app'
import { countDraws, drawsRest, takeDrawnRows, takeDraws } from './support/draws'
import { listenTo } from './support/heard'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'
import { coloured, dropFiles, seenIn } from './support/pictures'

beforeAll(async () => {
  // One message serves several steps: the word filter hides its middle, while "What a" and "day"
  // stay findable with the filter on or off.
  await say(bob, 'What a shitty day')
})

afterEach(closePages)

const open = (person: Somebody, path: string) => openOnline(server, person, { path })
/**
 * Opens another tab in the same context, which shares local storage with the first. `open` is for
 * a person's own browser.
 */
const beside = (page: Page, path: string) => openApp({ url: server.url, context: page.context(), path })

/**
 * Writes with the person's own database client and past the interface, so nobody needs a page to
 * send something.
 */
const say = ({ db }: Somebody, body: string, conversation_id = chat) =>
  good(db.from('messages').insert({ conversation_id, body }).select())

const bubble = (page: Page, text: string) => page.locator('article').filter({ hasText: text })
/**
 * A string has to match the whole name, so "Dark" can't find a longer label. A pattern decides for
 * itself, which rows need whose name goes on with the current value.
 */
const control = (page: Page, role: 'button' | 'switch' | 'slider', name: string | RegExp) =>
  page.getByRole(role, { name, exact: typeof name === 'string' }).first()
const flip = (name: string) => (page: Page) => control(page, 'switch', name).click()
const press = (name: string | RegExp) => (page: Page) => control(page, 'button', name).click()
const pick = (row: RegExp, option: string) => async (page: Page) => {
  await control(page, 'button', row).click()
  await page.getByRole('dialog').getByText(option, { exact: true }).click()
}
/**
 * Home and End take a slider to its ends, so no step depends on pixels.
 */
const slide = (name: string, key: string) => (page: Page) => control(page, 'slider', name).press(key)

/**
 * A custom property comes back as it was written, so colours are compared as hex here. Ordinary
 * properties such as a background come back computed, in `rgb()` form.
 */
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
  /**
   * Matched against the stored string: plain text may stand anywhere in it, and a pattern picks
   * one field out of stored JSON.
   */
  text: string | RegExp
  /** Done once in another tab, which has a chat in front. */
  there?: (chat: Page) => Promise<unknown>
  /** What that tab shows of the choice at once. */
  elsewhere?: (chat: Page) => Promise<unknown>
  /**
   * Compared with `toBe`, so it has to be a primitive value.
   */
  becomes?: unknown
  /** The control after a reload. */
  shown: (page: Page) => Promise<unknown>
}

/**
 * Gives the attribute itself, the string "true" or "false". The round after the reload expects
 * "true" from each `shown`, so steps that switch something off compare with "false" and turn the
 * outcome back into a string.
 */
const isOn = (name: string) => (page: Page) => control(page, 'switch', name).getAttribute('aria-checked')
const isPressed = (name: string | RegExp) => (page: Page) =>
  control(page, 'button', name).getAttribute('aria-pressed')
const says = (row: RegExp, value: string) => async (page: Page) =>
  String((await control(page, 'button', row).innerText()).includes(value))

/**
 * The order counts. The other tab stays open throughout: the reactions step leaves a menu open
 * that the first sounds step closes, and the tabs step moves it to `/browse`, where the feed step
 * looks. Language comes last because the other steps find their controls by English names.
 */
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
    // The slider counts positions and not pixels: End is position 7, which is stored as a text
    // size of 22.
    shown: async page => String((await control(page, 'slider', 'Text size').inputValue()) === '7'),
  },
  {
    at: 'appearance',
    choose: slide('Message corners', 'Home'),
    key: 'velmo.appearance',
    text: /"bubbleRadius":6/,
    elsewhere: page => root(page, '--bubble-radius'),
    becomes: '6px',
    // Home is position 0, and the smallest radius is 6 pixels.
    shown: async page => String((await control(page, 'slider', 'Message corners').inputValue()) === '0'),
  },
  {
    at: 'appearance',
    choose: flip('Animations'),
    key: 'velmo.appearance',
    text: /"animations":false/,
    // Counts the root element if it carries the mark, so 1 means that the other tab stands still
    // too.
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
    // The third entry of each row is the state after one flip: GIFs start out playing, the other
    // two start switched off.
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
    // With the filter on, the word isn't in the bubble's text and the count is 0; it becomes 1
    // when the other tab stops hiding it.
    elsewhere: page => bubble(page, 'shitty').count(),
    becomes: 1,
    shown: async page => String((await isOn('Hide rude words')(page)) === 'false'),
  },
  {
    at: 'settings-chats',
    choose: pick(/^Photo size/, '2560 pixels'),
    key: 'velmo.photo-size',
    text: '2560',
    // The picture is 3000 pixels wide, more than the chosen 2560, so the limit shows in the width
    // of what the chat displays.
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
    // The button is named after the emoji it would replace, so finding one for 😀 shows that the
    // choice was kept.
    shown: async page => String((await control(page, 'button', 'Replace 😀').count()) === 1),
  },
  {
    at: 'sounds',
    choose: press(/^Chime/),
    key: 'velmo.sound.received',
    text: 'chime',
    // Escape closes the message menu from the step before. Clearing the recorded media leaves only
    // what plays from here on.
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
      // Silence can't be waited for: a poll for 0 would pass at once, so a late sound gets half a
      // second to turn up.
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
      // Waiting for a tab that stays makes sure that the bar is drawn before the missing one is
      // counted.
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
  // Set up on the context before the second tab opens, so that tab has `window.media` from its
  // first load.
  await listenTo(page.context())
  const other = await beside(page, `/chat/${chat}`)
  await bubble(other, 'day').waitFor()
  for (const { at, choose, key, text, there, elsewhere, becomes } of steps) {
    // Loads a page only when the step before was on a different one, so steps with the same `at`
    // build on each other.
    if (!page.url().endsWith(`/${at}`)) await page.goto(`${server.url}/${at}`)
    await choose(page)
    const stored = () => page.evaluate(key => localStorage.getItem(key) ?? '', key)
    // Polled because the value may be written a moment after the click.
    await expect.poll(stored, { message: `${at} ${key}` }).toMatch(text)
    await there?.(other)
    if (elsewhere)
      await expect.poll(() => elsewhere(other), { message: `${at} ${key} ${text}` }).toBe(becomes)
  }
  // The checks below look for English labels, so the language is put back directly in storage and
  // applies with the next load. The last step, whose choice this undoes, is left out of the round.
  await page.evaluate(() => localStorage.setItem('velmo.language', 'en'))
  for (const { at, shown, text } of steps.slice(0, -1)) {
    if (!page.url().endsWith(`/${at}`)) await page.goto(`${server.url}/${at}`)
    await page.getByRole('heading', { level: 1 }).waitFor()
    await expect.poll(() => shown(page), { message: `${at} ${text}` }).toBe('true')
  }
  expect([...page.errors, ...other.errors]).toEqual([])
})

test('what one hides nobody sees, and whoever may not write is told so', async () => {
  const cat = await server.join('cathy', 'Cat Fox')
  const page = await open(ann, '/settings-privacy')
  const mine = async () => (await good(ann.db.from('profiles').select('*').eq('id', ann.id)))[0]!
  // Marks Ann as present, so Bob has an "online" to see before she hides it.
  await good(ann.db.rpc('touch_presence'))
  const theirs = await open(bob, `/chat/${chat}`)
  const ticks = (text: string) => bubble(theirs, text).locator('[class*=_read_]').count()
  // Bob writes, and Ann reads in a tab that stays open for a second so that a receipt has time to
  // go out. Her settings page isn't disturbed.
  const reads = async (text: string) => {
    await say(bob, text)
    await bubble(theirs, text).waitFor()
    const reading = await beside(page, `/chat/${chat}`)
    await bubble(reading, text).waitFor()
    await reading.waitForTimeout(1000)
    await reading.close()
  }
  await theirs.getByText('online', { exact: true }).waitFor()
  await reads('Seen')
  // The tick has to show up once while receipts are on, or the 0 further down would prove nothing.
  await expect.poll(() => ticks('Seen')).toBe(1)

  await flip('Show last seen')(page)
  await flip('Read receipts')(page)
  for (const name of ['Show last seen', 'Read receipts'])
    await expect.poll(() => isOn(name)(page), { message: name }).toBe('false')
  // The server must know both choices before the next message is read; otherwise a receipt could
  // still go out under the old ones.
  await expect.poll(mine).toMatchObject({ show_last_seen: false, send_read_receipts: false })
  await reads('Unseen')
  // A fresh load shows what the server tells Bob now, not what his page remembered or missed.
  await theirs.reload()
  await theirs.getByText('last seen recently').waitFor()
  expect([await ticks('Unseen'), await theirs.getByText('online', { exact: true }).count()]).toEqual([0, 0])

  // Cat shares no chat with Ann, and her page is already open when Ann changes who may write.
  const stranger = await open(cat, `/person/${ann.id}`)
  await pick(/^Who can message me/, 'People I know')(page)
  await expect.poll(async () => (await mine()).who_can_message).toBe('known')
  await control(stranger, 'button', 'Message').click()
  await stranger.getByText('only accepts messages from people they know').waitFor()

  // Returns the number of members after creating a group with Ann in it: 1 means that only Cat is
  // there, 2 that Ann was added.
  const invite = async (title: string) => {
    const { id } = await good(cat.db.rpc('create_group', { p_title: title, p_member_ids: [ann.id] }))
    const members = await good(
      cat.db.from('conversation_members').select('user_id').eq('conversation_id', id),
    )
    return members.length
  }
  expect(await invite('Not yet')).toBe(1)
  await pick(/^Who can add me to groups/, 'Everyone')(page)
  // Each attempt makes another group, so the poll goes on until the server applies the new choice.
  await expect.poll(() => invite('Now')).toBe(2)

  await page.reload()
  await control(page, 'button', /^Who can message me.*People I know/).waitFor()
})

test('18+ is asked about before it is found, and a refused choice goes back', async () => {
  const channel = await server.makeChannel('Night talk', bob)
  await good(bob.db.from('conversations').update({ adult: true }).eq('id', channel).select('id'))
  const page = await open(ann, '/settings-chats')
  await flip('Show 18+')(page)
  // Leaving the question unanswered has to count as a no.
  await page.keyboard.press('Escape')
  expect(await isOn('Show 18+')(page)).toBe('false')
  await flip('Show 18+')(page)
  await page.getByRole('dialog').getByText('I am 18 or older').last().click()
  await expect.poll(() => isOn('Show 18+')(page)).toBe('true')
  const searching = await beside(page, '/chats')
  // The list has to be there before the shortcut is pressed.
  await searching.getByText('Bob Ray').first().waitFor()
  await searching.keyboard.press('Control+k')
  await searching.keyboard.type('night')
  await searching.getByText('Night talk').waitFor()

  await page.goto(`${server.url}/settings-privacy`)
  // Listened for before the choice and awaited after it, so that the first change is through and
  // the failure set up next hits the second one.
  const answered = page.waitForResponse(/rpc\/set_group_invites/)
  await pick(/^Who can add me to groups/, 'Everyone')(page)
  await answered
  server.fail({ on: 'rpc/set_group_invites', times: 1, answer: { status: 500, json: { message: 'no' } } })
  await pick(/^Who can add me to groups/, 'My contacts')(page)
  await page.getByText('Could not change the setting').waitFor()
  await page.keyboard.press('Escape')
  // The refused "My contacts" gives way to "Everyone", the last value the server accepted.
  await control(page, 'button', /^Who can add me to groups.*Everyone/).waitFor()
  // The browser reports the failed request itself, so errors naming the status are expected and
  // others aren't.
  expect(page.errors.filter(error => !error.includes('500'))).toEqual([])
})

test('another browser is out within seconds of its end', async () => {
  // A second sign-in gives this browser a session apart from the one in `ann`, which has to
  // survive.
  const there = await open(await server.signIn('annie'), '/chats')
  await there.getByText('Bob Ray').first().waitFor()
  const page = await open(ann, '/devices')
  const others = control(page, 'button', 'Sign out everywhere else')
  await others.click()
  await page.getByRole('dialog').getByText('Sign out everywhere else', { exact: true }).click()
  await there.getByText('Get started').waitFor()
  // With no other session left there is nothing to sign out, so the button goes.
  await others.waitFor({ state: 'detached' })
  await page.getByText('This device', { exact: true }).waitFor()
})

/** Through the wizard, as one more account or after signing out. */
async function signIn(page: Page, velmoId: string) {
  await page.getByRole('button', { name: 'I already have' }).press('Enter')
  // `:focus` makes the step wait until the wizard has put the cursor in the field, which the
  // following Enter relies on.
  await page.locator('input[name=username]:focus').fill(velmoId)
  await page.keyboard.press('Enter')
  await page.locator('input[name=password]:focus').fill(password)
  await page.keyboard.press('Enter')
}

test('clearing the cache costs no account a word that exists nowhere else', async () => {
  const page = await open(ann, `/chat/${chat}`)
  await bubble(page, 'day').waitFor()
  // Only sending fails; reads pass through. Ann's message thus stays on the device and exists
  // nowhere else when the cache is cleared.
  await page.route('**/rest/v1/messages**', (route, request) =>
    request.method() === 'POST' ? route.abort() : route.fallback(),
  )
  await writingIn(page).fill('Never lose this')
  await page.keyboard.press('Enter')
  await writingIn(page).fill('Half a thou')
  // Gives the unfinished text time to be stored before the page is left.
  await page.waitForTimeout(1000)
  await page.goto(`${server.url}/settings`)
  await page.getByText('Add an account').click()
  // From here Bob's account is in front, so the cache is cleared while Ann's words belong to an
  // account that isn't in use.
  await signIn(page, 'bobby')
  await page.getByText('Ann Lee').first().waitFor()

  await page.goto(`${server.url}/settings-data`)
  const cache = control(page, 'button', /^Cache on this device/)
  await cache.click()
  await page.getByRole('dialog').getByText('Clear cache', { exact: true }).last().click()
  await page.getByText('Cache cleared').waitFor()
  await page.keyboard.press('Escape')
  // Sending works again before Ann's account returns, so the message that waited can go out.
  await page.unroute('**/rest/v1/messages**')
  await page.goto(`${server.url}/settings`)
  await page.getByText('@annie').click()
  // The settings name the account that one leaves.
  await page.getByRole('heading', { name: 'Chats' }).first().waitFor()
  await page.getByText('Bob Ray').first().click()
  await expect.poll(() => writingIn(page).inputValue()).toBe('Half a thou')
  await bubble(page, 'Never lose this').waitFor()
  // Read as Bob, straight from the database: 1 means that the message arrived and wasn't sent
  // twice.
  const sent = () => good(bob.db.from('messages').select('body').eq('body', 'Never lose this'))
  await expect.poll(async () => (await sent()).length).toBe(1)
})

test('an account is deleted by its access code alone, and the prompt waits for the answer', async () => {
  // An account of its own, because the test ends with its deletion and the shared people are
  // needed elsewhere.
  const dora = await server.join('doras', 'Dora Hall')
  const page = await open(dora, '/settings-privacy')
  await press('Delete account')(page)
  await page.getByRole('dialog').getByText('Delete', { exact: true }).click()
  const field = page.getByPlaceholder('Current access code')
  await field.fill('not mine')
  await page.keyboard.press('Enter')
  await page.getByText('The access code is wrong').waitFor()
  // A wrong code leaves the prompt open with the text still in it.
  expect(await field.inputValue()).toBe('not mine')

  // Only a delay and no answer of its own: the deletion really happens, two seconds later, which
  // leaves time to try to get away from the prompt.
  server.fail({ on: 'functions/v1/delete-account', times: 1, delayMs: 2000 })
  await field.fill(password)
  await page.keyboard.press('Enter')
  await page.waitForTimeout(300)
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').getByText('Cancel', { exact: true }).click()
  // Neither Escape nor Cancel may close the prompt while the request is under way, as the account
  // would then go without anything on screen saying so.
  expect(await field.isVisible()).toBe(true)
  await page.getByText('Get started').waitFor()
  // The screen alone could be wrong; a refused sign-in shows that the account is gone from the
  // server.
  await expect(server.signIn('doras')).rejects.toThrow()
})

test('a drag over the text sizes draws nothing but the slider', async () => {
  const page = await open(ann, '/settings')
  await countDraws(page.context())
  // The counting is set up on the context, so the page has to load again to be covered.
  await page.reload()
  await page.getByRole('tab', { name: /^Chats/ }).click()
  // The list is drawn first, so that there is something besides the slider's page that could be
  // redrawn.
  await page.getByText('Bob Ray').first().waitFor()
  await page.getByRole('tab', { name: 'Settings' }).click()
  await press('Appearance')(page)
  const size = control(page, 'slider', 'Text size')
  await size.press('Home')
  await drawsRest(page)
  await takeDrawnRows(page)
  // From position 0 seven steps up to the end and seven back down, 14 changes in all.
  for (const key of [...Array(7).fill('ArrowRight'), ...Array(7).fill('ArrowLeft')]) await size.press(key)
  const { inside, elsewhere } = await takeDraws(page, '[data-route="appearance"]')
  // At least one draw proves that the counting works. Fewer than 14 × 12 = 168 means under twelve
  // per key press on average, and nothing outside the appearance page may be drawn at all.
  expect([inside.length > 0, inside.length < 14 * 12, elsewhere]).toEqual([true, true, []])
})

test('the theme tiles stand still', async () => {
  const page = await open(ann, '/appearance')
  const strip = page.getByRole('button', { name: 'Tangerines' }).first().locator('..')
  // 9999 lies beyond the end, and the browser stops at the last possible position. Going there
  // first gives tiles that draw on coming into view time to finish.
  await strip.evaluate(area => area.scrollTo({ left: 9999 }))
  await page.waitForTimeout(1500)
  for (const left of [9999, 0]) {
    await strip.evaluate((area, left) => area.scrollTo({ left }), left)
    await page.waitForTimeout(500)
    const before = await strip.screenshot()
    await page.waitForTimeout(2000)
    // Two pictures taken two seconds apart have to match byte for byte, so even a small movement
    // in a tile fails. The message tells at which end of the strip.
    expect((await strip.screenshot()).equals(before), `at ${left}`).toBe(true)
  }
})
