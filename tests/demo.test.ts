/*
 * Sends a message in the demo, waits through the typing sign for the answer, then reloads to see
 * that both were kept.
 */
import { afterAll, expect, test } from 'vitest'
import { closeApp, openApp } from './support/app'

afterAll(closeApp)

test('one writes to somebody, sees them typing, gets an answer, and finds it all again', async () => {
  const page = await openApp({ path: '/chats', width: 600 })
  await page.getByText('Айгерим Омарова').click()
  await page.getByPlaceholder('Message').fill('Уже иду')
  await page.keyboard.press('Enter')
  const typing = page.getByRole('main').getByRole('status').filter({ hasText: 'typing' })
  await typing.getByText('Айгерим').waitFor()
  // Counted from 0, so this is the fifth message; the one just sent stands before it, as the last
  // check shows.
  const answer = page.locator('article').nth(4)
  await answer.waitFor()
  const words = await answer.innerText()
  expect(await typing.count()).toBe(0)

  await page.reload()
  await answer.waitFor()
  const last = (await page.locator('article').allInnerTexts()).slice(-2)
  expect(last).toEqual([expect.stringContaining('Уже иду'), words])
  expect(page.errors).toEqual([])
})
