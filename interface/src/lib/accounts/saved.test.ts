/*
 * Tests the list of saved accounts and the handing over of the page's storage between accounts,
 * against a localStorage made of a Map with a settable size. The limit shows what survives when
 * the storage is full. The modules are imported inside each test, after the stub is in place and
 * the module cache is empty, so no test sees the state of another.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const page = new Map<string, string>()
let room: number

const length = () => [...page].reduce((sum, [key, text]) => sum + key.length + text.length, 0)

beforeEach(() => {
  page.clear()
  room = Number.POSITIVE_INFINITY
  vi.resetModules()
  vi.stubGlobal('localStorage', {
    get length() {
      return page.size
    },
    key: (at: number) => [...page.keys()][at] ?? null,
    getItem: (key: string) => page.get(key) ?? null,
    setItem(key: string, text: string) {
      // An overwritten key counts with its old text as well. The tests' own page.set calls pass by
      // this limit.
      if (length() + key.length + text.length > room) throw new DOMException('full', 'QuotaExceededError')
      page.set(key, text)
    },
    removeItem: (key: string) => page.delete(key),
  })
})

const face = (id: string) => ({ id, velmoId: id, displayName: id, avatarColor: '#123456' })
const keys = (token: string) => ({ access_token: `a-${token}`, refresh_token: token })

test('the newest three are kept; whoever falls out takes their parked words along', async () => {
  const { findAccount, listAccounts, refreshAccountProfile, rememberAccount } = await import('./saved')
  // Only "ann" counts as an account: "old" has no refresh token, and null is no object.
  page.set('velmo.accounts.v1', '[{"id":"old"},null,{"id":"ann","refreshToken":"1"}]')
  page.set('velmo.park.ann:velmo.draft.x', 'words')
  page.set('velmo.unsent.ann.1', '{}')
  // Without a refresh token nothing is saved, so the list stays as it was.
  await rememberAccount(face('nobody'), { access_token: 'a' })
  expect((await listAccounts()).map(({ id }) => id)).toEqual(['ann'])
  // The four calls start together but change the list in turn. The second "bob" replaces the first
  // and moves to the front; "kim" then makes four, and "ann" is cut off at the end with her parked
  // draft and unsent text.
  await Promise.all(['bob', 'eve', 'bob', 'kim'].map((id, n) => rememberAccount(face(id), keys(`${id}${n}`))))
  expect((await listAccounts()).map(({ refreshToken }) => refreshToken)).toEqual(['kim3', 'bob2', 'eve1'])
  expect([...page.keys()].filter(key => key.includes('ann'))).toEqual([])
  expect(await refreshAccountProfile({ ...face('bob'), displayName: 'Bob' })).toBe(true)
  expect(await refreshAccountProfile(face('ann'))).toBe(false)
  expect(await findAccount('bob')).toMatchObject({ displayName: 'Bob', refreshToken: 'bob2' })
})

test('each account finds its list, drafts and notes as it left them, also in a full storage', async () => {
  const { switchAccountArea } = await import('./areas')
  const { readDraft, writeDraft } = await import('@/lib/drafts/texts')
  const mine = { 'velmo.cache.list': '[1]', 'velmo.person.notes': '{"b":"tall"}', 'velmo.person.names': '{}' }
  for (const [key, text] of Object.entries(mine)) page.set(key, text)
  page.set('velmo.cache.index', '["c"]')
  page.set('velmo.cache.chat.c', 'x'.repeat(2000))
  page.set('kiv.language', 'en')
  writeDraft('c', 'half a thought')
  // Leaves 150 characters free. Parked keys are longer than the plain ones, but the 2000
  // characters of the cached chat are removed before the copies are written.
  room = length() + 150

  switchAccountArea('ann', 'bob')
  expect([...page.keys()].filter(key => !key.startsWith('velmo.park.')).sort()).toEqual([
    'kiv.language',
    'velmo.drafts.stored',
  ])
  expect(readDraft('c')).toBe('')
  writeDraft('c', 'of bob')
  switchAccountArea('bob', 'ann')
  expect(Object.fromEntries(page)).toMatchObject(mine)
  expect(readDraft('c')).toBe('half a thought')
  switchAccountArea('ann', 'bob')
  expect(readDraft('c')).toBe('of bob')
})

test('however little room there is, what was typed comes back', async () => {
  const { switchAccountArea } = await import('./areas')
  const { commitDrafts, readDraft, writeDraft } = await import('@/lib/drafts/texts')
  // Thirty rounds, with 0 to 290 characters to spare. Drafts are parked before the list, so a lack
  // of room should hit the list first, and what doesn't fit is held by the page.
  for (let free = 0; free < 300; free += 10) {
    page.set('velmo.cache.list', `["${'x'.repeat(200)}"]`)
    writeDraft('c', `thought ${free}`)
    // Written out now, so that the draft is already counted when the room is measured.
    commitDrafts()
    room = length() + free
    switchAccountArea('ann', 'bob')
    switchAccountArea('bob', 'ann')
    expect(readDraft('c')).toBe(`thought ${free}`)
    // Lifts the limit, or the next round's draft would have to fit into this one's.
    room = Number.POSITIVE_INFINITY
  }
})
