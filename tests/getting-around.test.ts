/*
 * Tries the ways around the app in real pages: bars that change with the window, search, menus,
 * tabs, written addresses, and how sounds, capture and frames behave. Most tests start from open,
 * or from openCalls, which puts the calls tab over a workspace panel and waits until it has
 * arrived. Where something cannot be seen on the page, a test replaces a browser function before
 * acting and has it note its calls in a list that stays in the page. That list is read through a
 * handle, so later entries show up too.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { DENY_CAPTURE_JS } from '../interface/src/lib/in-app-browser'
import { closeApp, newPerson, openApp } from './support/app'
import { DESKTOP_URL, serveAsDesktop } from './support/desktop-page'

afterAll(closeApp)

async function open(path: string, look: Parameters<typeof openApp>[0] = {}) {
  const page = await openApp({ path, ...look })
  // Registered as soon as the page exists, so its context is closed also when the test fails
  // halfway.
  onTestFinished(() => page.context().close())
  return page
}

/** The calls tab, over a panel that hears what the chats tab would hear. */
async function openCalls(look?: Parameters<typeof openApp>[0]) {
  const page = await open('/workspace?panel=bars', look)
  await page.getByText('Open the calls').click()
  await page.getByRole('tablist').waitFor()
  // A screen takes no clicks before it has arrived.
  await page.locator('[data-phase="here"] [role="tablist"]').waitFor()
  return page
}

/**
 * The panel beneath adds each request it gets to this text, so two in a row read as search story.
 */
const heard = (page: Page) => page.locator('[data-heard]').textContent()
const tab = (page: Page, name: string) => page.getByRole('tab', { name })

test('the window is dragged narrow and wide again', async () => {
  const page = await openCalls({ width: 1300 })
  const seen = () =>
    page.evaluate(() => {
      const shows = (selector: string) => document.querySelector(selector)?.checkVisibility() ?? false
      return {
        titles: shows('header [role=tab] span + span'),
        field: shows('header input'),
        topBar: shows('header [role=tablist]'),
        bottomBar: shows('[role=tablist]') && !shows('header [role=tablist]'),
        sideBySide: document.querySelector('[data-split]')!.getAttribute('data-split') === 'true',
      }
    })
  // The limit for the top bar is passed in because it depends on the direction: the bar stays down
  // to 880 while the window shrinks, but returns only at 900 when it grows.
  const dragTo = async (width: number, wideFrom: number) => {
    await page.setViewportSize({ width, height: 820 })
    const expected = {
      titles: width >= 1240,
      field: width >= 1040,
      topBar: width >= wideFrom,
      bottomBar: width < wideFrom,
      sideBySide: width >= 680,
    }
    await expect.poll(seen, { message: `${width} px`, interval: 10 }).toEqual(expected)
  }
  // Widths come in pairs on either side of a limit, such as 1240 and 1239. On the way down 880
  // still has the top bar, while on the way up 880 and 899 keep the bottom one.
  const widths = [1300, 1240, 1239, 1040, 1039, 900, 899, 880, 879, 680, 679, 380]
  for (const width of widths) await dragTo(width, 880)
  for (const width of widths.reverse()) await dragTo(width, 900)
  // Wide enough for the top bar, but too low for it.
  await page.setViewportSize({ width: 1300, height: 399 })
  await expect.poll(async () => (await seen()).topBar).toBe(false)
  expect(page.errors).toEqual([])
})

/** What stands in the bar's field and in that of the chats, which take turns as the window grows and shrinks. */
const searched = (page: Page) =>
  Promise.all([page.inputValue('header input'), page.inputValue('section:not([inert]) [role=region] input')])

test('a word typed quickly on another tab is searched whole, and Escape takes it back', async () => {
  const page = await openCalls()
  await page.keyboard.press('Control+k')
  // With 20 ms between letters the later ones are typed while the app is changing over to the
  // chats, and none may be lost on the way.
  await page.keyboard.type('tea', { delay: 20 })
  await page.waitForURL('**/chats')
  await expect.poll(() => searched(page)).toEqual(['tea', 'tea'])
  await tab(page, 'Calls').click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('s')
  // Escape clears the new letter and the earlier tea along with it, in both fields.
  await page.keyboard.press('Escape')
  await expect.poll(() => searched(page)).toEqual(['', ''])
})

test('the search stays as it is in whichever field the window has room for', async () => {
  // A bare # would begin the fragment of the address, so it is written as %23.
  const page = await open('/chats?q=%23tea')
  await expect.poll(() => searched(page)).toEqual(['#tea', '#tea'])
  // At 700 the bar has no field, so the word is typed into that of the chats. At 1180 the bar's
  // field is back and must show the same word.
  await page.setViewportSize({ width: 700, height: 820 })
  await page.locator('section:not([inert]) [role=region] input').fill('coffee')
  await page.setViewportSize({ width: 1180, height: 820 })
  await expect.poll(() => searched(page)).toEqual(['coffee', 'coffee'])
})

