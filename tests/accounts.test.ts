/*
 * Drives the app in a browser through signing up, signing in, switching accounts, recovery and
 * signing out, against a server that is started and seeded anew for each test. Most tests begin
 * with `signIn` and `chats`, or with `openBoth` where two accounts share a device; pages of one
 * context share their storage and so act as tabs. Slow or lost answers are made with
 * `server.fail`, or with `page.route` and a promise that the test resolves when the moment has
 * come. Where something must not happen, a test waits for a fixed time first, as a check made at
 * once would pass too early.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { disk } from '../server/disk'
import { codeAt } from '../server/factors'
import { accessCode, seed } from '../server/seed'
import { makeStaff } from '../server/staff'
import { readBase32, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson, openApp } from './support/app'
import { openOnline } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer()
  // Fresh data each time, since the tests delete sessions, change access codes and remove
  // accounts.
  await server.own(query => seed(query, disk(server.copy.files)))
})
// The pages go first, so that none of them is still asking a server that has closed.
afterEach(async () => {
  await closeApp()
  await server.close()
})

const SETTINGS = '/settings'

/** Through the wizard, by keyboard alone. */
async function signIn(page: Page, velmoId: string, code = accessCode) {
  await page.getByRole('button', { name: 'I already have' }).press('Enter')
  // With `:focus` in the selector this waits until the wizard itself has put the cursor there,
  // which is what makes it usable by keyboard alone.
  await page.locator('input[name=username]:focus').fill(velmoId)
  await page.keyboard.press('Enter')
  await page.locator('input[name=password]:focus').fill(code)
  await page.keyboard.press('Enter')
}

/**
 * Signing in is over once this heading shows; going elsewhere earlier could cut it off.
 */
const chats = (page: Page) => page.getByRole('heading', { name: 'Chats' }).first().waitFor()

/** Vera and Tom on one device, with Vera in front. */
async function openBoth(context = newPerson()) {
  const page = await openApp({ url: server.url, context: await context })
  await signIn(page, 'tomwood')
  await chats(page)
  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('Add an account').click()
  await signIn(page, 'quietfox')
  await chats(page)
  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('Tom Wood').waitFor()
  return page
}

/**
 * The whole local storage as one string, so that a test can search it for words without knowing
 * under which key they would be.
 */
const stored = (page: Page) => page.evaluate(() => JSON.stringify({ ...localStorage }))

test('a first visit is light, the longest ID may come with its “@”, and a name too short says so', async () => {
  const page = await openApp({ url: server.url, dark: true })
  await page.getByText('Get started').click()
  expect(await page.evaluate(() => getComputedStyle(document.documentElement).colorScheme)).toBe('light')
  // The ID has 20 characters and 21 with its “@”, so a field that counts the sign would cut off
  // the last one. The name is three characters long but only one without its blanks, which is
  // below the minimum of two.
  for (const [name, typed] of [
    ['username', '@longest_id_there_is_'],
    ['password', 'correct horse'],
    ['name', ' A '],
  ]) {
    await page.locator(`input[name=${name}]:focus`).waitFor()
    await page.keyboard.insertText(typed!)
    await page.keyboard.press('Enter')
  }
  await page.getByText('The name must be 2–48 characters').waitFor()
  expect(await page.inputValue('input[name=username]')).toBe('longest_id_there_is_')
})

test('a taken ID costs nothing typed, and twelve words are checked before the chats', async () => {
  const page = await openApp({ url: server.url, width: 420, height: 800 })
  await page.getByText('Get started').click()
  // Capitals, the “@” and the blank at the end must not hide that this is the taken `quietfox`.
  await page.locator('input:focus').fill('@QuietFox ')
  await page.keyboard.press('Enter')
  await page.locator('input[name=password]:focus').fill('correct horse')
  await page.keyboard.press('Enter')
  await page.locator('input[name=name]:focus').fill('Anna Karlsson')
  await page.keyboard.press('Enter')
  await page.getByText('already taken').waitFor()
  await page.locator('input[name=username]:focus').fill('annak')
  // Only Enter is pressed from here on: the password and the name must still be in their fields
  // after the wizard has led back to the ID.
  for (const next of ['password', 'name', 'done']) {
    await page.keyboard.press('Enter')
    if (next !== 'done') await page.locator(`input[name=${next}]:focus`).waitFor()
  }
  await page.getByText('I wrote it down').waitFor()
  // The word is the last child node of its item, so anything the item shows before it stays out.
  const words = await page
    .locator('ol li')
    .evaluateAll(items => items.map(item => item.lastChild!.textContent!))
  expect(words).toHaveLength(12)

  // Going back before the check brings a warning, and Escape stays with the words.
  await page.goBack()
  await page.getByText('Leave without checking').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('I wrote it down').click()
  // The page counts words from 1 and the array from 0: for “number 3” the right answer is
  // `words[2]`.
  const index = Number(/number (\d+)/.exec(await page.getByText('Enter word number').innerText())![1])
  await page.keyboard.type('nonsense')
  await page.keyboard.press('Enter')
  await page.getByText('does not match').waitFor()
  // A leading blank and capitals must not make the right word wrong.
  await page.locator('main input').fill(` ${words[index - 1]!.toUpperCase()}`)
  await page.keyboard.press('Enter')
  await page.getByText('Recovery code saved').waitFor()
  await page.keyboard.press('Escape')
  await chats(page)
})

