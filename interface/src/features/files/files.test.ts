// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import type { Attachment } from '@/lib/messenger/records/message'
import { fileOf, handFile } from './handed'
import { fileName, isDangerous, mediaName, viewKindOf } from './names'
import { checkLink, saveFile } from './saving'

// Takes back the spies on fetch, on link clicks and on the online state, so no test runs with
// another's answers.
afterEach(() => vi.restoreAllMocks())

/**
 * An attachment with no type and an address without an ending, so each case below gives only what
 * its name should come from.
 */
const file = (part: Partial<Attachment>): Attachment => ({
  kind: 'image',
  url: 'https://e.x/a',
  mime: '',
  ...part,
})
/**
 * Built from local parts, because the names are written in local time too: the expected 09-05-03
 * holds in whatever zone the tests run.
 */
const SENT = new Date(2025, 2, 7, 9, 5, 3).toISOString()

it('warns of what may start a program', () => {
  // Only what follows the last dot counts, without regard to case or outer blanks. "exe" has no
  // dot and so no ending, and "a.tar.gz" counts as gz.
  const names = ['setup.EXE', 'a.tar.gz', 'list.xlsm ', 'exe', 'photo.jpg', 'run.command']
  expect(names.filter(isDangerous)).toEqual(['setup.EXE', 'list.xlsm ', 'run.command'])
})

// The type comes before the address, without its parameters: "image/png; q=1" gives png. With no
// type the address decides, read up to its "?", and place 1 adds " (2)". A name with an ending is
// kept, trimmed, whatever its place. A video note's own name is passed over; its address ends in
// "bin", so the kind gives mp4.
it.each([
  [{ mime: 'image/png; q=1' }, 0, 'Velmo 2025-03-07 09-05-03.png'],
  [{ url: 'https://e.x/a.webp?token=1.2' }, 1, 'Velmo 2025-03-07 09-05-03 (2).webp'],
  [{ kind: 'audio', mime: 'audio/mp4' }, 0, 'Velmo 2025-03-07 09-05-03.m4a'],
  [{ name: ' Bridge.jpeg ' }, 2, 'Bridge.jpeg'],
  [
    { kind: 'video', name: 'velmo-video-note.mp4', url: 'https://e.x/a.bin' },
    0,
    'Velmo 2025-03-07 09-05-03.mp4',
  ],
] as [Partial<Attachment>, number, string][])(
  '%o is saved under a name that one finds again',
  (part, place, name) => expect(mediaName(file(part), SENT, place)).toBe(name),
)

it('names a film that has no name after its message', () =>
  expect(fileName(file({ kind: 'video' }), '3f2a9c1e-1111')).toBe('Velmo 3f2a9c1e.mp4'))

it('takes a link that has run out for a failure, and leaves one without an answer to the browser', async () => {
  // What each click would have opened, noted down instead of followed.
  const pressed: Partial<HTMLAnchorElement>[] = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    pressed.push({ href: this.href, download: this.download, target: this.target })
  })
  const answer = vi.spyOn(globalThis, 'fetch')
  const photo = { url: 'https://e.x/storage/v1/object/sign/a?token=t', name: 'a b.jpg' }

  answer.mockResolvedValue(new Response('', { status: 403 }))
  await expect(saveFile(photo)).rejects.toThrow('HTTP 403')
  await expect(checkLink(photo.url)).rejects.toThrow('HTTP 403')
  answer.mockRejectedValue(new TypeError('Failed to fetch'))
  // A blob address that gives no answer can't be left to the browser, so it fails even while
  // online.
  await expect(saveFile({ url: 'blob:gone', name: 'a' })).rejects.toThrow('copy_gone')
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await expect(saveFile(photo)).rejects.toThrow('Failed to fetch')
  line.mockReturnValue(true)
  // None of the failures so far may have opened an address.
  expect(pressed).toEqual([])

  // Nobody can say that it was saved.
  expect([await checkLink(photo.url), await saveFile(photo)]).toEqual([false, false])
  // The name goes into the signed link as well, where a blank is written as "+".
  expect(pressed).toEqual([{ href: `${photo.url}&download=a+b.jpg`, download: 'a b.jpg', target: '_blank' }])
  answer.mockResolvedValue(new Response('bytes'))
  expect(await saveFile(photo)).toBe(true)
})

it('knows what the app can show by the name alone, and keeps the newest files handed to it', () => {
  const names = [
    'Report.PDF',
    'a.tar.gz',
    'gradle.properties',
    'README',
    'a.zip ',
    'x.heic',
    'notes.markdown',
  ]
  expect(names.map(viewKindOf)).toEqual(['pdf', null, 'text', null, 'zip', 'image', 'markdown'])
  // One more than is kept: the first key is forgotten, the second still finds its file.
  const keys = Array.from({ length: 21 }, (_, n) => handFile({ url: '', name: `${n}`, mime: '' }))
  expect([keys[0]!, keys[1]!, ''].map(key => fileOf(key)?.name)).toEqual([undefined, '1', undefined])
})
