/*
 * Judges by screenshots, not by style sheets, whether dialogs can be read in both colour schemes
 * and whether controls still tell their state when the system forces its colours. `lightOf` turns
 * a picture into one lightness a dot, and `contrastOf` makes a contrast ratio of these. The
 * dialogs come from a page opened with `openApp` and from one joined to the test server, the
 * forced colours from pages opened by `withoutColours`.
 */
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, server } from './support/ann-and-bob'
import { openApp } from './support/app'
import { openOnline } from './support/online'

const inScheme = (mode: 'light' | 'dark') => ({ storage: { 'kiv.theme.mode': mode } })

/** How light each dot of a picture is, from 0 to 1, as eyes see it. */
async function lightOf(picture: Buffer) {
  // Without alpha there are three bytes a dot, which the steps of three below rely on.
  const dots = await sharp(picture).removeAlpha().raw().toBuffer()
  const part = (at: number) => {
    // Undoes the sRGB curve before weighing the colours: a grey of 128 has a lightness of about
    // 0.22, not 0.5.
    const share = dots[at]! / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  return Array.from(
    { length: dots.length / 3 },
    (_, n) => 0.2126 * part(3 * n) + 0.7152 * part(3 * n + 1) + 0.0722 * part(3 * n + 2),
  )
}

/** Between the letters of the dialog's words and the ground that shows around them. */
async function contrastOf(page: Page, words: string) {
  const place = page.getByRole('dialog').getByText(words)
  // No dot of a small letter is wholly its own.
  const { width, height } = page.viewportSize()!
  const devTools = await page.context().newCDPSession(page)
  // Width and height stay as they are, so the layout doesn't change; each CSS pixel is just drawn
  // with four by four dots.
  const metrics = { width, height, deviceScaleFactor: 4, mobile: false }
  await devTools.send('Emulation.setDeviceMetricsOverride', metrics)
  const lights = (await lightOf(await place.screenshot())).toSorted((a, b) => a - b)
  // The median is the ground, as long as letters cover less than half of the picture.
  const ground = lights[Math.floor(lights.length / 2)]!
  // The WCAG ratio: 1 for equal lights, and 1.05 / 0.05 = 21 for black on white.
  const ratio = (light: number) => (Math.max(light, ground) + 0.05) / (Math.min(light, ground) + 0.05)
  // Letters may be darker or lighter than the ground, so the end that is farther from it counts.
  return Math.max(ratio(lights[0]!), ratio(lights.at(-1)!))
}

test.each(['light', 'dark'] as const)('in the %s scheme one can read what a dialog says', async mode => {
  const chat = await openApp({ path: '/chats?chat=c-family', ...inScheme(mode) })
  await chat.locator('article').last().click({ button: 'right' })
  await chat.getByRole('menuitem', { name: 'Delete' }).click()
  await chat.getByRole('dialog').getByText('Delete message?').waitFor()
  // Lets the dialog finish appearing; half transparent, it would give a lower contrast.
  await chat.waitForTimeout(600)
  expect(await contrastOf(chat, 'Delete message?')).toBeGreaterThan(4.5)
  expect(await contrastOf(chat, 'Delete for me')).toBeGreaterThan(3)
  expect(await contrastOf(chat, 'Cancel')).toBeGreaterThan(4)

  const group = await good(ann.db.rpc('create_group', { p_title: 'Lakes', p_member_ids: [] }))
  const invite = { p_title: '', p_needs_approval: false, p_expires_at: null, p_usage_limit: null }
  const token = await good(ann.db.rpc('create_invite', { p_conversation: group.id, ...invite }))
  const sky = await openOnline(server, bob, { path: `/j/${token}`, ...inScheme(mode) })
  // Breaks off nothing but the request to join, so the page loads as usual and then has to say
  // that there is no connection.
  await sky.route('**/rpc/join_*', route => route.abort())
  await sky.getByRole('button', { name: 'Join' }).click()
  await sky.getByRole('dialog').waitFor()
  await sky.waitForTimeout(600)
  expect(await contrastOf(sky, 'No connection')).toBeGreaterThan(4.5)
  expect(await contrastOf(sky, 'Done')).toBeGreaterThan(4.5)
  expect(await contrastOf(sky, 'Cancel')).toBeGreaterThan(4)
})

const withoutColours = async (path: string) => {
  const page = await openApp({ path })
  await page.emulateMedia({ forcedColors: 'active' })
  return page
}

test('where the system takes all colours, switches, swatches and messages keep what they tell', async () => {
  const settings = await withoutColours('/settings-chats')
  const [on, off] = ['Hide rude words', 'Show 18+'].map(name => settings.getByRole('switch', { name }))
  await on!.waitFor()
  // Takes the last span of the switch alone, as the names differ anyway and would make any two
  // pictures unequal.
  const pictureOf = (row: typeof on) => row!.locator('span').last().screenshot()
  expect((await pictureOf(on)).equals(await pictureOf(off))).toBe(false)

  const invitation = await withoutColours('/j/Vyhodnye_v_gorah_subbota')
  await invitation.getByText('Request to join').waitFor()
  // Lights run from 0 to 1, so a spread above 0.9 needs nearly black next to nearly white.
  const lights = await lightOf(await invitation.getByRole('button', { name: 'Back' }).screenshot())
  // The arrow on its ground, which has no sky.
  expect(Math.max(...lights) - Math.min(...lights)).toBeGreaterThan(0.9)

  const profile = await withoutColours('/profile')
  const swatches = profile.getByRole('button', { name: /^Avatar colour \d/ })
  await swatches.last().waitFor()
  const middles = new Set<string>()
  for (const swatch of await swatches.all()) {
    // One dot inside each swatch stands for its colour. It is kept as hex text, since a set would
    // count two equal buffers as different.
    const middle = await sharp(await swatch.screenshot()).extract({ left: 20, top: 20, width: 1, height: 1 })
    middles.add((await middle.removeAlpha().raw().toBuffer()).toString('hex'))
  }
  expect(middles.size).toBe(await swatches.count())

  const bubbles = await withoutColours('/workspace?panel=bubbles')
  const bubble = bubbles.getByRole('group', { name: /^You, ok, / }).locator('[class*=_bubble_]')
  await bubble.waitFor()
  // Hiding the spacers must not change a single byte of the picture, which shows that they paint
  // nothing themselves.
  const before = await bubble.screenshot()
  await bubble.evaluate(bubble => {
    for (const spacer of bubble.querySelectorAll<HTMLElement>('[class*=metaSpacer]'))
      spacer.style.opacity = '0'
  })
  expect((await bubble.screenshot()).equals(before)).toBe(true)
  // Makes sure that there was a spacer to hide, or the comparison would hold for no reason.
  expect(await bubble.locator('[class*=metaSpacer]').count()).toBe(1)
})
