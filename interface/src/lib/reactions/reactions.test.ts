/*
 * Checks what the reaction settings make of stored text, valid or not, and what they write back.
 * Each test calls `start`, which fills a fake `localStorage` and then imports the module anew, so
 * no setting carries over from the test before.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const kept = new Map<string, string>()

/** As after a start with this in the storage. */
async function start(stored: Record<string, string> = {}) {
  kept.clear()
  for (const [key, text] of Object.entries(stored)) kept.set(`velmo.reactions.${key}`, text)
  // Without this the import would hand back the module already loaded, with the values of the
  // previous test.
  vi.resetModules()
  return import('./reactions')
}

beforeEach(() => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
})

// The first list has only five different entries and falls back as a whole. The second loses the
// empty text and the number, then is cut after six. The third is broken JSON.
it.each([
  ['["a","a","b","c","d","e"]', '👍❤️😂😮😢🔥'],
  ['["a","b","","c",7,"d","e","f","g","h"]', 'abcdef'],
  ['{"quick":', '👍❤️😂😮😢🔥'],
])('stored quick reactions %s', async (quick, read) => {
  expect((await start({ quick })).quickReactions().join('')).toBe(read)
})

it('takes six quick reactions and no fewer, and forgets them', async () => {
  const { quickReactions, setQuickReactions, resetQuickReactions, DEFAULT_QUICK } = await start()
  setQuickReactions(['1', '2', '3', '4', '5', '5'])
  expect(quickReactions()).toBe(DEFAULT_QUICK)
  setQuickReactions(['1', '2', '3', '4', '5', '6'])
  expect(kept.get('velmo.reactions.quick')).toBe('["1","2","3","4","5","6"]')
  resetQuickReactions()
  // The size of 0 shows that the reset removes the key instead of storing the defaults.
  expect([quickReactions(), kept.size]).toEqual([DEFAULT_QUICK, 0])
})

it('keeps the emoji of a double tap that is switched off', async () => {
  const { doubleTapReaction, setDoubleTapReaction } = await start({ double: '{"on":"no","emoji":"🎉"}' })
  // Only a real `false` switches it off, so the text "no" counts as on.
  expect(doubleTapReaction()).toEqual({ on: true, emoji: '🎉' })
  setDoubleTapReaction({ on: false })
  // An empty emoji is refused, and the earlier `on: false` stays.
  setDoubleTapReaction({ emoji: '' })
  expect(doubleTapReaction()).toEqual({ on: false, emoji: '🎉' })
})

it('knows a sticker reaction only with its sticker', async () => {
  expect((await start({ rich: '{"emoji":"👍","sticker":""}' })).richReaction()).toBeNull()
  expect((await start({ rich: '{"emoji":"👍","sticker":"s"}' })).richReaction()?.sticker).toBe('s')
})