test('whoever is new reads one text in their empty list, not two in turn', async () => {
  await server.own(query => query('select app.grant_admissions()'))
  // Holding this answer back opens the gap in which a list that doesn't wait for it would show
  // “All quiet” first.
  server.fail({ on: 'find_channel', holdMs: 300 })
  const page = await openOnline(server, await server.join('newhere', '🌞 New'))
  const first = ['All quiet', 'Join the common chat'].map(async text => {
    await page.getByText(text).waitFor()
    return text
  })
  // Both waits began together, so the race tells which text was seen first, not merely which is
  // there at the end.
  expect(await Promise.race(first)).toBe('Join the common chat')
  await page.getByRole('tab', { name: 'Contacts' }).click()
  // The emoji takes two UTF-16 units, so cutting the name after one unit would leave half a
  // character.
  await page.getByRole('button', { name: 'My profile' }).locator('[data-initials="🌞"]').waitFor()
})

test('a new account comes to its words although the answers are lost', async () => {
  const page = await openApp({ url: server.url })
  // The server does the work and the page doesn't learn of it, once for the account and once for
  // the words. The repeated request then meets an ID that is already taken, by this very person.
  for (const name of ['register-id', 'recovery-code'])
    server.fail({ on: `POST /sb/functions/v1/${name}`, times: 1, loseAnswer: true })
  await page.getByText('Get started').click()
  for (const [name, typed] of [
    ['username', 'annak'],
    ['password', 'correct horse'],
    ['name', 'Anna Karlsson'],
  ]) {
    await page.locator(`input[name=${name}]:focus`).fill(typed!)
    await page.keyboard.press('Enter')
  }
  const field = page.getByPlaceholder('Current access code')
  // Either may come first, depending on whether the browser has repeated the request, so the
  // button is pressed only if it shows.
  const again = page.getByRole('button', { name: 'Try again' })
  // Some browsers ask again by themselves.
  await field.or(again).waitFor()
  if (await again.isVisible()) await again.click()
  await field.fill('correct horse')
  await page.keyboard.press('Enter')
  await page.getByText('I wrote it down').waitFor()
})

test('whoever signs up with their old ID keeps their words and other devices, and comes to the link they opened', async () => {
  const [phone, page] = await Promise.all([
    openApp({ url: server.url }),
    openApp({ url: server.url, path: '/u/tomwood' }),
  ])
  await signIn(phone, 'quietfox')
  await chats(phone)
  await phone.goto(`${server.url}/recovery`)
  await phone.getByText('I wrote it down').waitFor()
  // Taken before the second sign-up, to be compared at the end: had new words been issued, the
  // ones written down would have become worthless.
  const [words] = await server.own(query =>
    query("select recovery from app.people where velmo_id = 'quietfox'"),
  )
  // Makes the account a year older, so that it can't pass for one that was created a moment ago
  // and whose answer got lost.
  await server.own(query => query("update app.people set created_at = created_at - interval '1 year'"))

  const again = await openApp({ url: server.url, path: '/u/tomwood', context: page.context() })
  await again.getByText('Get started').waitFor()
  // The second tab of this browser has the same link open. It is made to look like a tab in the
  // background, and must not follow the link when the front tab signs in.
  await again.evaluate(() => {
    document.hasFocus = () => false
    dispatchEvent(new Event('blur'))
  })
  await page.getByText('Get started').click()
  for (const [name, typed] of [
    ['username', 'quietfox'],
    ['password', accessCode],
    ['name', 'Vera'],
  ]) {
    await page.locator(`input[name=${name}]:focus`).fill(typed!)
    await page.keyboard.press('Enter')
  }
  await page.getByText('A recovery code already exists').waitFor()
  // No field for the access code means that the page doesn't offer to replace the existing words;
  // the same must hold after a reload.
  expect(await page.getByPlaceholder('Current access code').count()).toBe(0)
  await page.reload()
  await page.getByText('A recovery code already exists').waitFor()
  expect(await page.getByPlaceholder('Current access code').count()).toBe(0)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('@tomwood').waitFor()
  expect(await again.getByText('@tomwood').count()).toBe(0)
  expect(
    await server.own(query => query("select recovery from app.people where velmo_id = 'quietfox'")),
  ).toEqual([words])
  // The other device was signed in before all this, and its session must have survived the
  // sign-up.
  await phone.goto(`${server.url}/chats`)
  await chats(phone)
})

