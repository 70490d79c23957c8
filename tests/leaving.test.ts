/*
 * Fills a field on each of four screens, cancels the app's question about leaving and finds the
 * words still there, then reloads to see the browser ask as well.
 */
import { afterAll, afterEach, expect, test } from 'vitest'
import { closeApp, closePages, openApp } from './support/app'

afterEach(closePages)
afterAll(closeApp)

test.each([
  ['/profile', 'About'],
  ['/badge', 'Proof link'],
  ['/bots', 'Name'],
  ['/new-channel', 'Description'],
])('who leaves %s with words in its fields is asked first, also by the browser', async (path, name) => {
  const page = await openApp({ path })
  const field = page.getByRole('textbox', { name }).first()
  await field.fill('Likes long walks')
  await page
    .getByRole('button', { name: /^(Back|Close|Cancel)$/ })
    .first()
    .click()
  const question = page.getByRole('dialog', { name: 'Leave without saving?' })
  await question.getByRole('button', { name: 'Cancel' }).last().click()
  expect(await field.inputValue()).toBe('Likes long walks')
  // The wait is set up before the reload and the reload is awaited last, because it can't finish
  // until the dialog has been accepted.
  const asked = page.waitForEvent('dialog')
  const reload = page.reload()
  const dialog = await asked
  expect(dialog.type()).toBe('beforeunload')
  await dialog.accept()
  await reload
})
