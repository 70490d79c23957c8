// @vitest-environment jsdom
import { act } from 'react'
import { expect, it, vi } from 'vitest'
import type { MessagesApi } from '@/lib/messenger/areas/messages'
import { notReady } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { openHook } from '@/providers/messenger/testing'
import { useSharedMedia } from './reading'

/**
 * Neither page size is below the 60 that the reader takes for a whole page, so a full page here is
 * not mistaken for the beginning of the chat.
 */
const NEWEST = 60
const FURTHER = 100

/** A chat of 300 messages; each tenth has a link. */
function openChat() {
  // Times run from 1000 to 1299. They are compared as text, which matches their order as numbers
  // because they have the same length.
  const messages = Array.from({ length: 300 }, (_, n) => ({
    id: `${n}`,
    body: n % 10 ? 'Hi' : `example.org/${n}`,
    createdAt: `${1000 + n}`,
  })) as MessageView[]
  // Pages are oldest first, as the reader expects, and leave out the message at the time given as
  // before.
  const listMessages = vi.fn<MessagesApi['listMessages']>(async (_, { before } = {}) =>
    before ? messages.filter(({ createdAt }) => createdAt < before).slice(-FURTHER) : messages.slice(-NEWEST),
  )
  // Keeps the arguments of the last watch so that a test can play the server: 1 brings a message,
  // 2 a change, and 5 tells of a lost connection or an import.
  let live: Parameters<MessagesApi['watchMessages']>
  const watchMessages: MessagesApi['watchMessages'] = (...heard) => {
    live = heard
    return () => {}
  }
  const api = { ...notReady, listMessages, watchMessages }
  return { api, messages, listMessages, live: () => live }
}

it('reads each page once for two views, and goes on after a failure where it stopped', async () => {
  const { api, listMessages } = openChat()
  // The first view starts a pass of 2 pages. The second finds the reading under way, so its own 4
  // pages are not asked for, and two calls remain.
  const view = await openHook(api, () => [useSharedMedia('chat', 2), useSharedMedia('chat')] as const)
  const [section, screen] = view.now()
  expect(listMessages).toHaveBeenCalledTimes(2)
  expect(screen).toMatchObject({ busy: false, done: false, found: section.found })
  // Pages of 60 and 100 reach back from message 299 to 140, which holds the links 290 down to 140,
  // 16 in all.
  expect(section.found.map(({ message }) => message.id)).toEqual(
    Array.from({ length: 16 }, (_, n) => `${290 - 10 * n}`),
  )

  // Fails just the next call. The cursor moves after an answer has come, so it stays at 1140.
  listMessages.mockRejectedValueOnce(new Error('Failed to fetch'))
  await act(async () => screen.dig())
  expect(view.now()[0]).toMatchObject({ busy: false, done: false, error: expect.any(Error) })
  expect(view.now()[0].found).toHaveLength(16)

  // Both views ask at once, and the first wins with its 2 pages: messages 40 to 139, then the last
  // 40. Being shorter than a whole page, the latter ends the reading.
  await act(async () => {
    section.dig()
    screen.dig()
  })
  expect(view.now()[1]).toMatchObject({ done: true, error: null })
  expect(view.now()[1].found).toHaveLength(30)
  const asked = listMessages.mock.calls.map(([, query]) => query?.before)
  // 1140 stands twice: once for the call that failed and once for the repeat that succeeded.
  expect(asked).toEqual([undefined, '1240', '1140', '1140', '1040'])
  await view.close()
})

it('shows what is shared and deleted meanwhile', async () => {
  const { api, live } = openChat()
  const view = await openHook(api, () => useSharedMedia('chat'))
  const [, insert, update] = live()
  // The new link goes to the front, and the deleted 290 takes its item with it, so 280 comes
  // second.
  await act(async () => {
    insert({ id: 'new', body: 'example.org', createdAt: '2000' } as MessageView)
    update?.({ id: '290', body: '', editedAt: null, deleted: true })
  })
  expect(
    view
      .now()
      .found.slice(0, 2)
      .map(({ message }) => message.id),
  ).toEqual(['new', '280'])
  await view.close()
})

it('makes up for what a lost connection kept back', async () => {
  const { api, messages, live } = openChat()
  const view = await openHook(api, () => useSharedMedia('chat', 1))
  // A deletion that no live change reports: catching up has to replace the stretch it reads, not
  // just add to it.
  messages.splice(290, 1)
  // Seventy messages are more than the newest page holds, so catching up needs a second one. Links
  // are in number 0 and number 69, the two ends of the gap.
  const missed = Array.from({ length: 70 }, (_, n) => ({
    id: `late ${n}`,
    body: n % 69 ? 'Hi' : 'example.org',
    createdAt: `${2000 + n}`,
  }))
  messages.push(...(missed as MessageView[]))
  await act(async () => live()[5]?.())
  // The second page takes the last 10 late messages and 90 older ones, back to 209. The view had
  // read to 240, so the links 230, 220 and 210 are gained on the way.
  expect(view.now().found.map(({ message }) => message.id)).toEqual([
    'late 69',
    'late 0',
    ...['280', '270', '260', '250', '240', '230', '220', '210'],
  ])
  // Leaves one message. The short page shows that the chat begins there, so whatever was found
  // earlier has to go.
  messages.splice(0, messages.length - 1)
  await act(async () => live()[5]?.())
  expect(view.now().found.map(({ message }) => message.id)).toEqual(['late 69'])
  await view.close()
})

it('shows what an import has brought, between and before what was read', async () => {
  const { api, messages, live } = openChat()
  const view = await openHook(api, () => useSharedMedia('chat', 1))
  const old = (id: string, createdAt: string) => ({ id, body: 'example.org', createdAt }) as MessageView
  // As text, 1244+ sorts between 1244 and 1245, so this message lies within the page already read,
  // while 0900 below comes before the chat's former beginning.
  messages.splice(245, 0, old('between', '1244+'))
  messages.unshift(old('before', '0900'))
  // Reading anew starts at the newest message and needs two pages to get back to 1240, ending at
  // 1141.
  await act(async () => live()[5]?.('imported'))
  const found = () => view.now().found.map(({ message }) => message.id)
  expect(found().slice(0, 7)).toEqual(['290', '280', '270', '260', '250', 'between', '240'])
  // Two passes of one page finish the chat: 100 messages, then the last 42. The 30 links and the 2
  // imported ones make 32.
  await act(async () => view.now().dig())
  await act(async () => view.now().dig())
  expect([found().length, found().at(-1), view.now().done]).toEqual([32, 'before', true])
  await view.close()
})

it.each([undefined, 'imported'] as const)('shows what was missed in a chat that was empty: %s', async why => {
  const { api, messages, live } = openChat()
  // Empties the array the fake api reads from before the view opens, so the first page is empty:
  // the chat counts as read to its beginning although there is no cursor. Both ways of catching up
  // must still work from there.
  messages.length = 0
  const view = await openHook(api, () => useSharedMedia('chat'))
  messages.push({ id: 'first', body: 'example.org', createdAt: '0900' } as MessageView)
  await act(async () => live()[5]?.(why))
  expect(view.now().found).toHaveLength(1)
  await view.close()
})