test('a link whose session had ended opens after signing in again, for the same account alone', async () => {
  const page = await openApp({ url: server.url })
  await signIn(page, 'quietfox')
  await chats(page)
  await page.goto(`${server.url}/u/tomwood`)
  await page.getByText('@tomwood').waitFor()
  // The sessions end on the server alone: the browser still holds its tokens and finds out when it
  // next asks, after the reload.
  await server.own(query => query('delete from app.sessions'))
  await page.reload()
  await signIn(page, 'quietfox')
  await page.getByText('@tomwood').waitFor()
})

test('who switches finds everything as they left it, and the other tab writes nothing into it', async () => {
  const page = await openBoth()
  await page.getByRole('tab', { name: /^Chats/ }).click()
  await page.getByText('Ben Hill').first().click()
  await writingIn(page).fill('A thought for later')
  // A tab of the same context, so both write into one local storage and a switch in one reaches
  // the other.
  const second = await openApp({ url: server.url, context: page.context(), path: '/chats' })
  await second.getByText('Tom Wood').first().click()
  await writingIn(second).fill('still typing ')
  // By hand it would go on in the field of the next account.
  await writingIn(second).evaluate(field => {
    // Types every 50 ms straight through the switch, and stops by itself once the field has left
    // the document.
    const typing = setInterval(() => {
      if (!field.isConnected) return clearInterval(typing)
      field.focus()
      document.execCommand('insertText', false, 'still typing ')
    }, 50)
  })

  const other = page.getByText('@tomwood')
  // Steps back through the history until the settings show the other account. A fresh load would
  // be no use here, as the switch has to meet a page that is in use.
  while (!(await other.isVisible())) await page.goBack()
  await other.click()
  await page.getByText('Vera Lind').first().waitFor()
  await second.getByText('Vera Lind').first().waitFor()
  // Gives late writes of either tab the time to land before the storage is read.
  await page.waitForTimeout(1500)
  const here = JSON.parse(await stored(page)) as Record<string, string>
  for (const [key, text] of Object.entries(here)) {
    // Entries under these two prefixes may hold the words of the account that was left. Anywhere
    // else they would lie in what now belongs to the other person.
    if (key.startsWith('velmo.park.') || key.startsWith('velmo.unsent.')) continue
    expect(`${key} ${text}`).not.toMatch(/A thought for later|still typing/)
  }

  // Back in the first account both drafts must be there, the one from this tab and the one from
  // the second.
  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('@quietfox').click()
  await page.getByText('A thought for later').first().waitFor()
  await page.getByText('still typing').first().waitFor()
})

test('an edit and an answer that were begun go on once their account is back', async () => {
  const page = await openBoth()
  const list = page.getByRole('region', { name: 'Chats' })
  const begin = async (name: string, field: 'editing' | 'reply') => {
    await page.getByRole('tab', { name: /^Chats/ }).click()
    await list.getByText(name).first().click()
    await page.getByRole('article').first().waitFor()
    await reachIntoChat(page)
    // Sets the state of the open chat directly instead of going through a message's menu. `mine`
    // has to be true for an edit and false for a reply, so one comparison picks the fitting
    // message for both.
    await page.evaluate(field => {
      const { messages } = window.openChat.now().session
      window.openChat.set({
        [field]: messages.find(({ mine }) => mine === (field === 'editing')),
      })
    }, field)
  }
  // Two chats, as the edit and the reply must each come back in their own.
  await begin('Ben Hill', 'reply')
  await begin('Tom Wood', 'editing')
  await writingIn(page).fill('With other words')
  const other = page.getByText('@tomwood')
  while (!(await other.isVisible())) await page.goBack()
  await other.click()
  // The settings name her too.
  await list.getByText('Vera Lind').first().waitFor()

  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('@quietfox').click()
  await page.getByRole('tab', { name: /^Chats/ }).click()
  await list.getByText('Tom Wood').first().click()
  // Polled, since the field is there before its text has been restored.
  await expect.poll(() => writingIn(page).inputValue()).toBe('With other words')
  await list.getByText('Ben Hill').first().click()
  // The reply itself has no text to look for; its Cancel button in the chat shows that it is still
  // open.
  await page.getByRole('main').getByRole('button', { name: 'Cancel' }).waitFor()
})

