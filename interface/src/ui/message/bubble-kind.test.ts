/*
 * Checks how `bubbleKind` sorts a message into one kind of media and one kind of body. Each row
 * lays a few fields over an empty message, and the two answers are joined by a space. A missing
 * half leaves its space behind: ' text' has no media, 'album ' no body.
 */
import { expect, it } from 'vitest'
import type { Attachment, MessageView, Poll } from '@/lib/messenger/records/message'
import { bubbleKind } from './bubble-kind'

const image: Attachment = { kind: 'image', url: 'a.jpg', mime: 'image/jpeg' }
const video: Attachment = { kind: 'video', url: 'a.mp4', mime: 'video/mp4' }
/**
 * With an empty MIME type, only the name can tell a song or a video from another file.
 */
const file = (name: string): Attachment => ({ kind: 'file', url: 'a', mime: '', name })
const place = '📍 https://velmo.example/l/55.750000,37.616667'
const game = 'https://app.velmo.example/g/chess?id=abcdef'

// Places and games become cards only without attachments: under a photo the same place falls
// through to 'text'. The poll that can't be read is 'text' too, since `poll` is null.
it.each<[string, Partial<MessageView>, string]>([
  ['words', { body: 'Hello' }, ' text'],
  ['a photo with words', { body: 'Look', attachments: [image] }, 'photo text'],
  ['two photos, the first also given alone', { attachment: image, attachments: [image, image] }, 'album '],
  ['several photos for one view', { viewOnce: true, attachments: [image, image] }, 'viewOnce '],
  ['a video note', { attachment: { ...video, name: 'velmo-video-note.mp4' } }, 'videoNote '],
  ['a GIF', { attachment: { ...video, name: 'velmo-gif.mp4' } }, 'gif '],
  ['a video sent as a file', { attachment: file('a.mov') }, 'videoFile '],
  ['a song', { attachment: file('a.mp3') }, 'music '],
  ['a place', { body: place }, ' location'],
  ['a place under a photo', { body: place, attachments: [image] }, 'photo text'],
  ['a game', { body: game }, ' game'],
  ['a game with a file', { body: game, attachment: file('a.pdf') }, 'file text'],
  ['a poll', { body: '📊 When?', poll: {} as Poll }, ' poll'],
  ['a poll that can’t be read', { body: '📊 When?', poll: null }, ' text'],
  ['a sticker', { body: 'cat-1', sticker: true }, ' sticker'],
])('%s', (_, part, kinds) => {
  const message = { id: '1', body: '', senderId: 'anna', createdAt: '', mine: false, ...part }
  // `true` says that the chat plays music, which the row with the song needs.
  const { media = '', body = '' } = bubbleKind(message, true)
  expect(`${media} ${body}`).toBe(kinds)
})

// `plays` is left at its default of false, so the test for music is skipped and the name, not
// being a video's, ends at 'file'.
it('shows a song as a file where nothing plays it', () => {
  const message = { id: '1', body: '', senderId: 'anna', createdAt: '', mine: false }
  expect(bubbleKind({ ...message, attachment: file('a.mp3') }).media).toBe('file')
})
