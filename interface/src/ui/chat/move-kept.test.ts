// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, it, vi } from 'vitest'

vi.mock('@/lib/drafts/kept-photos', () => ({
  keepPhoto: async (address: string) => address,
  restorePhoto: async (id: string) => id,
  dropPhotos: async () => {},
  sweepPhotos: async () => {},
}))

const photo = (uri: string) => ({ uri, width: 4, height: 3 })
const settled = () => new Promise(done => setTimeout(done, 50))

/** Nothing in memory that the page before had. */
async function nextPage() {
  vi.resetModules()
  const { passArea } = await import('@/lib/messenger/account-scope')
  passArea('ann')
  return {
    ...(await import('@/lib/drafts/texts')),
    ...(await import('@/lib/drafts/begun')),
    ...(await import('@/lib/drafts/albums')),
    ...(await import('@/lib/drafts/album-photos')),
    ...(await import('@/lib/drafts/unsent-texts')),
    ...(await import('@/lib/drafts/unsent-media')),
    ...(await import('@/lib/messenger/send-queue')),
    ...(await import('./move-kept')),
  }
}

it('moves all that waits behind what is there, and it is found there after the next start', async () => {
  const [from, to] = ['c~soups', 'c~general']
  const before = await nextPage()
  before.keepBegun(from, () => [{ editing: { id: 'm', body: 'With other words' } }])
  window.dispatchEvent(new Event('pagehide'))
  const page = await nextPage()
  const draft = (id: string) => {
    const message = { id, body: id, senderId: 'me', createdAt: '2026-05-04T10:00:00Z', mine: true } as const
    page.keepUnsent(from, { ...message, status: 'failed', replyToId: null })
    return page.UNSENT.get(id)!.message
  }
  page.writeDraft(to, 'there')
  page.writeDraft(from, 'begun')
  page.writeAlbumDraft(to, [photo('a')])
  page.writeAlbumDraft(from, [photo('b'), photo('c')])
  page.storeUnsentText({ chatKey: from, clientId: '1', message: draft('draft-1') })
  page.storeUnsentText({ chatKey: from, clientId: '2', message: draft('draft-2') })
  const upload = { file: { uri: 'f', name: 'f', mime: 'text/plain', size: 1 } }
  page.keepUnsentMedia({ chatKey: from, message: draft('draft-3'), upload })
  const stop = page.keepInPlace('c', () => to)
  expect(page.unsentOf(to).map(({ id }) => id)).toEqual(['draft-1', 'draft-2', 'draft-3'])
  await settled()
  stop()
  page.commitDrafts()

  const next = await nextPage()
  expect([next.readDraft(from), next.readDraft(to)]).toEqual(['', 'there\nbegun'])
  expect(await next.takeBegun(to, () => true)).toMatchObject({ editing: { body: 'With other words' } })
  expect(next.albumDraftKeys()).toEqual([to])
  expect((await next.loadAlbumDraft(to)).map(({ uri }) => uri)).toEqual(['a', 'b', 'c'])
  const unsent = [...next.readUnsentTexts(), ...(await next.readUnsentMedia())]
  expect(unsent.map(({ chatKey }) => chatKey)).toEqual([to, to, to])
})