test('words that are refused after a switch wait for whoever wrote them', async () => {
  const page = await openBoth()
  // The function given to a promise runs at once, so `refuse` is the real resolver before anything
  // can call it.
  let refuse = () => {}
  const switched = new Promise<void>(done => {
    refuse = done
  })
  const refused: Promise<void>[] = []
  let post = ''
  for (const request of ['post_comments', 'schedule_message'])
    await page.route(`**/${request}*`, async route => {
      if (route.request().method() !== 'POST') return route.continue()
      // The scheduled message and the comment both come through here. `||=` keeps the first
      // `message_id` that isn't empty, which later leads back to the page of the commented post.
      post ||= route.request().postDataJSON().message_id
      // The refusal is held until the other account is in front; answered earlier, it would find
      // its writer still there.
      await switched
      // Collected rather than awaited, so that the test can tell when both refusals are on their
      // way and then wait until they are delivered.
      refused.push(route.fulfill({ status: 400, json: { code: 'P0001', message: 'cannot_post' } }))
    })
  const list = page.getByRole('region', { name: 'Chats' })
  const comment = page.getByPlaceholder('Your comment')
  await page.getByRole('tab', { name: /^Chats/ }).click()
  await list.getByText('Ben Hill').first().click()
  await writingIn(page).fill('For tomorrow')
  // The right button opens the choices for sending, among them the later time.
  await page.getByRole('button', { name: 'Send', exact: true }).click({ button: 'right' })
  await page.getByRole('button', { name: 'Send later' }).click()
  await page.getByRole('button', { name: 'In an hour' }).click()
  await list.getByText('Small Wonders').first().click()
  await page
    .getByRole('button', { name: /comment/i })
    .last()
    .click()
  await comment.fill('Well said')
  await comment.press('Enter')

  const other = page.getByText('@tomwood')
  while (!(await other.isVisible())) await page.goBack()
  await other.click()
  await list.getByText('Vera Lind').first().waitFor()
  // Not before the chats of `tomwood` are on the screen, or the switch wouldn't be over.
  refuse()
  await expect.poll(() => refused.length).toBe(2)
  await Promise.all(refused)

  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('@quietfox').click()
  await page.getByRole('tab', { name: /^Chats/ }).click()
  await list.getByText('Ben Hill').first().click()
  // Neither text was accepted, so each has to be back in the field in which it was written.
  await expect.poll(() => writingIn(page).inputValue()).toBe('For tomorrow')
  await page.goto(`${server.url}/comments/${post}`)
  await expect.poll(() => comment.inputValue()).toBe('Well said')
})

test('a word typed into a note while another tab switches the account stays with its person', async () => {
  const page = await openBoth()
  const second = await openApp({ url: server.url, context: page.context(), path: '/space' })
  await second.getByRole('button', { name: 'New note' }).click()
  await second.getByLabel('Note text').waitFor()
  await second.keyboard.type('Milk')
  // The switch and the typing run side by side, so some of the letters may arrive while the
  // account is already changing.
  await Promise.all([page.getByText('@tomwood').click(), second.keyboard.type(' and bread')])
  await second.getByLabel('Note text').filter({ hasText: 'Milk' }).waitFor({ state: 'detached' })
  await page.waitForTimeout(1500)
  // Signs in beside the browser to learn the id of the person, which is part of the storage keys
  // checked below.
  const { id } = await server.signIn('quietfox', accessCode)
  const here = Object.entries(JSON.parse(await stored(page)) as Record<string, string>)
  const written = here.filter(([, text]) => text.includes('Milk')).map(([key]) => key)
  expect(written).toHaveLength(2)
  // Wherever the note has been written, the key must carry the id of its writer and not that of
  // the account now in front.
  for (const key of written) expect(key).toContain(`velmo.space.${id}.`)
  // The other person's notes are still empty, so nothing has crossed over on the screen either.
  await second.goto(`${server.url}/space`)
  await second.getByText('will live here').waitFor()
})

test('an account that was ended elsewhere is dropped, and the one in front stays', async () => {
  const page = await openBoth()
  // Only the resting account loses its sessions; the one in front has to go on as before.
  await server.own(query =>
    query("delete from app.sessions where user_id = (select id from app.people where velmo_id = 'tomwood')"),
  )
  await page.getByText('@tomwood').click()
  await page.getByText('has expired').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByText('@tomwood').count()).toBe(0)
  // After the reload the page relies on what was stored, so this shows that the failed switch
  // didn't overwrite the account in front.
  await page.reload()
  await page.getByText('Signed in here').waitFor()
})

test('twelve words give a new access code, and other browsers are out within seconds', async () => {
  // This session fetches the twelve words, while the browser opened next is the one that must be
  // thrown out.
  const vera = await server.signIn('quietfox', accessCode)
  const { data } = await vera.db.functions.invoke('recovery-code', { body: {} })
  const there = await openApp({ url: server.url, context: await newPerson() })
  await signIn(there, 'quietfox')
  await chats(there)

  const page = await openApp({ url: server.url, context: await newPerson(), path: '/restore' })
  await page.getByLabel('Velmo ID').fill('@QuietFox')
  // The words come on a line each, as from a copied list, and must count as the same phrase.
  await page.getByLabel('Recovery code').last().fill(data.phrase.replaceAll(' ', '\n'))
  await page.locator('input[type=password]').fill('brand new horse')
  await page.keyboard.press('Enter')
  await chats(page)
  // Nothing is touched in the other browser: it has to notice by itself, and leave nothing of the
  // chats in its storage.
  await there.getByText('Get started').waitFor()
  expect(await stored(there)).not.toContain('Mountain weekend')
  // The old access code has to be refused now, even where it worked a moment ago.
  await signIn(there, 'quietfox')
  await there.getByText('Wrong Velmo ID or access code').waitFor()
})

