/*
 * Measures how long a typed letter takes to show in a long chat, with a scripted server behind the
 * page. Typing starts only once the last message is on the screen.
 */
import { newPerson } from '../../tests/support/app'
import { writingIn } from '../../tests/support/open-chat'
import { closeScripted, openScripted } from '../../tests/support/scripted'
import { timeKeys } from './keys'

const LETTERS = 200

/** Types into a chat with 500 messages. */
export default async function measure() {
  const context = await newPerson()
  const page = await openScripted(
    server => {
      server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
      for (let i = 0; i < 500; i++) server.write('c', i % 3 ? 'ann' : 'demo-user', `Message ${i}`)
    },
    { path: '/chat/c', context },
  )
  await page.getByText('Message 499').waitFor()
  await writingIn(page).click()
  // `repeat` drops the fraction: 200 / 12 gives 16 sentences, 192 characters.
  const times = await timeKeys(page, 'A sentence. '.repeat(LETTERS / 12))
  await closeScripted()
  // Both indexes count on times in ascending order.
  return [
    { name: 'From a key to its letter on the screen', value: times[times.length >> 1]!, unit: 'ms' },
    { name: 'The slowest of twenty', value: times[Math.floor(times.length * 0.95)]!, unit: 'ms' },
  ]
}
