/*
 * Runs whole messages through `quoteLine` and `quoteThumb`, with the English dictionary and a
 * plain counter in place of the formatter. Each message starts empty and gets just the fields its
 * case is about, so the expected line shows which branch won.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { quoteLine, quoteThumb } from './quotes'

const image: Attachment = { kind: 'image', url: 'a.jpg', mime: 'image/jpeg' }
const note: Attachment = {
  kind: 'video',
  url: 'a.mp4',
  mime: 'video/mp4',
  name: 'velmo-video-note.mp4',
  posterUrl: 'p.jpg',
}
/**
 * The part is spread last, so it overrides the empty defaults.
 */
const messageOf = (part: Partial<MessageView>): MessageView => ({
  id: '1',
  body: '',
  senderId: 'anna',
  createdAt: '',
  mine: false,
  ...part,
})

// Order matters in these cases: system notices and stickers are settled before the body is read as
// words, words win over attachments, and a body of blanks counts as none.
it.each<[Partial<MessageView>, string]>([
  [{ body: '🔒', system: true }, '🔒 Chat protection on'],
  [{ body: 'anna', system: true }, '👋 Joined the group'],
  [{ body: 'cat-1', sticker: true, stickerEmoji: '🐱' }, '🐱 Sticker'],
  [{ body: '📍 https://velmo.example/l/55.750000,37.616667' }, '📍 Location'],
  [{ body: 'Up for it? https://app.velmo.example/g/chess?id=ab12cd' }, 'Chess — game'],
  [{ body: 'The ||butler|| did **it**', attachments: [image] }, 'The ▒▒▒ did it'],
  [{ body: ' ', attachments: [image, image, image] }, '3 photos'],
  [{ attachments: [note] }, 'Video message'],
  [{ attachments: [{ ...image, kind: 'file', name: 'plan.pdf' }] }, 'plan.pdf'],
  [{}, ''],
])('%o reads "%s"', (part, line) =>
  expect(quoteLine(messageOf(part), en, count => `${count} photos`)).toBe(line),
)

// The same image gives a thumb without `viewOnce` and null with it. The last sticker has an id
// without a source, which gives null too.
it('shows no picture of what may be seen once', () => {
  expect(quoteThumb(messageOf({ attachments: [image], viewOnce: true }))).toBeNull()
  expect(quoteThumb(messageOf({ attachments: [image, image] }))).toEqual({ kind: 'photo', photo: image })
  expect(quoteThumb(messageOf({ attachments: [note] }))).toEqual({
    kind: 'poster',
    uri: 'p.jpg',
    round: true,
  })
  expect(quoteThumb(messageOf({ body: 'cat-1', sticker: true }))).toBeNull()
})
