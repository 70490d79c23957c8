/*
 * Tests passkeys from creation to deletion in a real browser with a simulated fingerprint reader.
 * Each test gets a fresh server, because the tests change keys, access codes and sign-in factors.
 * Small helpers walk through the screens and are chained in order: create ends at the device's
 * question, created waits for the success, remove ends at the confirmation. Several tests hold
 * back a network answer by a promise, to let the person leave, switch or cancel at just that
 * moment.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { codeAt } from '../server/factors'
import { makeStaff } from '../server/staff'
import {
  good,
  password,
  readBase32,
  type Somebody,
  startTestServer,
  type TestServer,
} from '../server/testing'
import { closeApp, openApp } from './support/app'
import { DESKTOP_URL } from './support/desktop-page'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
beforeEach(async () => {
  server = await startTestServer()
  ann = await server.join('keyann', 'Ann Lee')
})
afterEach(async () => {
  await closeApp()
  await server.close()
})

/** A device that asks for a finger; `answers`: somebody is there to give it. */
async function withFingerprint(page: Page, answers = true) {
  // The simulated device is set up over the browser's debugging protocol and belongs to this page.
  // It outlives navigation, so a key made before signing out can still be used afterwards.
  // WebAuthn has to be enabled before a device can be added.
  const line = await page.context().newCDPSession(page)
  await line.send('WebAuthn.enable')
  await line.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: answers,
    },
  })
  return page
}

const openKeys = async (answers = true) =>
  withFingerprint(await openOnline(server, ann, { path: '/passkeys' }), answers)

/**
 * The first press asks for the access code, the second one starts the device's dialog. It doesn't
 * wait for the outcome, so that it also serves where the device never answers.
 */
async function create(page: Page) {
  const row = page.getByRole('button', { name: /^Create a passkey/ })
  await row.click()
  await page.getByPlaceholder('Current access code').fill(password)
  await page.keyboard.press('Enter')
  await page.getByText('once more').waitFor()
  await row.click()
}
async function created(page: Page) {
  await page.getByText('Passkey created').waitFor()
  await page.keyboard.press('Escape')
}
/**
 * Names are matched exactly, since the confirmation's title contains the passkey's name and the
 * word "Delete" as well. It returns after the last press, so the caller has to wait for the
 * result.
 */
async function remove(page: Page, name = 'Chrome · Linux') {
  await page.getByText(name).click()
  await page.getByRole('dialog', { name, exact: true }).getByText('Delete').click()
  await page
    .getByRole('dialog', { name: `Delete the passkey “${name}”?` })
    .getByText('Delete', { exact: true })
    .click()
}

async function signOut(page: Page) {
  await page.goto(`${server.url}/settings`)
  await page.getByText('Sign out').click()
  await page.getByText('I already have').waitFor()
}
async function typeIn(page: Page, velmoId: string) {
  await page.getByRole('button', { name: 'I already have' }).press('Enter')
  // The :focus makes this wait until the app has put the cursor there by itself; the same goes for
  // the access code below.
  await page.locator('input[name=username]:focus').fill(velmoId)
  await page.keyboard.press('Enter')
  await page.locator('input[name=password]:focus').fill(password)
  await page.keyboard.press('Enter')
}

const chats = (page: Page) => page.getByRole('heading', { name: 'Chats' }).first().waitFor()

test('a passkey signs its person in without typing, and a deleted one says so', async () => {
  const page = await openKeys()
  await create(page)
  await created(page)
  await page.getByText('created today · not used yet').waitFor()

  await signOut(page)
  await page.getByText('Sign in with a passkey').click()
  await chats(page)
  await page.goto(`${server.url}/passkeys`)
  await page.getByText('last sign-in today').waitFor()
  await remove(page)
  await page.getByText('No passkeys yet').waitFor()

  // The device still holds the key that the server has deleted, so the sign-in is attempted and
  // has to be refused with a reason.
  await signOut(page)
  await page.getByText('Sign in with a passkey').click()
  await page.getByText('no longer works').waitFor()
})

