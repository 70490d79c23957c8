/*
 * Has Bob write straight into the database while Ann reads in a browser, and checks when her page
 * puts a translation, known by its prefix [en], in place of the original. The server and both
 * accounts are shared, and the tests run in order, leaving their groups and messages behind. The
 * last one sets the limit on translations to zero and does not raise it again, so a test that
 * needs translations has to come before it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { countDraws, drawsRest, takeDrawnRows } from './support/draws'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 10_000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Ann puts Bob straight into the groups that she creates below, so he has to let everyone invite
  // him.
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const write = (conversation_id: string, body: string) =>
  good(bob.db.from('messages').insert({ conversation_id, body }).select('id').single())
const bubble = (page: Page, hasText: string) => page.locator('article').filter({ hasText })

test('what others write comes in the reader’s language, after an edit never with the old words', async () => {
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id] }))
  await server.own(query => query('update conversations set translate = true where id = $1', [id]))
  await write(id, 'Первое сообщение')
  const context = await newPerson({ storage: { 'sb-localhost-auth-token': JSON.stringify(ann.session) } })
  await countDraws(context)
  const page = await openOnline(server, ann, { context, path: `/chat/${id}` })
  await bubble(page, '[en] Первое сообщение').waitFor()
  // Moves every waiting translation, as there is no condition, to a time counted from the clock of
  // the database.
  const translateIn = (time: string) =>
    server.own(query => query('update app.to_translate set due = app.now() + $1::interval', [time]))
  const message = await write(id, 'Старые слова')
  // An hour away, the translation cannot come before the original has been seen and its drawing
  // has settled. Setting the time to now then lets it through.
  await translateIn('1 hour')
  await bubble(page, 'Старые слова').waitFor()
  await drawsRest(page)
  await takeDrawnRows(page)
  await translateIn('0')
  await bubble(page, '[en] Старые слова').waitFor()
  // The set folds repeated draws of one row into one. The first message may not be among them: a
  // translation redraws its own row and no other.
  expect([...new Set(await takeDrawnRows(page))]).toEqual([message.id])

  await page.evaluate(() => {
    const seen: string[] = []
    Object.assign(window, { seen })
    // Noted at each change of the page, since a wrong text that stands for a moment would slip
    // past a wait.
    const note = () => seen.push([...document.querySelectorAll('article')].at(-1)?.textContent ?? '')
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true })
  })
  await good(bob.db.rpc('edit_message', { p_message: message.id, p_body: 'Новые слова' }))
  await bubble(page, 'Новые слова').waitFor()
  // The one left is the first message. The edited one has to drop its old translation as soon as
  // it has the new words.
  expect(await bubble(page, '[en]').count()).toBe(1)
  await bubble(page, '[en] Новые слова').waitFor()
  const seen = await page.evaluate(() => (window as unknown as { seen: string[] }).seen)
  // From the first text with the new words on, the old ones may not return: "[en] Старые слова"
  // after "Новые слова" would fail.
  const first = seen.findIndex(text => text.includes('Новые'))
  expect(seen.slice(first).filter(text => text.includes('Старые'))).toEqual([])

  const last = bubble(page, 'Новые слова')
  await last.getByText('Translated · Show original').click()
  await expect.poll(() => last.textContent()).not.toContain('[en]')
  await last.getByText('Show translation').click()
  await bubble(page, '[en] Новые слова').waitFor()
})

test('two tabs choose in turn which chats are translated, and both choices hold', async () => {
  const context = await newPerson({ storage: { 'sb-localhost-auth-token': JSON.stringify(ann.session) } })
  const tabs = await Promise.all(
    ['One', 'Two'].map(async p_title => {
      const { id } = await good(ann.db.rpc('create_group', { p_title, p_member_ids: [bob.id] }))
      return { id, page: await openOnline(server, ann, { context, path: `/chat/${id}` }) }
    }),
  )
  // Until the person is known, the chat is drawn anew, and its menu goes.
  for (const { page } of tabs) await page.getByText('Start the conversation').waitFor()
  // Three presses leave a chat chosen: [One], [One, Two], then [Two], [], then [One], [One, Two].
  // A tab that saved from its own outdated list would drop the other's choice.
  for (let n = 0; n < 3; n++)
    for (const { page } of tabs) {
      await page.bringToFront()
      await page.getByRole('button', { name: 'More' }).click()
      await page.getByRole('menuitemcheckbox', { name: 'Translate chat' }).click()
    }
  const chosen = () => JSON.parse(localStorage.getItem('velmo.translate.chats')!)
  await expect.poll(() => tabs[0]!.page.evaluate(chosen)).toEqual(tabs.map(({ id }) => id))
})

test('a chat that one has translated asks for its newest thirty, and after the limit for none', async () => {
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  for (let n = 1; n <= 45; n++) await write(chat, `Сообщение номер ${n}.`)
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  const asked: number[] = []
  page.on('request', request => {
    if (request.url().endsWith('/translate-message')) asked.push(request.postDataJSON().ids.length)
  })
  await page.getByText('To the latest').click()
  await page.getByText('номер 45.').waitFor()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Translate chat' }).click()
  await bubble(page, '[en] Сообщение номер 45.').waitFor()
  // Thirty of the 45 messages, in two requests that may leave in either order, hence the sorting.
  expect(asked.sort()).toEqual([10, 20])

  await server.limit('translations', 0)
  await write(chat, 'Ещё одно.')
  await page.getByText("You've used today's translations").waitFor()
  await write(chat, 'И ещё одно.')
  await bubble(page, 'И ещё одно.').waitFor()
  await page.waitForTimeout(1000)
  // The third request is the one that met the limit. The second message after it may not cause a
  // fourth, and the pause gives such a request time to show.
  expect(asked).toHaveLength(3)
})
