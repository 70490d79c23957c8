import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
let pages: [Page, Page]
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id] }))
  await good(ann.db.rpc('create_topic', { p_conversation: id, p_title: 'Rules' }))
  pages = await Promise.all([
    openOnline(server, ann, { path: `/chat/${id}` }),
    openOnline(server, bob, { path: `/chat/${id}`, width: 420, height: 800 }),
  ])
}, 120_000)
afterAll(async () => {
  await closeApp()
  await server.close()
})

const row = (page: Page, name: string | RegExp) => page.getByRole('main').getByRole('button', { name })
async function choose(page: Page, topic: string, item: string) {
  await row(page, topic).click({ button: 'right' })
  await page.getByRole('menuitem', { name: item }).click()
}
async function rename(p_title: string) {
  const [topic] = await good(ann.db.from('conversation_topics').select('id'))
  const { error } = await ann.db.rpc('rename_topic', { p_topic: topic!.id, p_title })
  expect(error).toBe(null)
}

test('what one types into the sheet stays when the topic gets another name meanwhile', async () => {
  const [mine] = pages
  await choose(mine, 'Rules', 'Rename')
  const field = mine.getByPlaceholder('For example: Work')
  await rename('Manners')
  await expect.poll(() => field.inputValue()).toBe('Manners')
  await field.fill('House rules')
  await rename('Customs')
  await row(pages[1], 'Customs').waitFor()
  await mine.waitForTimeout(1000)
  expect(await field.inputValue()).toBe('House rules')
  await mine.keyboard.press('Enter')
  await row(pages[1], 'House rules').waitFor()
})

test('who writes in a topic that is closed just then keeps the text', async () => {
  const [mine, theirs] = pages
  await row(theirs, 'House rules').click()
  await writingIn(theirs).fill('Half a thought')
  await choose(mine, 'House rules', 'Only admins can post')
  await theirs.getByText('Only admins can post in this topic').waitFor()
  expect(await writingIn(theirs).count()).toBe(0)
  await row(mine, 'House rules, only admins post').waitFor()
  await choose(mine, 'House rules, only admins post', 'Let everyone post')
  await expect.poll(() => writingIn(theirs).inputValue()).toBe('Half a thought')
  await theirs.goBack()
})

test('a topic appears for the others, and whoever is in it when it is deleted stands in the list', async () => {
  const [mine, theirs] = pages
  await row(mine, 'New topic').click()
  await mine.keyboard.type('Boats')
  await mine.keyboard.press('Enter')
  await row(theirs, 'Boats').click({ timeout: 3000 })
  await writingIn(theirs).waitFor()
  await expect.poll(() => writingIn(mine).evaluate(input => input === document.activeElement)).toBe(true)

  const remove = async () => {
    await mine.getByRole('button', { name: 'More' }).click()
    await mine.getByRole('menuitem', { name: 'Delete topic' }).click()
    await mine.getByRole('button', { name: 'Delete topic' }).click()
  }
  await mine.route('**/rpc/delete_topic', route =>
    route.fulfill({ status: 400, json: { message: 'not_admin' } }),
  )
  await remove()
  await mine.getByText('Could not change the topic').waitFor()
  await mine.keyboard.press('Escape')
  expect(await writingIn(mine).count()).toBe(1)

  await mine.unroute('**/rpc/delete_topic')
  await remove()
  await theirs.getByText('This topic was deleted.').waitFor()
  await theirs.keyboard.press('Escape')
  for (const page of pages) {
    await row(page, 'New topic').waitFor()
    expect(await row(page, 'Boats').count()).toBe(0)
  }
  expect(await mine.getByText('This topic was deleted.').count()).toBe(0)
})

test('who writes in a group when it gets its first topic goes on writing in the general one', async () => {
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Cooks', p_member_ids: [bob.id] }))
  await good(ann.db.from('messages').insert({ conversation_id: id, sender_id: ann.id, body: 'Hi' }).select())
  const page = await openOnline(server, bob, { path: `/chat/${id}` })
  await page.getByRole('button', { name: 'Say hi to the group' }).waitFor()
  await writingIn(page).fill('Half a recipe')
  await good(ann.db.rpc('create_topic', { p_conversation: id, p_title: 'Soups' }))
  await row(page, 'Soups').waitFor()
  await row(page, 'General').click()
  await expect.poll(() => writingIn(page).inputValue()).toBe('Half a recipe')
})
