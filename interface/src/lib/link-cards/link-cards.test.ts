/*
 * Checks the cache of link previews with a fake clock, a fake `localStorage` and an API whose
 * answers each test chooses. Cards are held in memory and reach storage a little later, so the
 * tests move the clock before they look there.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { accountScope, nameAccount, passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import { forgetLinkCards, knownLinkCard, loadLinkCard, savedLinkCard, saveLinkCard } from './link-cards'

const KEY = 'velmo.cache.link-cards.v1'
const DAY = 24 * 60 * 60 * 1000
const LINK = 'https://example.com/a'
const kept = new Map<string, string>()

const apiWith = (linkPreview: MessengerApi['linkPreview']): MessengerApi => ({
  ...notReady,
  mode: 'online',
  linkPreview: vi.fn(linkPreview),
})

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  forgetLinkCards()
})
afterEach(() => vi.useRealTimers())

it('asks once for twenty bubbles, and not at all in the next week', async () => {
  const api = apiWith(async url => ({ url, title: 'A page' }))
  // All twenty calls start before the first answer is there, so a single request means that they
  // share the one under way.
  const answers = await Promise.all(Array.from({ length: 20 }, () => loadLinkCard(api, LINK)))
  expect(new Set(answers.map(card => card?.title))).toEqual(new Set(['A page']))
  expect(api.linkPreview).toHaveBeenCalledOnce()

  vi.advanceTimersByTime(1500)
  const stored = kept.get(KEY)!
  // As after a start.
  forgetLinkCards()
  kept.set(KEY, stored)
  // The clock stands half a second short of seven days after the card came; the next step takes it
  // past them.
  vi.advanceTimersByTime(7 * DAY - 2000)
  expect(knownLinkCard(LINK)?.title).toBe('A page')
  vi.advanceTimersByTime(2001)
  expect(savedLinkCard(LINK)).toBeUndefined()
})

it('remembers for this page alone that a link has no preview', async () => {
  const api = apiWith(async () => {
    throw new Error('offline')
  })
  expect(await loadLinkCard(api, LINK)).toBeNull()
  expect(await loadLinkCard(api, LINK)).toBeNull()
  vi.advanceTimersByTime(1500)
  // The second null comes from memory, without another request, and the failure is never written
  // to storage.
  expect([vi.mocked(api.linkPreview).mock.calls.length, kept.has(KEY)]).toEqual([1, false])
})

it('keeps the hundred newest', () => {
  for (let n = 0; n < 120; n++) saveLinkCard(`${LINK}${n}`, { url: LINK })
  // Saving number 20 again makes it the newest. Of 120 links the oldest twenty, 0 to 19, drop out,
  // which leaves 21 to 119 and then 20.
  saveLinkCard(`${LINK}20`, { url: LINK })
  vi.advanceTimersByTime(1500)
  const stored = Object.keys(JSON.parse(kept.get(KEY)!))
  expect([stored.length, stored[0], stored.at(-1)]).toEqual([100, `${LINK}21`, `${LINK}20`])
})

it('leaves nothing of one account to the next', async () => {
  // The test holds back the answer, so that the account can change while the request is under way.
  let answer = (_title: string) => {}
  const api = apiWith(url => new Promise(done => (answer = title => done({ url, title }))))
  nameAccount(api, 'anna')
  saveLinkCard('https://example.com/b', { url: LINK })
  const card = loadLinkCard(api, LINK)
  passArea('boris')
  answer('Anna’s page')
  // Whoever asked still gets the card, but it must not enter memory or storage, which belong to
  // the next account by now.
  expect((await card)?.title).toBe('Anna’s page')
  vi.advanceTimersByTime(5000)
  expect([knownLinkCard(LINK), kept.has(KEY), accountScope(api)()]).toEqual([undefined, false, false])
})