test('the search key works from a message, where it makes selected words a link', async () => {
  const page = await open('/chats')
  await page.getByText('Семья').first().click()
  const message = page.getByPlaceholder('Message')
  await message.fill('the map')
  // After fill the caret stands behind the text with nothing selected, so the key goes to the
  // search. Further down the same key finds the words selected and wraps them as a link.
  await message.press('Control+k')
  expect(await page.evaluate(() => document.activeElement?.closest('header') !== null)).toBe(true)
  await message.selectText()
  await page.keyboard.press('Control+k')
  await expect.poll(() => message.inputValue()).toBe('[the map]()')
})

test('where the bar is short, search and the plus lead to the chats', async () => {
  // Below 1040 the bar has no field to type in, so the key has to open the chats and pass the
  // request on.
  const page = await openCalls({ width: 1000 })
  await page.keyboard.press('Control+k')
  await page.waitForURL('**/chats')
  await expect.poll(() => heard(page)).toBe('search')
  await tab(page, 'Calls').click()
  await page.getByLabel('Add a story').click()
  await expect.poll(() => heard(page)).toBe('search story')
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)
})

test('the profile menu is worked by keyboard and closes without a choice', async () => {
  const page = await openCalls()
  const profile = page.getByRole('button', { name: 'Velmo', exact: true })
  // Pressing through the locator focuses the button first, so this works wherever the focus was
  // before. The menu is left by Escape, by a click elsewhere and by Tab, and only the last round
  // makes a choice.
  await profile.press('Enter')
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)
  await page.keyboard.press('Enter')
  await page.mouse.click(300, 500)
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)
  await profile.press('Enter')
  await page.keyboard.press('Tab')
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)
  await profile.press('Enter')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForURL('**/appearance')
})

test('a tab’s icon plays once each time the tab becomes active, and never for those who want stillness', async () => {
  const page = await openCalls({ width: 420 })
  const plays = await page.evaluateHandle(() => {
    const plays: (string | null)[] = []
    const { animate } = Element.prototype
    // A plain function and not an arrow, since the animated element arrives as this. Something
    // animated outside a tab is noted as null and would spoil the comparison below.
    Element.prototype.animate = function (...move) {
      plays.push(this.closest('[role=tab]')?.ariaLabel ?? null)
      return animate.apply(this, move)
    }
    return plays
  })
  // The second press on Calls changes nothing, so four presses make three entries. The press after
  // reduced motion is switched on adds none.
  for (const name of ['Settings', 'Calls', 'Calls', 'Settings']) await tab(page, name).click()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await tab(page, 'Calls').click()
  await page.waitForURL('**/calls')
  expect(await plays.jsonValue()).toEqual(['Settings', 'Calls', 'Settings'])
})

test('no written address runs a script or opens a window of ours', async () => {
  const page = await open('/workspace?panel=links')
  // Collects new windows and script dialogs alike, so one empty list rules out both.
  const opened: string[] = []
  page.context().on('page', popup => opened.push(popup.url()))
  page.on('dialog', dialog => dialog.dismiss().then(() => opened.push('dialog')))
  const script = 'javascript:alert(1)'
  // Browsers drop leading spaces and control characters from an address, and tabs anywhere in it,
  // so a check of how the text begins would miss several of these. The no-break space is not
  // dropped by them, but it is by trim.
  const addresses = [
    script,
    ` ${script}`,
    `\u0001${script}`,
    `\u00a0${script}`,
    'java\tscript:alert(1)',
    'JavaScript:alert(1)//https://velmo.example/u/alice',
    'vbscript:alert(1)',
    'data:text/html,<script>alert(1)</script>',
    `blob:${new URL(page.url()).origin}/1`,
    'about:blank',
    'view-source:https://velmo.example',
    'file:///etc/passwd',
    '/chats',
    '',
  ]
  const before = page.url()
  for (const address of addresses) {
    await page.fill('main section input', address)
    await page.getByText('Open as an address').click()
  }
  // Nothing is expected to happen, so there is no event to wait for, only time.
  await page.waitForTimeout(300)
  expect([opened, page.url(), page.errors]).toEqual([[], before, []])

  // Oddly written but valid: for https a backslash counts as a slash, a missing slash is filled in
  // and a tab is dropped. Each has to open a window.
  for (const address of [
    'https://example.invalid/a',
    'https:/\\example.invalid',
    'ht\ttps:/example.invalid',
  ]) {
    await page.fill('main section input', address)
    const popup = page.waitForEvent('popup')
    await page.getByText('Open as an address').click()
    // With no opener the new page has no way back to the window it came from.
    expect(await (await popup).evaluate(() => window.opener)).toBeNull()
  }
  expect(page.url()).toBe(before)
  // Without a scheme, and opened as a link in a message, this address is followed in the same
  // page.
  await page.fill('main section input', 'www.velmo.example/u/alice')
  await page.getByText('Open as a link in a message').click()
  await page.waitForURL('**/u/alice')
})