test('whoever leaves the screen leaves no dialog open, and nobody waits for it', async () => {
  // Starts one screen earlier, so that there is something to go back to while the device is
  // waiting.
  const page = await withFingerprint(await openOnline(server, ann, { path: '/settings-privacy' }), false)
  await page.getByText('Passkeys').click()
  await create(page)
  const row = page.getByRole('button', { name: /^Create a passkey/ })
  await expect.poll(() => row.isDisabled()).toBe(true)
  await page.evaluate(() => history.back())
  await page.getByRole('button', { name: 'Passkeys' }).click()
  // The button can be pressed again only if the open request was given up on leaving; otherwise it
  // would still be disabled.
  await expect.poll(() => row.isEnabled()).toBe(true)
  expect(await good(ann.db.auth.passkey.list())).toEqual([])
})

test('the offer comes once after the access code was typed', async () => {
  const page = await withFingerprint(await openApp({ url: server.url }))
  // The question mark tells the offer from the sign-in button with the same words.
  const offer = page.getByText('Sign in with a passkey?')
  await typeIn(page, 'keyann')
  await offer.waitFor()
  // Unlike in create, no access code is asked for here, as it was typed just before.
  await page.getByText('Create a passkey').click()
  await created(page)
  await signOut(page)
  await typeIn(page, 'keyann')
  await chats(page)
  // Absence can't be waited for, so the offer gets 2.5 seconds in which it could appear.
  await page.waitForTimeout(2500)
  expect(await offer.count()).toBe(0)
})

test('when another account is in front by then, the offer comes after the next sign-in', async () => {
  await server.join('keybob', 'Bob Ray')
  const page = await withFingerprint(await openOnline(server, ann, { path: '/settings' }))
  const offer = page.getByText('Sign in with a passkey?')
  await page.getByText('Add an account').click()
  // The function given to a promise runs at once, so `answer` is the real resolver before the
  // route below can need it. Until it is called, the request for Bob's passkeys hangs.
  let answer = () => {}
  const switched = new Promise<void>(done => {
    answer = done
  })
  await page.route('**/auth/v1/passkeys', route => switched.then(() => route.continue()))
  // Set up before the typing, or the request could be gone before anybody listens.
  const asking = page.waitForRequest('**/auth/v1/passkeys')
  await typeIn(page, 'keybob')
  const asked = await asking
  const tab = await openApp({ url: server.url, context: page.context(), path: '/settings' })
  // A second tab of the same browser switches the account, and the first one has to follow. The
  // answer about Bob then arrives with Ann in front, where it must not lead to an offer.
  await tab.getByText('@keyann').click()
  await page.getByText('Ann Lee').first().waitFor()
  answer()
  await asked.response()
  await page.waitForTimeout(2500)
  expect(await offer.count()).toBe(0)

  // Ann first, as she is in front; Bob comes to the front after her. Each has to be gone before
  // the settings are opened for the next.
  for (const name of ['Ann Lee', 'Bob Ray']) {
    await tab.goto(`${server.url}/settings`)
    await tab.getByText('Signed in here').locator('..').getByText(name).waitFor()
    await tab.getByText('Sign out').click()
    await tab.getByText('Sign out').waitFor({ state: 'detached' })
  }
  await typeIn(page, 'keybob')
  // The offer held back above must not count as made, so it comes now.
  await offer.waitFor()
})

/** With a passkey and an authenticator app, on another device than the one that set it up. */
async function openWithAuthenticator() {
  const page = await openKeys()
  await create(page)
  await created(page)
  await server.own(query => makeStaff(query, 'keyann'))
  const { id, totp } = await good(ann.db.auth.mfa.enroll({ factorType: 'totp' }))
  const secret = readBase32(totp.secret)
  // Codes change every 30 seconds, so 60_000 gives the code two steps on. That fits the server
  // after its clock is put forward by a minute, while Date.now() here stays as it was.
  const codeIn = (ms: number) => codeAt(secret, Math.floor((Date.now() + ms) / 30_000))
  await good(ann.db.auth.mfa.challengeAndVerify({ factorId: id, code: codeIn(0) }))
  // A new session, signed in with the access code alone. Ann's other one has just passed the
  // second factor, so with that the page would have no reason to ask for digits.
  const there = await server.signIn('keyann')
  await page.evaluate(
    session => localStorage.setItem('sb-localhost-auth-token', JSON.stringify(session)),
    there.session,
  )
  await page.reload()
  return { page, codeIn, box: page.getByPlaceholder('6 digits') }
}