test('a link opened while signed out opens after signing in, once', async () => {
  const page = await openApp({ url: server.url, path: '/u/tomwood' })
  await signIn(page, 'quietfox')
  await page.waitForURL('**/u/tomwood')
  // The chats lie behind the opened link, so Back doesn't return to the sign-in.
  await page.goBack()
  await chats(page)
  // The remembered link must be used up. A reload that still found it would lead there again, and
  // the half second leaves room for such a late jump.
  await page.reload()
  await chats(page)
  await page.waitForTimeout(500)
  expect(new URL(page.url()).pathname).toBe('/chats')
})

test('a second factor is asked for before the access code changes; wrong digits change nothing', async () => {
  const vera = await server.signIn('quietfox', accessCode)
  await server.own(query => makeStaff(query, 'quietfox'))
  const { data: app } = await vera.db.auth.mfa.enroll({ factorType: 'totp' })
  const secret = readBase32(app!.totp.secret)
  // Codes change every 30 seconds, and `ahead` picks a neighbouring step: at second 95 the step is
  // 3, so -1 gives the code of step 2 and 1 that of step 4.
  const digits = (ahead = 0) => codeAt(secret, Math.floor(Date.now() / 30_000) + ahead)
  // Confirms with the code of the step before, which leaves the later ones unused for the page.
  await vera.db.auth.mfa.challengeAndVerify({ factorId: app!.id, code: digits(-1) })

  const page = await openApp({ url: server.url })
  await signIn(page, 'quietfox')
  await chats(page)
  await page.goto(`${server.url}/password`)
  const code = page.getByLabel('Code from your authenticator app')
  await code.waitFor()
  await page.locator('input[name=current]').fill(accessCode)
  await page.locator('input[name=next]').fill('brand new horse')
  await page.locator('input[name=repeat]').fill('brand new horse')
  // Wrong whatever the clock says: should the right code happen to be all zeros, ones are sent
  // instead.
  await code.fill(digits() === '000000' ? '111111' : '000000')
  await page.keyboard.press('Enter')
  await page.getByText('did not match').waitFor()
  // Signing in with the old code proves that the failed attempt hasn't changed it.
  await server.signIn('quietfox', accessCode)

  // As some apps show it, in Persian digits.
  const shown = digits(1).replace(/\d/g, digit => '۰۱۲۳۴۵۶۷۸۹'[Number(digit)]!)
  // Also with a gap in the middle, the way “123 456” is often shown.
  await code.fill(`${shown.slice(0, 3)} ${shown.slice(3)}`)
  await page.keyboard.press('Enter')
  await page.getByText('Access code changed').waitFor()
  await expect(server.signIn('quietfox', accessCode)).rejects.toThrow()
  // The session from the start of the test belongs to another device, so the change has to end it
  // too.
  expect((await vera.db.rpc('my_devices')).error?.message).toBe('session_revoked')
})

test('whoever signs out without the network is in another account once it is back', async () => {
  const page = await openBoth()
  // Every request to the backend fails at once, while the browser still believes that it is
  // online.
  await page.route('**/sb/**', route => route.abort())
  await page.getByText('Sign out').click()
  await page.getByText('Get started').waitFor()
  // The cached chat list must go even though the server couldn't be told of the sign-out.
  expect(JSON.parse(await stored(page))).not.toHaveProperty('velmo.cache.list')
  await page.unroute('**/sb/**')
  // Lifting the route fires no event of its own, so the return of the network is announced by
  // hand. The saved account of `tomwood` then takes over, and his list names Vera.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.getByText('Vera Lind').first().waitFor()
})

