/*
 * Checks what an open page makes of time that passes without it: a long sleep with a call ringing,
 * and a journey to another time zone. Ann acts straight on the database, while Bob's page is the
 * one watched.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { good } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { newPerson } from './support/app'
import { lockedBy } from './support/locked-by'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

const say = (body: string) =>
  good(ann.db.from('messages').insert({ conversation_id: chat, body }).select('id').single())

const days = (page: Page) =>
  page
    .getByRole('main')
    .getByText(/^(Today|Yesterday)$/)
    .allTextContents()

test('whoever slept with Velmo in front finds it locked, and no call rings whose caller gave up', async () => {
  const context = await newPerson({ storage: { ...sessionOf(bob), ...lockedBy('1234', 60) } })
  // Has to come before the page opens, so that the page's timers run on the clock that is moved
  // forward below.
  await context.clock.install()
  // What watches over the sleep comes by itself, and the line breaks just then.
  const watch = /assets\/watches-/
  await context.route(watch, route => route.abort())
  const page = await openOnline(server, bob, { context, path: `/chat/${chat}` })
  await page.waitForEvent('requestfailed', request => watch.test(request.url()))
  await context.unroute(watch)
  // Nothing reloads the page here: it has to ask for the script again by itself after the first
  // failure.
  await page.waitForResponse(watch)
  const lock = page.getByRole('dialog', { name: 'Velmo is locked' })
  await lock.waitFor()
  await page.keyboard.type('1234')
  await lock.waitFor({ state: 'detached' })
  await writingIn(page).waitFor()
  await good(ann.db.from('call_sessions').insert({ conversation_id: chat }).select('id').single())
  const ring = page.getByRole('button', { name: 'Decline' })
  await ring.waitFor()
  // With the sockets cut first, the page isn't told live that the call was missed and has to find
  // out after waking.
  server.cutSockets()
  await server.own(query => query("update call_sessions set status = 'missed'"))
  await page.clock.fastForward('10:00:00')
  await lock.waitFor()
  await ring.waitFor({ state: 'detached' })
})

test('whoever travels reads today’s messages under one “Today”', async () => {
  await say('Before')
  const page = await openOnline(server, bob, { path: `/chat/${chat}` })
  await page.getByRole('article').getByText('Before').waitFor()
  expect(await days(page)).toEqual(['Today'])
  const devtools = await page.context().newCDPSession(page)
  // Where it is another day by now.
  const timezoneId = new Date().getUTCHours() < 11 ? 'Pacific/Pago_Pago' : 'Pacific/Kiritimati'
  // At 10:00 UTC it is 23:00 of the day before in Pago Pago; at 11:00 UTC it is already 01:00 of
  // the next day in Kiritimati.
  await devtools.send('Emulation.setTimezoneOverride', { timezoneId })
  await say('After')
  await page.getByRole('article').getByText('After').waitFor()
  expect(await days(page)).toEqual(['Today'])
})