test('with an authenticator app, six right digits delete a passkey', async () => {
  const { page, codeIn, box } = await openWithAuthenticator()
  await remove(page)
  // Five characters, one of them a letter: this has to be turned down for its form, before the
  // question of right or wrong.
  await box.fill('12a45')
  await page.keyboard.press('Enter')
  await page.getByText('Six digits are needed').waitFor()
  // Has the right form but must be wrong, so it gives way to another in the rare case that 000000
  // is the current code.
  await box.fill(codeIn(0) === '000000' ? '000001' : '000000')
  await page.keyboard.press('Enter')
  await page.getByText('did not work').waitFor()
  await server.advance(60_000)
  await box.fill(codeIn(60_000))
  await page.keyboard.press('Enter')
  await page.getByText('No passkeys yet').waitFor()
  expect(await box.count()).toBe(0)
})

test('whoever gives up while the digits are checked keeps the passkey', async () => {
  const { page, codeIn, box } = await openWithAuthenticator()
  await remove(page)
  await server.advance(60_000)
  let goOn = () => {}
  const given = new Promise<void>(done => {
    goOn = done
  })
  // Holds the check at its first step, so that Cancel is pressed while it is under way.
  await page.route('**/factors/*/challenge', route => given.then(() => route.continue()))
  await box.fill(codeIn(60_000))
  await page.keyboard.press('Enter')
  await page.getByRole('main').getByRole('button', { name: 'Cancel' }).click()
  await box.waitFor({ state: 'detached' })
  const checked = page.waitForResponse('**/factors/*/verify')
  goOn()
  // The code was right and accepted, so it is the cancelling alone that keeps the passkey. The
  // pause after it leaves time for a deletion that would wrongly follow.
  expect((await checked).status()).toBe(200)
  await page.waitForTimeout(500)
  expect(await good(ann.db.auth.passkey.list())).toHaveLength(1)
})

test('a new access code costs the passkeys, and the person hears of it', async () => {
  const page = await openKeys()
  await create(page)
  await created(page)
  await page.goto(`${server.url}/password`)
  await page.locator('input[name=current]').fill(password)
  await page.locator('input[name=next]').fill('another horse')
  await page.locator('input[name=repeat]').fill('another horse')
  await page.keyboard.press('Enter')
  await page.getByText('Access code changed').waitFor()
  await page.keyboard.press('Escape')
  // This message comes after the one about the changed code is closed, and its button leads to the
  // now empty list.
  await page.getByText('Passkeys removed').waitFor()
  await page.getByRole('button', { name: 'Create a passkey' }).click()
  await page.getByText('No passkeys yet').waitFor()
  expect(new URL(page.url()).pathname).toBe('/passkeys')
})

test('the desktop window names and deletes passkeys, and offers to make none', async () => {
  const page = await openKeys()
  await create(page)
  await created(page)
  const session = await page.evaluate(() => localStorage.getItem('sb-localhost-auth-token')!)
  const context = page.context()
  // Nothing answers at the desktop address itself, so each request there is fetched from the test
  // server with the same path and query.
  await context.route(`${DESKTOP_URL}/**`, async route => {
    const asked = new URL(route.request().url())
    await route.fulfill({ response: await route.fetch({ url: server.url + asked.pathname + asked.search }) })
  })
  // Storage is kept per origin, so the session has to be copied over. The script runs before the
  // page's own code, which then finds somebody signed in.
  await context.addInitScript(text => localStorage.setItem('sb-velmo-auth-token', text), session)
  const desktop = await openApp({ context, url: DESKTOP_URL, path: '/passkeys' })
  await desktop.getByText('Chrome · Linux').click()
  await desktop.getByRole('button', { name: 'Rename' }).click()
  // The blanks around the name have to be dropped on saving: remove looks for a confirmation with
  // “My laptop” directly inside the quotes.
  await desktop.getByRole('textbox', { name: 'Passkey name' }).fill('  My laptop ')
  await desktop.keyboard.press('Enter')
  await remove(desktop, 'My laptop')
  await desktop.getByText('No passkeys yet').waitFor()
  expect(await desktop.getByText('Create a passkey', { exact: true }).count()).toBe(0)
})
