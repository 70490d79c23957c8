import { beforeEach, expect, it, vi } from 'vitest'
import type { ImportRow } from '@/lib/chat-import/records'
import { createLocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const SPACE = 2_000_000
let kept: Map<string, string>
beforeEach(() => {
  kept = new Map()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, text: string) {
      // The key being written is left out of the sum, so overwriting counts only its new text.
      const others = [...kept].filter(([name]) => name !== key)
      if (others.reduce((sum, [, value]) => sum + value.length, text.length) > SPACE) throw new Error('Full')
      kept.set(key, text)
    },
    removeItem: (key: string) => kept.delete(key),
  })
})

it('takes no more than the page keeps, and leaves room for what is written next', async () => {
  const api = createLocalApi(me)
  const chat = (await api.listConversations()).find(({ kind }) => kind === 'dm')!.id
  const rows = (from: number) =>
    Array.from({ length: 200 }, (_, n): ImportRow => {
      const at = new Date(Date.UTC(2019, 0, 1, 0, from + n)).toISOString()
      return { key: `k${from + n}`, at, author: 'Anna', mine: false, body: 'Words '.repeat(20) }
    })
  let count = 0
  const bring = async () => {
    // The count grows only after a batch has gone in, so when one is refused it holds the number
    // of that batch's first row.
    for (; ; count += 200) await api.importMessages(chat, 'whatsapp', rows(count))
  }
  await expect(bring()).rejects.toThrow('import_no_room')
  // Batches are of 200, so at least 1200 rows must have fitted.
  expect(count).toBeGreaterThan(1000)
  await api.sendMessage(chat, 'Later')
  api.dispose()

  const again = createLocalApi(me)
  // The last row that was accepted is known and the next one isn't: a refused batch leaves not
  // even its first row behind.
  expect(await again.importKnownKeys(chat, ['k0', `k${count - 1}`, `k${count}`])).toEqual([
    'k0',
    `k${count - 1}`,
  ])
  // Imported rows are dated 2019, so the message sent now comes last.
  expect((await again.listMessages(chat)).at(-1)?.body).toBe('Later')
  again.dispose()
})

it('keeps the author of what is forwarded and found', async () => {
  const api = createLocalApi(me)
  const { id: chat, title } = (await api.listConversations()).find(({ kind }) => kind === 'dm')!
  const { id: group } = await api.createGroup('Lake', [])
  const row = (key: string, author: string): ImportRow => ({
    key,
    at: '2019-01-01T00:00:00.000Z',
    author,
    mine: false,
    body: `Owls ${key}`,
  })
  await api.importMessages(chat, 'whatsapp', [row('one', 'A. of old')])
  await api.importMessages(group, 'whatsapp', [row('two', 'Vera')])
  const saved = await api.savedChat()
  // In a direct chat the other person's title replaces the imported author, while a group keeps
  // the name from the import.
  for (const [where, name] of [
    [chat, title],
    [group, 'Vera'],
  ] as const) {
    const [message] = await api.listMessages(where)
    const copy = await api.forwardMessage(message!, saved)
    // A copy of a copy must still name the first author, not me who forwarded it.
    const again = await api.forwardMessage(copy, saved)
    expect([copy.forwardedName, again.forwardedName]).toEqual([name, name])
    const hit = (await api.searchMessages('owls')).find(({ id }) => id === message!.id)
    expect(hit).toMatchObject({ mine: false, authorName: name.split(' ')[0] })
  }
  api.dispose()
})
