/*
 * Tests that messages deleted by their author or hidden by me leave both copies of a chat, the one
 * in memory and the one in storage, while only the list of conversations is being watched. Both
 * copies are filled by hand first, then the changes are made on the server and have to arrive
 * live.
 */
import { expect, it, vi } from 'vitest'
import { readChat, writeChat } from '@/lib/messenger/cache/chats'
import { CHAT_CACHE, remember } from '@/lib/messenger/open-chats'
import { good, until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()

it('takes what was deleted or hidden out of the copies of a chat that nobody has open', async () => {
  const stored = new Map<string, string>()
  // A map in place of the browser's storage lets the test search the raw text at the end.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  })
  const { ann, bob, chat } = here
  for (const body of ['one', 'two', 'three', 'four', 'five'])
    await good(bob.db.from('messages').insert({ conversation_id: chat, body }).select('id'))
  const messages = await ann.api.listMessages(chat)
  const entry = { messages, conversation: null }
  remember(chat, entry)
  writeChat(chat, entry)
  // The copy in storage may not be there at once, and a change that came earlier would have
  // nothing to clean.
  await until(() => readChat(chat) !== null)
  const stop = ann.api.watchConversations(() => {})
  // The changes below are told only once, so the channel has to be open first.
  await listening(ann)

  const [, two, , four, five] = messages
  // Two ways to go: 'two' and 'five' are deleted for everyone by bob, 'four' is hidden for ann
  // alone.
  for (const { id } of [two!, five!]) await bob.api.deleteMessage(id)
  await ann.api.hideMessages([four!.id])
  const kept = () =>
    [CHAT_CACHE.get(chat), readChat(chat)].map(each => each?.messages.map(({ body }) => body))
  await until(() => kept().every(bodies => bodies?.length === 2))
  expect(kept()).toEqual([
    ['one', 'three'],
    ['one', 'three'],
  ])
  // Looks through everything stored, under whatever key, so no text may survive outside the chat's
  // own copy either.
  expect([...stored.values()].filter(text => /two|four|five/.test(text))).toEqual([])
  stop()
})
