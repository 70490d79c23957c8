/*
 * Fills localStorage by ordinary use, once in the demo and once against a scripted server, then
 * restarts the page for each stored key and each kind of damage. A round harms one value and
 * leaves the others whole, so a failure can be put down to a single key. Both tests want the list
 * of failures to be empty.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { openApp } from './support/app'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

const DAMAGE: Record<string, (text: string) => string> = {
  // The first three are valid JSON of an unexpected shape, the last is mostly no JSON at all. A
  // half length is cut down to a whole number: of '{"a":1}', 7 characters, 3.5 becomes 3 and '{"a'
  // is left.
  null: () => 'null',
  '[null]': () => '[null]',
  '{}': () => '{}',
  'half its text': text => text.slice(0, text.length / 2),
}

const stored = (page: Page) => page.evaluate(() => ({ ...localStorage }))

/** Starts the app once with each value damaged in each way; gives those that kept it from showing the chat. */
async function startDamaged(page: Page & { errors: string[] }, chat: string) {
  const whole = await stored(page)
  const chats = page.url()
  const script = await page
    .locator('script[src]')
    .first()
    .evaluate(element => (element as HTMLScriptElement).src)
  const broken: string[] = []
  for (const [key, text] of Object.entries(whole))
    for (const [name, damage] of Object.entries(DAMAGE)) {
      // Away from the app, which would write on its way out.
      await page.goto(script)
      // Clearing first also drops keys that the round before has added. The damaged value stands
      // after the spread and so wins over the whole one.
      await page.evaluate(
        values => {
          localStorage.clear()
          for (const name in values) localStorage.setItem(name, values[name]!)
        },
        { ...whole, [key]: damage(text) },
      )
      // Errors of earlier rounds must not count against this load.
      page.errors.length = 0
      await page.goto(chats)
      const row = page.getByRole('button', { name: chat }).first()
      // A timeout becomes false instead of a throw, so the remaining rounds still run.
      const shown = await row.waitFor().then(
        () => true,
        () => false,
      )
      if (!shown || page.errors.length) broken.push(`${key} as ${name}: ${page.errors[0] ?? 'no chat'}`)
    }
  return { keys: Object.keys(whole), broken }
}

test('the demo starts whatever one of its stored values has become', async () => {
  const page = await openApp({ path: '/chats' })
  await page.getByRole('button', { name: 'Семья' }).first().click()
  await page.keyboard.type('A word to keep')
  await page.getByLabel('New folder').click()
  await page.keyboard.type('Work')
  await page.getByText('All groups').click()
  await page.getByText('Save', { exact: true }).click()
  await page.getByRole('tab', { name: 'Work' }).waitFor()
  const { keys, broken } = await startDamaged(page, 'Семья')
  // Without this the test could pass with the folder never stored, and so never damaged.
  expect(keys).toContain('velmo.demo.folders')
  expect(broken).toEqual([])
})

test('the app starts on its server whatever one of its caches has become', async () => {
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c1', members: ['demo-user', 'ann'], kind: 'dm', title: 'Ann' })
      server.write('c1', 'ann', 'Hello from Ann')
    },
    { path: '/chats' },
  )
  await page.getByText('Hello from Ann').click()
  await page.keyboard.type('A word to keep')
  // Caches are written with some patience.
  await page.waitForFunction(() => localStorage.getItem('velmo.cache.list'))
  expect((await startDamaged(page, 'Ann')).broken).toEqual([])
})
