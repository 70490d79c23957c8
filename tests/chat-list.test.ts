import { afterAll, expect, test } from 'vitest'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

test('somebody writes', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('ann', 'Ann Lee')
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
    },
    { path: '/chats' },
  )
  await page.getByText('Ann Lee').waitFor()
  await page.evaluate(() => window.scripted.write('c', 'ann', 'Hello there'))
  await page.getByText('Hello there').waitFor()
  expect(page.errors).toEqual([])
})
