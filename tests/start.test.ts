import { afterAll, beforeAll, expect, test } from 'vitest'
import { closeApp } from './support/app'
import { buildToWeigh } from './support/start-load'

let built: Awaited<ReturnType<typeof buildToWeigh>>
beforeAll(async () => {
  built = await buildToWeigh()
})
afterAll(async () => {
  await built.close()
  await closeApp()
})

/** In KB gzip. Who passes it loads something later, or drops it: the message names what weighs most. */
const LIMIT = 200

test.each(['en', 'ru'])('the scripts until the chat list is painted stay small (%s)', async language => {
  const { size, largest } = await built.startLoad(language)
  expect(size, `The start loads ${size.toFixed(1)} KB. Largest:\n${largest.join('\n')}\n`).toBeLessThan(LIMIT)
})
