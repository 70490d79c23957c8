// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'

/** Photos by id, in place of the page's database. */
const kept = new Map<string, string>()
/**
 * Ends the wait of the mocked sweep, so that a test decides when the sweep looks at the photos.
 */
let sweeping: (() => void) | null = null

vi.mock('./kept-photos', () => ({
  async keepPhoto(address: string) {
    // Storing takes a turn, so an album can change while its photos are still on their way.
    await pause()
    // The number is taken after the pause: a, b and c stored into an empty map become id0-a, id1-b
    // and id2-c.
    const id = `id${kept.size}-${address}`
    kept.set(id, address)
    return id
  },
  restorePhoto: async (id: string) => (kept.has(id) ? `restored:${id}` : null),
  async dropPhotos(ids: string[]) {
    for (const id of ids) kept.delete(id)
  },
  async sweepPhotos(needed: () => Set<string>) {
    await new Promise<void>(go => {
      sweeping = go
    })
    // `needed` is asked after the wait, as in the real sweep. That one also spares ids younger
    // than a minute; here nothing but `needed` protects a new photo.
    for (const id of kept.keys()) if (!needed().has(id)) kept.delete(id)
  },
}))

/**
 * A timer, not a bare promise, so promise callbacks that are already due run first.
 */
const pause = () => new Promise(done => setTimeout(done))
async function quiet() {
  for (let i = 0; i < 10; i++) await pause()
}

let texts: typeof import('./texts')
let albums: typeof import('./albums') & typeof import('./album-photos')
let mark: typeof import('./mark')

async function startPage() {
  // Fresh modules start with empty maps, while localStorage and `kept` stay: that is what a reload
  // leaves. Without this, reads would be answered from the memory of the page before.
  vi.resetModules()
  texts = await import('./texts')
  albums = { ...(await import('./albums')), ...(await import('./album-photos')) }
  mark = await import('./mark')
}

beforeEach(async () => {
  // The page of the test before may still be storing photos.
  await quiet()
  // Cleared after the wait, as a photo arriving late would otherwise land in the next test, and
  // before the new page, which must find nothing stored.
  localStorage.clear()
  kept.clear()
  await startPage()
})

const photo = (uri: string) => ({ uri, width: 4, height: 3 })

it('keeps the 30 drafts written last, and stores typing once in 600 ms', () => {
  vi.useFakeTimers()
  const set = vi.spyOn(Storage.prototype, 'setItem')
  // One more than the limit of 30, so c0, written longest ago, has to go.
  for (let i = 0; i < 31; i++) texts.writeDraft(`c${i}`, `text ${i}`)
  vi.advanceTimersByTime(599)
  // 500 ms to collect and 100 ms for a fresh storage make 600. One ms earlier nothing is stored,
  // and c0 is still read from what was typed.
  expect([texts.readDraft('c0'), set.mock.calls.length]).toEqual(['text 0', 0])
  vi.advanceTimersByTime(1)
  expect([texts.readDraft('c0'), texts.readDraft('c1')]).toEqual(['', 'text 1'])
  expect(localStorage.getItem('velmo.draft.c0')).toBeNull()
  texts.writeDraft('c1', '')
  vi.advanceTimersByTime(600)
  expect(localStorage.getItem('velmo.draft.c1')).toBeNull()
  // The index, the albums and the people are listed in any case; of the 30 drafts c1 was just
  // emptied, which leaves 29.
  expect(texts.draftAreaKeys()).toHaveLength(3 + 29)
  vi.useRealTimers()
})

it('lists and puts by a draft that another tab has left out of the index', async () => {
  texts.writeDraft('c', 'here')
  texts.commitDrafts()
  // The index now names only a draft that has no text stored. readIndex adds the keys it finds in
  // the storage itself, which is how c comes back.
  localStorage.setItem('velmo.draft.index', '["elsewhere"]')
  await startPage()
  expect(texts.textDraftKeys()).toContain('c')
  expect(texts.draftAreaKeys()).toContain('velmo.draft.c')
})

it('shows the next account no draft that found no room, when another tab switches', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  texts.writeDraft('c', 'of Ann')
  texts.commitDrafts()
  full.mockRestore()
  // This empties `typed` and `known`, so the text read next comes from `storage`, which still has
  // it although setItem threw.
  texts.reloadDrafts()
  expect(texts.readDraft('c')).toBe('of Ann')
  // The owner's key has changed elsewhere, on which texts.ts lets go of the drafts that `storage`
  // still has.
  window.dispatchEvent(new StorageEvent('storage', { key: 'velmo.cache.owner' }))
  texts.reloadDrafts()
  expect(texts.readDraft('c')).toBe('')
})

it('loses nothing that was typed just before the page is left', async () => {
  texts.writeDraft('c', 'almost')
  // Commits at once, without the 600 ms.
  window.dispatchEvent(new Event('pagehide'))
  await startPage()
  expect(texts.readDraft('c')).toBe('almost')
})

it('has words on their way back when the page is left before they arrive', async () => {
  const { holdText } = await import('./hold-text')
  const { letGo } = holdText('c', 'arrived')
  holdText('c', 'planned')
  letGo()
  texts.writeDraft('c', 'typed since')
  // The listener of texts.ts was added first and stores 'typed since'. Then the hold on 'planned'
  // puts its words before that and commits by itself. 'arrived' was let go, so its listener is
  // gone.
  window.dispatchEvent(new Event('pagehide'))
  await startPage()
  expect(texts.readDraft('c')).toBe('planned\ntyped since')
})

