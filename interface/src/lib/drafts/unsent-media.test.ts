// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, it, vi } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'

let read = async () => new Response('photo')
vi.mock('@/lib/net/request', () => ({ request: () => read() }))

async function nextPage() {
  // The modules forget their copies, while the database stays, as after a reload.
  vi.resetModules()
  const { passArea } = await import('@/lib/messenger/account-scope')
  passArea('photographer')
  return { ...(await import('./unsent-media')), ...(await import('./media-copies')) }
}

it('keeps a photo that is sent again until its new copy is written, and then once', async () => {
  URL.createObjectURL = () => 'blob:b'
  const media = (id: string) => ({
    chatKey: 'c',
    message: { id, attachments: [{ kind: 'image', url: 'blob:a' }] } as MessageView,
    upload: { photo: { uri: 'blob:a', mime: 'image/jpeg' } },
  })
  // Each call opens a new page, so it sees what is in the database and not what `page` remembers.
  const left = async () => (await (await nextPage()).readUnsentMedia()).map(({ message }) => message.id)
  const page = await nextPage()
  page.keepUnsentMedia(media('draft-1'))
  await expect.poll(left).toEqual(['draft-1'])

  let go = (_: Response) => {}
  read = () =>
    new Promise(done => {
      // Holds the answer back, so the copy for draft-2 can't be written until the test lets it.
      go = done
    })
  // Passed on before draft-1 is forgotten, or forgetting would delete the only copy written so
  // far.
  const copy = page.passOnCopy('draft-1')
  page.forgetUnsentMedia('draft-1')
  page.keepUnsentMedia(media('draft-2'), copy)
  // Time enough for a deletion that comes too early to show.
  await new Promise(done => setTimeout(done, 50))
  expect(await left()).toEqual(['draft-1'])
  go(new Response('photo'))
  await expect.poll(left).toEqual(['draft-2'])
  page.forgetUnsentMedia('draft-2')
  await expect.poll(left).toEqual([])
})
