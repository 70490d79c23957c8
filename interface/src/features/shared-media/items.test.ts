/*
 * Checks on small made-up messages which tab an attachment or link lands in, in what order and
 * under which key, and which photos make up the album that a press opens.
 */
import { expect, it } from 'vitest'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { photoAlbumOf, pickMedia } from './items'

/**
 * The cast lets a case name just the fields that matter to it.
 */
const message = (id: string, part: Partial<MessageView>) =>
  ({ id, body: '', senderId: 'ann', createdAt: '', mine: false, ...part }) as MessageView
const media = (kind: Attachment['kind'], name?: string): Attachment => ({
  kind,
  url: `/${name}`,
  mime: '',
  name,
})
const photos = ['a', 'b', 'c'].map(name => media('image', name))

// Expected items are written as kind and key: "links 1:link0" is the first link of message 1,
// "photos 1:2" its third photo, and "voice 1" an attachment keyed by the message id alone.
it.each<[string, Partial<MessageView>, string[]]>([
  [
    'an album with a link below it',
    { body: 'See example.org/1', attachment: photos[0], attachments: photos },
    ['links 1:link0', 'photos 1:0', 'photos 1:1', 'photos 1:2'],
  ],
  ['a photo that can be seen once', { viewOnce: true, attachment: photos[0] }, []],
  ['a video message', { attachment: media('video', 'velmo-video-note.mp4') }, ['voice 1']],
  ['a film', { attachment: media('video', 'sea.mp4') }, ['photos 1']],
  ['a film sent as a file', { attachment: media('file', 'sea.mp4') }, ['files 1']],
  ['one link twice', { body: 'example.org and https://example.org' }, ['links 1:link0']],
  ['a notice', { system: true, body: 'example.org' }, []],
])('finds what was shared: %s', (_, part, found) => {
  expect(pickMedia([message('1', part)]).map(({ kind, key }) => `${kind} ${key}`)).toEqual(found)
})

it('opens a photo among all that were found, and no film', () => {
  const items = pickMedia([
    message('2', { attachment: photos[2] }),
    message('film', { attachment: media('video') }),
    message('1', { attachments: photos }),
  ])
  const album = photoAlbumOf(items, '1:1')!
  // The film between the two messages is listed under photos as well, yet the album skips it. That
  // makes 2/c number 0, 1/a number 1 and 1/b, whose key is 1:1, number 2.
  expect(album.photos.map(({ url, messageId }) => messageId + url)).toEqual(['2/c', '1/a', '1/b', '1/c'])
  expect(album.index).toBe(2)
  expect(photoAlbumOf(items, 'film')).toBe(null)
})