test('a saved account whose keys come late leaves the form to whoever types in it, and has its new keys', async () => {
  const page = await openBoth()
  // Makes the stored access tokens look long expired, so the app has to renew them before it can
  // use an account. The claims are base64url, which `atob` doesn't take, hence the replaced signs.
  // The seal stays as it was and no longer fits, which the browser can't tell without the secret.
  await page.evaluate(() => {
    const accounts = JSON.parse(localStorage.getItem('velmo.accounts.v1')!)
    for (const account of accounts) {
      const [head, body, seal] = account.accessToken.split('.')
      const told = { ...JSON.parse(atob(body.replaceAll('-', '+').replaceAll('_', '/'))), exp: 1 }
      account.accessToken = [head, btoa(JSON.stringify(told)).replaceAll('=', ''), seal].join('.')
    }
    localStorage.setItem('velmo.accounts.v1', JSON.stringify(accounts))
  })
  let lineBack = () => {}
  const line = new Promise<void>(done => {
    lineBack = done
  })
  // Requests hang here until `lineBack` is called, so the renewal can't end before the form is in
  // use. One may be gone by then, and its failure to continue is of no interest.
  await page.route('**/sb/**', async route => {
    await line
    await route.continue().catch(() => {})
  })
  await page.getByText('Sign out').click()
  await page.getByRole('button', { name: 'I already have' }).click()
  const field = page.locator('input[name=username]')
  await field.fill('somebody')
  lineBack()
  await page.unroute('**/sb/**')
  await page.evaluate(() => dispatchEvent(new Event('online')))
  // Long enough for the renewal to come through and, if it were allowed to, to replace the form.
  await page.waitForTimeout(8000)
  expect(await field.inputValue()).toBe('somebody')

  // Away from the form nobody is disturbed any more, so now the saved account may open, which also
  // shows that its renewed keys work.
  await page.goBack()
  await page.getByText('Get started').waitFor()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.getByText('Vera Lind').first().waitFor()
})

test('a saved account that is just being taken over leaves the form to whoever turns to it', async () => {
  const page = await openBoth()
  let answer = () => {}
  const slow = new Promise<void>(done => {
    answer = done
  })
  let asked = 0
  await page.route('**/auth/v1/user', async route => {
    // The first finds out whether the keys still work.
    if (route.request().method() === 'GET' && ++asked > 1) await slow
    await route.continue().catch(() => {})
  })
  await page.getByText('Sign out').click()
  // The second request means that taking over has begun and can't finish, which is the moment to
  // turn to the form.
  await expect.poll(() => asked).toBe(2)
  await page.getByRole('button', { name: 'I already have' }).click()
  const field = page.locator('input[name=username]')
  await field.fill('somebody')
  answer()
  // Time for the released takeover to run to its end and do any harm it could.
  await page.waitForTimeout(3000)
  expect(await field.inputValue()).toBe('somebody')
})

test('whoever has signed in finds no sign-in behind them', async () => {
  const page = await openApp({ url: server.url })
  // The place of the current entry in the history of the tab; it grows with each step that is
  // pushed.
  const entry = () => page.evaluate(() => navigation!.currentEntry!.index)
  const before = await entry()
  await signIn(page, 'quietfox')
  await chats(page)
  // The same place as before means that the steps of the sign-in aren't left behind for Back to
  // find. Polled, as moving through the history takes effect later.
  await expect.poll(entry).toBe(before)
})

test('Back in the middle of signing up goes one step back, and what was typed stays', async () => {
  const page = await openApp({ url: server.url })
  await page.getByText('Get started').click()
  for (const [name, typed] of [
    ['username', 'annak'],
    ['password', 'correct horse'],
  ]) {
    await page.locator(`input[name=${name}]:focus`).fill(typed!)
    await page.keyboard.press('Enter')
  }
  await page.locator('input[name=name]:focus').fill('Anna')
  await page.goBack()
  expect(await page.locator('input[name=password]:focus').inputValue()).toBe('correct horse')
  await page.goBack()
  expect(await page.locator('input[name=username]:focus').inputValue()).toBe('annak')
  // The address and the state of the history outlast the form, so what was typed must be in
  // neither of them.
  expect(await page.evaluate(() => location.href + JSON.stringify(history.state))).not.toMatch(/annak|horse/)
  await page.goBack()
  await page.getByText('Get started').waitFor()
  await page.goForward()
  expect(await page.locator('input[name=username]').inputValue()).toBe('annak')
  // One Enter each for the ID, the password and the name. Nothing is typed again, so all three
  // must have survived the way back and forth.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.getByText('I wrote it down').waitFor()
  expect(page.errors).toEqual([])
})

test('whoever signs out and closes the window at once stays out, though the server never answers', async () => {
  const page = await openApp({ url: server.url })
  await signIn(page, 'tomwood')
  await chats(page)
  await page.goto(`${server.url}${SETTINGS}`)
  // A handler that does nothing leaves the request open for ever: there is neither an answer nor
  // an error to react to.
  await page.route('**/sb/**', () => {})
  await page.getByText('Sign out').click()
  // The tokens must be gone within four seconds although the server is silent, else a window
  // closed now would open signed in.
  await expect.poll(() => stored(page), { timeout: 4000 }).not.toContain('refresh_token')
  await page.unroute('**/sb/**')
  await page.reload()
  await page.getByText('Get started').waitFor()
})