test('an embedded page can be kept from camera and screen for good', async () => {
  const page = await open('/workspace?panel=links')
  expect(await page.evaluate(DENY_CAPTURE_JS)).toBe(true)
  const refusals = await page.evaluate(async () => {
    const media = navigator.mediaDevices
    const nameOf = (error: Error) => `${error.name}: ${error.message}`
    // Plays a page that tries to put its own function back. Whether the assignment throws or is
    // ignored, the call below must still be refused.
    try {
      media.getUserMedia = async () => new MediaStream()
    } catch {}
    const old = Reflect.get(navigator, 'webkitGetUserMedia') as (...args: unknown[]) => void
    // Each outcome becomes text, so a stream that was granted would show up in the comparison
    // instead of failing somewhere else. The old function reports through callbacks and needs
    // navigator as its this.
    return Promise.all([
      media.getUserMedia({ audio: true }).then(String, nameOf),
      media.getDisplayMedia().then(String, nameOf),
      new Promise<Error>(failed => old.call(navigator, { audio: true }, () => {}, failed)).then(nameOf),
    ])
  })
  expect(refusals).toEqual(Array(3).fill('NotAllowedError: Permission denied'))
})

test('a sent message is heard once, and not into a voice message', async () => {
  const page = await open('/workspace?panel=sounds')
  const sounds = await page.evaluateHandle(() => {
    const ended: string[] = []
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      // Noted at the end of a sound, so one that was started and cut off does not count.
      this.addEventListener('ended', () => ended.push('played'), { once: true })
      return play.call(this)
    }
    return ended
  })
  const voice = page.getByText('A voice message is playing')
  await voice.click()
  await page.getByText('Send', { exact: true }).click()
  await page.waitForTimeout(500)
  // The second press ends the voice message. Until then the sent message must have made no sound.
  await voice.click()
  expect(await sounds.jsonValue()).toEqual([])
  await page.getByText('Send', { exact: true }).click()
  await expect.poll(() => sounds.jsonValue()).toEqual(['played'])
  // Leaves time for a second sound, which would lengthen the list.
  await page.waitForTimeout(500)
  expect(await sounds.jsonValue()).toEqual(['played'])
})

test('frames stand still while the desktop window is hidden, and are thinned out while it has no focus', async () => {
  const context = await newPerson()
  onTestFinished(() => context.close())
  await serveAsDesktop(context)
  // Runs before the page's own scripts, so the app finds the bridge when it starts. The watchers
  // it hands over are kept, and tell plays the part of the desktop window for them.
  await context.addInitScript(() => {
    const watchers: ((state: string) => void)[] = []
    const bridge = {
      windowState: () => 'shown',
      onWindowState(watcher: (state: string) => void) {
        watchers.push(watcher)
        return () => {}
      },
    }
    const tell = (state: string) => {
      for (const watcher of watchers) watcher(state)
    }
    Object.assign(window, { tell })
    Object.defineProperty(window, 'velmoDesktop', { value: bridge })
  })
  const page = await context.newPage()
  await page.goto(`${DESKTOP_URL}/workspace?panel=springs`)
  const place = () => page.$eval('[data-spring]', box => (box as HTMLElement).style.translate)
  // Compares the place of the box 300 ms apart, so true means that frames are being drawn.
  const moves = async () => {
    const before = await place()
    await page.waitForTimeout(300)
    return (await place()) !== before
  }
  await page.locator('[data-spring]').waitFor({ state: 'attached' })
  await expect.poll(moves).toBe(true)

  const tell = (state: string) =>
    page.evaluate(state => (window as unknown as { tell(state: string): void }).tell(state), state)
  await tell('hidden')
  // A frame that was asked for before still comes.
  await expect.poll(moves).toBe(false)
  // Asked for while the window is hidden, these three must wait and not be lost: they run once it
  // is shown, in the order they were asked for.
  const order = await page.evaluateHandle(() => {
    const order: number[] = []
    for (const n of [1, 2, 3]) requestAnimationFrame(() => order.push(n))
    return order
  })
  expect([await moves(), await order.jsonValue()]).toEqual([false, []])
  await tell('shown')
  await expect.poll(() => order.jsonValue()).toEqual([1, 2, 3])
  expect(await moves()).toBe(true)

  const gaps = await page.evaluate(async () => {
    window.dispatchEvent(new Event('blur'))
    const times: number[] = []
    while (times.length < 6) times.push(await new Promise<number>(requestAnimationFrame))
    // The first gap is left out, as a frame may still come at the old pace after the blur. Six
    // times leave four gaps, from the second time on, and each must be longer than 100 ms, fewer
    // than ten frames a second.
    return times.slice(2).map((time, i) => time - times[i + 1]!)
  })
  expect(Math.min(...gaps)).toBeGreaterThan(100)
})
