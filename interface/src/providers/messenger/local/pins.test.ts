/*
 * Checks that a chat holds a single pin, that deleting the message clears it, and that watchers
 * hear of each change.
 */
import { expect, it, vi } from 'vitest'
import { createLocalApi } from './api'

const profile = { id: 'demo-user', displayName: 'Me' } as Parameters<typeof createLocalApi>[0]

it('keeps one pin a chat, and loses it with its message', async () => {
  const api = createLocalApi(profile)
  const [chat, other] = await api.listConversations()
  const id = chat!.id
  const first = await api.sendMessage(id, 'First')
  const second = await api.sendMessage(id, 'Second')
  const heard = vi.fn()
  const stop = api.watchPinned(id, heard)
  await api.pinMessage(first.id)
  await api.pinMessage(second.id)
  // An unknown message id changes nothing and does not reach the listener.
  await api.pinMessage('nothing')
  expect(await api.pinnedMessage(id)).toMatchObject({ id: second.id, body: 'Second', type: 'text' })
  // A pin on the chat itself is not found under a topic or in another chat.
  expect([await api.pinnedMessage(id, 'topic'), await api.pinnedMessage(other!.id)]).toEqual([null, null])
  await api.deleteMessage(second.id)
  expect(await api.pinnedMessage(id)).toBeNull()
  expect(heard.mock.calls.flat()).toEqual([first.id, second.id, null])
  stop()
  api.dispose()
})