test('the next person finds no photo of the last one behind their chats', async () => {
  const photo = 'photo:data:image/gif;base64,R0lGODlhAQABAAAAACw='
  const page = await openApp({ url: server.url, storage: { 'velmo.wallpaper': photo } })
  // Waits for a message first, since counting before the chat is drawn would give 0 for either
  // person.
  const behindChat = async (person: string) => {
    await page.getByText(person).first().click()
    await page.getByRole('article').first().waitFor()
    return page.locator('img[src^="data:image/gif"]').count()
  }
  await signIn(page, 'tomwood')
  // Proves that the photo is shown to its owner, without which the 0 for the next person would
  // mean nothing.
  expect(await behindChat('Vera Lind')).toBe(1)
  await page.goto(`${server.url}${SETTINGS}`)
  await page.getByText('Sign out').click()
  await signIn(page, 'quietfox')
  expect(await behindChat('Tom Wood')).toBe(0)
  expect(await stored(page)).not.toContain('photo:')
})

test('copied words leave the clipboard after a minute, what was copied since stays', async () => {
  const context = await newPerson()
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const page = await openApp({ url: server.url, context })
  await signIn(page, 'quietfox')
  await chats(page)
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText())
  // Timers are controlled by the test from here on, so the minute passes at once. Signing in was
  // done before, in real time.
  await page.clock.install()
  await page.goto(`${server.url}/recovery`)
  const copy = page.getByText('Copy', { exact: true })
  await copy.click()
  await page.getByText('Code copied').waitFor()
  expect((await clipboard()).split(' ')).toHaveLength(12)
  // One second more than the minute, so that the timer has surely fired.
  await page.clock.runFor(61_000)
  await expect.poll(clipboard).toBe('')

  await copy.click()
  await expect.poll(clipboard).not.toBe('')
  await page.clock.runFor(5000)
  // Writing through this interface fires no `copy` event, so the next line sends the one that
  // copying by hand would cause.
  await page.evaluate(() => navigator.clipboard.writeText('my own'))
  await page.evaluate(() => document.dispatchEvent(new Event('copy')))
  await page.clock.runFor(61_000)
  // The minute of the second copy is over too, and still the person's own text must be there.
  expect(await clipboard()).toBe('my own')
})

test('the desktop app keeps no readable token of the accounts that rest', async () => {
  const context = await newPerson()
  // Plays the key store of the system. It lives in the test and not in the browser, so its
  // contents don't show up in the storage searched below.
  const keys = new Map<string, string>()
  await context.exposeFunction('getKey', (name: string) => keys.get(name) ?? null)
  // `Map.set` returns the map itself, which is of no use to the page; a plain `true` is handed
  // over instead.
  await context.exposeFunction('setKey', (name: string, value: string) => Boolean(keys.set(name, value)))
  // Runs before the scripts of each page, so the app finds the desktop interface from its very
  // start.
  await context.addInitScript(() => {
    const { getKey: get, setKey: set } = window as never
    Object.assign(window, { velmoDesktop: { secretKey: { get, set } } })
  })
  const page = await openBoth(Promise.resolve(context))
  expect([...keys.keys()]).toContain('velmo.secret-vault.v1.secure-store')
  // Includes IndexedDB, as a look at local storage alone would miss what is kept there.
  const { origins } = await context.storageState({ indexedDB: true })
  const all = JSON.stringify(origins)
  // The latest session of the resting account comes first, which is the one that this browser has
  // opened.
  const [rests] = await server.own(query =>
    query(
      "select s.id from app.sessions s join app.people p on p.id = s.user_id where velmo_id = 'tomwood' order by started_at desc",
    ),
  )
  expect(all).not.toContain(rests!.id)
  // The account must still open, so its token is there in a form that the app can read with its
  // key.
  await page.getByText('@tomwood').click()
  await page.getByText('Vera Lind').first().waitFor()
})

test('a new access code that leaves other devices signed in says so, and leads to them', async () => {
  const page = await openApp({ url: server.url })
  await signIn(page, 'quietfox')
  await chats(page)
  await page.goto(`${server.url}/password`)
  // The access code itself is changed, and only the step that signs out the other devices fails.
  server.fail({ on: 'rpc/revoke_other_devices', answer: { status: 500, json: { message: 'no' } } })
  await page.locator('input[name=current]').fill(accessCode)
  await page.locator('input[name=next]').fill('brand new horse')
  await page.locator('input[name=repeat]').fill('brand new horse')
  await page.keyboard.press('Enter')
  await page.getByText('Your other devices are still signed in').waitFor()
  await page.getByRole('button', { name: 'My devices' }).click()
  await page.waitForURL('**/devices')
})

