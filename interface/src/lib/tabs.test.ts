/*
 * Checks which tabs come out of what storage holds at load, and what is written back. The module
 * under test reads storage while it is being imported, so `kept` must be filled first and the
 * import must come afterwards, fresh for each case. A fake `localStorage` over that map makes the
 * writes visible.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const kept = new Map<string, string>()

beforeEach(() => {
  vi.resetModules()
  kept.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  })
})

const ORDER = 'velmo.tabs.order'

// The second case loses its repeat and the unknown `mail`, then gains the two locked tabs. Only
// the last case writes: it has no order yet, so its switches are turned into one.
test.each<[Record<string, string>, string, string | undefined]>([
  [{}, 'people calls chats browse settings', undefined],
  [{ [ORDER]: '["calls","space","calls","mail"]' }, 'chats calls space settings', 'as it was'],
  [{ [ORDER]: '["settings","people"]' }, 'chats settings people', 'as it was'],
  [{ [ORDER]: '{"space":true}' }, 'chats settings', 'as it was'],
  [{ [ORDER]: '["spa', 'velmo.tabs': 'null' }, 'people calls chats browse settings', 'as it was'],
  [
    { 'velmo.tabs': '{"browse":false,"space":true}' },
    'people calls chats space settings',
    '["people","calls","chats","space","settings"]',
  ],
])('%j starts with %s', async (found, list, stored) => {
  for (const [key, text] of Object.entries(found)) kept.set(key, text)
  const { getTabs } = await import('./tabs')
  expect(getTabs().join(' ')).toBe(list)
  expect(kept.get(ORDER)).toBe(stored === 'as it was' ? found[ORDER] : stored)
})

test('chats and settings stay, and a reset is stored', async () => {
  const { getTabs, resetTabs, setTabs } = await import('./tabs')
  setTabs(['space'])
  expect(getTabs()).toEqual(['chats', 'space', 'settings'])
  resetTabs()
  expect(kept.get(ORDER)).toBe('["people","calls","chats","browse","settings"]')
})
