/*
 * Measures how long a letter takes to appear in an open chat, first in peace and then while the
 * other member floods it with changes. Both runs type the same text into the same page, against a
 * test server with two people and 50 messages.
 */
import { build } from '../../scripts/ensure.mjs'
import { attack } from '../../server/bench/attack'
import { good, startTestServer } from '../../server/testing'
import { closeApp } from '../../tests/support/app'
import { openOnline } from '../../tests/support/online'
import { writingIn } from '../../tests/support/open-chat'
import { timeKeys } from './keys'

const TEXT = 'Can I still write while you do that? '

/** Somebody writes while the other person edits and reacts as fast as their script can. */
export default async function measure() {
  build('--mode', 'online')
  const server = await startTestServer()
  try {
    const [ann, eve] = await Promise.all([server.join('annie'), server.join('evelyn')])
    const conversation_id = await good(ann.db.rpc('open_dm', { p_other: eve.id }))
    // Lets all 50 messages in at once; the limit on changes is set separately, before the attack.
    await server.limit('messages', 10_000)
    const rows = Array.from({ length: 50 }, (_, n) => ({ conversation_id, body: `Message ${n}` }))
    const messages = (await good(eve.db.from('messages').insert(rows).select('id'))).map(({ id }) => id)
    await server.limit('changes', 60)

    const page = await openOnline(server, ann, { path: `/chat/${conversation_id}` })
    await page.getByText('Message 0').first().waitFor()
    await writingIn(page).click()
    const alone = await timeKeys(page, TEXT, 50)
    // Not awaited yet, so that the typing falls into the attack. It is awaited after the
    // measurement, before the server closes.
    const attacked = attack(server, 'changes', eve, messages)
    const times = await timeKeys(page, TEXT, 50)
    await attacked
    return [
      { name: 'from a key to its letter, the slowest alone', value: alone.at(-1)!, unit: 'ms' },
      { name: 'beside hundreds of edits and reactions', value: times.at(-1)!, unit: 'ms' },
    ]
  } finally {
    // The page goes first, while its server still answers.
    await closeApp()
    await server.close()
  }
}