test('new words on a slow line are seen by whoever wanted to leave, and closing asks meanwhile', async () => {
  const page = await openApp({ url: server.url })
  await signIn(page, 'quietfox')
  await chats(page)
  await page.goto(`${server.url}/settings-privacy`)
  // Works for a single request, so it has to be set again before each one that should be slow.
  const slow = () => server.fail({ on: 'functions/v1/recovery-code', times: 1, delayMs: 2500 })
  slow()
  await page.getByText('Recovery code').first().click()
  await page.getByText('New words are shown only once').waitFor()
  // Leaving while the words are on their way must not lose them: they are shown once, so the page
  // stays until they have been seen.
  await page.goBack()
  await page.getByText('I wrote it down').waitFor()
  await page.goBack()
  await page.getByRole('button', { name: 'Leave', exact: true }).click()

  await page.getByText('Recovery code').first().click()
  await page.getByText('Reissue the code').click()
  await page.getByRole('button', { name: 'Issue', exact: true }).click()
  await page.getByPlaceholder('Current access code').fill(accessCode)
  slow()
  await page.keyboard.press('Enter')
  // The request has already been sent, so closing the dialog doesn't call it back and the new
  // words are going to replace the old ones.
  await page.getByRole('dialog', { name: 'Enter your access code' }).getByText('Cancel').click()
  await page.getByPlaceholder('Current access code').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.getByText('New words are shown only once').waitFor()
  // `dispatchEvent` returns false when a listener has called `preventDefault`, which for this
  // event makes the browser ask before closing. It has to be cancelable for that.
  expect(await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))).toBe(
    false,
  )
  await page.getByText('I wrote it down').waitFor()
  expect(await page.locator('ol li').count()).toBe(12)
})

test('a change of the access code that ends late is told and closes nothing, and no other account gets it', async () => {
  const page = await openBoth()
  // Sends the change and leaves the page at once, without waiting for the outcome.
  const change = async () => {
    await page.goto(`${server.url}/settings`)
    await page.getByText('Privacy').first().click()
    await page.getByText('Change access code').click()
    await page.locator('input[name=current]').fill(accessCode)
    await page.locator('input[name=next]').fill('brand new horse')
    await page.locator('input[name=repeat]').fill('brand new horse')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Back' }).last().click()
  }
  const dialog = page.getByRole('alertdialog').or(page.getByRole('dialog'))
  // The first time it is the check of the current code that is slow, so the account is switched
  // before anything has been changed.
  server.fail({ on: 'grant_type=password', times: 1, delayMs: 2500 })
  await change()
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.getByText('@tomwood').click()
  await page.getByText('Tom Wood').first().waitFor()
  await dialog.getByText('Could not change the access code').waitFor()
  // The message reaches the screen of the other account, so it has to name the one that it is
  // about.
  await dialog.getByText('@quietfox').waitFor()
  // Both old codes still work: the late change touched neither the account it was meant for nor
  // the one in front.
  for (const each of ['tomwood', 'quietfox']) await server.signIn(each, accessCode)
  await page.keyboard.press('Escape')

  // This time the change itself is slow and the account stays, so it goes through while another
  // page is open.
  server.fail({ on: 'PUT /sb/auth/v1/user', times: 1, delayMs: 2500 })
  await change()
  await page.getByText('My devices').click()
  await page.waitForURL('**/devices')
  await dialog.getByText('Access code changed').waitFor()
  await page.keyboard.press('Escape')
  await page.waitForTimeout(300)
  // Closing the message must not also close the page that has been opened since.
  expect(new URL(page.url()).pathname).toBe('/devices')
  // After the switch above `tomwood` is in front, so it is his code that is new.
  await server.signIn('tomwood', 'brand new horse')
})

test('an account whose deletion ends late takes nobody along who has come in its place', async () => {
  const page = await openBoth()
  const second = await openApp({ url: server.url, context: page.context(), path: SETTINGS })
  await page.goto(`${server.url}/settings-privacy`)
  await page.getByText('Delete account').click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByPlaceholder('Current access code').fill(accessCode)
  // The deletion runs for 2.5 seconds, in which the second tab changes the account under it.
  server.fail({ on: 'functions/v1/delete-account', times: 1, delayMs: 2500 })
  await page.keyboard.press('Enter')
  await second.getByText('@tomwood').click()
  await second.getByText('Vera Lind').first().waitFor()
  // Longer than the delay, so the deletion has ended and its clearing up would have hit the wrong
  // account by now.
  await second.waitForTimeout(4000)
  await second.goto(`${server.url}${SETTINGS}`)
  await second.getByText('Tom Wood').first().waitFor()
  // The deleted account has left the list, while the one that took its place is still signed in.
  expect(await second.getByText('@quietfox').count()).toBe(0)
})

test('without a backend whoever signs out stays out, and comes back by any name', async () => {
  // No `url` is given, so the app runs without a server.
  const page = await openApp({ path: SETTINGS })
  await page.getByText('Sign out').click()
  await page.getByText('No backend connected').waitFor()
  await page.reload()
  await page.getByText('No backend connected').waitFor()
  await signIn(page, 'Anna', 'any code at all')
  await chats(page)
  // With no server to ask, the name must come from what the browser has kept.
  await page.reload()
  await page.getByText('Anna', { exact: true }).first().waitFor()
})
