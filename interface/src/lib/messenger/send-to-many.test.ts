/*
 * Plays a send to three chats that breaks off midway and is then resumed with the same `sent` map,
 * which remembers the id of each text.
 */
import { expect, it } from 'vitest'
import type { MessengerApi } from './api'
import type { MessageView } from './records/message'
import { hasArrived, type SentTexts, sendToMany } from './send-to-many'

it('goes on where it failed: no chat gets a text twice, also when only the answer was lost', async () => {
  const chats: Record<string, Map<string, string>> = { a: new Map(), b: new Map(), c: new Map() }
  let lost = ''
  const api = {
    async sendMessage(chat, body, _reply, _topic, _quote, _effect, id) {
      // Stored before the error is thrown: the text has arrived, though the sender sees a failure.
      chats[chat]!.set(id!, body)
      if (`${chat} ${body}` === lost) throw new TypeError('Failed to fetch')
      return {} as MessageView
    },
  } as Partial<MessengerApi> as MessengerApi
  const sent: SentTexts = new Map()
  const send = (...ids: string[]) =>
    sendToMany(
      api,
      ['Look', 'link'],
      ids.map(id => ({ id })),
      sent,
    )

  lost = 'b link'
  await expect(send('a', 'b', 'c')).rejects.toThrow()
  const lacking = ['a', 'b', 'c'].filter(id => !hasArrived(sent, id, 'link'))
  // b lacks its answer, and c was never reached.
  expect(lacking).toEqual(['b', 'c'])
  lost = ''
  await send(...lacking)
  // The maps are keyed by message id, so a repeat under a new id would show up as a third entry.
  for (const chat of Object.values(chats)) expect([...chat.values()]).toEqual(['Look', 'link'])
})