it('marks a chat by its own draft before those of its topics', () => {
  texts.writeDraft('c~general', 'from a topic')
  texts.writeDraft('other~1', 'elsewhere')
  // Topics are found by the prefix `c~`, so `other~1` doesn't count.
  expect(mark.draftOf('c')).toEqual({ text: 'from a topic', photos: 0 })
  texts.writeDraft('c', ' \n  first line \nsecond')
  albums.writeAlbumDraft('c', [photo('a'), photo('b')])
  const video = { ...photo('film'), mime: 'video/mp4', size: 1, durationMs: 1 }
  albums.writeAlbumDraft('c~1', [photo('c'), { ...photo('film'), video }])
  // The chat's own text wins, cut to its first line that isn't blank. Photos are summed over chat
  // and topics: 2 + 1, without the video.
  expect(mark.draftOf('c')).toEqual({ text: 'first line', photos: 3 })
})

it('brings an album back after a restart, and keeps no photo that nobody needs', async () => {
  albums.writeAlbumDraft('c', [photo('a'), photo('b'), photo('c')])
  // The copies of the first list are still on their way here, so b must be dropped although it is
  // no longer in the album when its copy arrives.
  albums.writeAlbumDraft('c', [photo('a'), photo('c')])
  await quiet()
  expect([...kept.values()]).toEqual(['a', 'c'])

  await startPage()
  // The count is there at once from the stored list, but the photos have no addresses until the
  // album is loaded.
  expect([albums.albumDraftCount('c'), albums.readAlbumDraft('c')]).toEqual([2, []])
  const album = await albums.loadAlbumDraft('c')
  expect(album.map(({ uri }) => uri)).toEqual([...kept.keys()].map(id => `restored:${id}`))
  albums.writeAlbumDraft('c', [...album].reverse())
  albums.writeAlbumDraft('c', [])
  await quiet()
  expect([kept.size, localStorage.getItem(albums.ALBUM_DRAFTS_KEY)]).toEqual([0, null])
})

it('keeps photos on their way until they have arrived, beside those picked since', async () => {
  const album = [photo('a'), photo('b')]
  albums.writeAlbumDraft('c', album)
  albums.writeAlbumDraft('c', [])
  // Called in the same turn in which the album was emptied, before any copy could be dropped.
  const keepWaiting = albums.holdPhotos('c', album)
  await quiet()
  expect([albums.albumDraftCount('c'), [...kept.values()]]).toEqual([0, ['a', 'b']])
  // Only b is still to be kept, so a may go.
  keepWaiting([album[1]!])
  albums.writeAlbumDraft('c', [photo('new')])
  await quiet()
  expect([...kept.values()].sort()).toEqual(['b', 'new'])

  const before = [...kept.keys()]
  await startPage()
  // Both sides are sorted, which leaves open whether b or the new photo comes first.
  expect((await albums.loadAlbumDraft('c')).map(({ uri }) => uri).sort()).toEqual(
    before.map(id => `restored:${id}`).sort(),
  )
})

it('sweeps what a crash left, but neither new photos nor those of another account', async () => {
  kept.set('lost', 'x').set('parked', 'y')
  // Another account's list, put by under its own prefix: the photos it names count as needed too.
  const parked = JSON.stringify({ c: [{ id: 'parked', width: 1, height: 1 }] })
  localStorage.setItem(`velmo.park.other:${albums.ALBUM_DRAFTS_KEY}`, parked)
  await albums.loadAlbumDraft('c')
  albums.writeAlbumDraft('c', [photo('new')])
  await quiet()
  // Only now does the sweep ask what is needed, after 'new' has been stored. Of the three photos
  // just 'lost' is named by no list.
  sweeping?.()
  await quiet()
  expect([...kept.values()].sort()).toEqual(['new', 'y'])
})

it('takes the photos of accounts at rest along when all are signed out', async () => {
  kept.set('parked', 'y')
  const parked = JSON.stringify({ c: [{ id: 'parked', width: 1, height: 1 }] })
  // Nothing but this list names the photo; no album in memory does.
  localStorage.setItem(`velmo.park.other:${albums.ALBUM_DRAFTS_KEY}`, parked)
  localStorage.setItem('velmo.accounts.ids', '["other"]')
  await (await import('@/lib/accounts/saved')).forgetAccounts()
  await quiet()
  expect(kept.size).toBe(0)
})

it('puts by what was typed while another tab gave the storage to the next account', async () => {
  const { passArea } = await import('@/lib/messenger/account-scope')
  passArea('ann')
  // ann has to be among the saved accounts, or putBy would drop the text instead of storing it for
  // her.
  localStorage.setItem('velmo.accounts.ids', '["ann","bob"]')
  texts.writeDraft('c', 'mine')
  // Setting it here fires no storage event in this window, so commitDrafts has to notice the
  // change of owner by itself.
  localStorage.setItem('velmo.cache.owner', 'bob')
  texts.commitDrafts()
  expect(localStorage.getItem('velmo.draft.c')).toBeNull()
  expect(localStorage.getItem('velmo.park.ann:velmo.draft.c')).toBe('mine')
})

it('leaves nothing of an account behind for the next one', async () => {
  const { passArea } = await import('@/lib/messenger/account-scope')
  passArea('a')
  texts.writeDraft('c', 'mine')
  albums.writeAlbumDraft('c', [photo('a')])
  // Leaving the account clears the typed text before its timer is due, while the photo's copy is
  // still being stored.
  passArea('b')
  await quiet()
  // With nothing typed it returns early and writes not even an empty index, so the storage stays
  // at 0 entries.
  texts.commitDrafts()
  expect([localStorage.length, kept.size, mark.draftOf('c').text]).toEqual([0, 0, ''])
})
