/*
 * Checks how a message is split into media and words for the chat preview, and how pictures are
 * sized in its card. The table gives each message part with the expected media kind and text; an
 * empty kind stands for no media.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import { createFormatter } from '@/i18n/format'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { peekMedia, peekSizes, peekWords } from './media'

const format = createFormatter(en, 'en', 'en')
const media = (kind: Attachment['kind'], name?: string): Attachment => ({ kind, url: '/', mime: '', name })
const photo = media('image')

it.each<[string, Partial<MessageView>, string, string]>([
  ['a photo with words', { body: 'The **sea**', attachment: photo }, 'photos', 'Photo · The sea'],
  ['one that can be seen once', { attachment: photo, viewOnce: true }, '', 'Photo · View once'],
  ['a film', { attachment: media('video', 'sea.mp4') }, 'video', 'Video'],
  ['a sticker', { body: 'velmi-cloud/like', sticker: true, stickerEmoji: '👍' }, 'sticker', '👍'],
  ['a file', { attachment: media('file', 'plan.pdf') }, '', 'File · plan.pdf'],
  ['words', { body: 'Hi ||secret||' }, '', 'Hi ▒▒▒'],
])('shows %s, and only words while the chat may be protected', (_, part, kind, words) => {
  const message = { id: '1', body: '', ...part } as MessageView
  expect(peekMedia(message, false)?.kind ?? '').toBe(kind)
  // Null means that the privacy is not known yet, and must hide media just as true does.
  expect([peekMedia(message, true), peekMedia(message, null)]).toEqual([null, null])
  expect(peekWords(message, en, format)).toBe(words)
})

it('gives long and tall pictures a shape that fits', () => {
  const { width, heightOf } = peekSizes({ width: 330, height: 344 })
  // The width is 0.66 × 330, rounded to 218. Without a shape 4:3 gives 164; the wide picture is
  // held at 1.8, giving 121; the tall one is held at 0.8 and would be 273, but the card allows
  // 206.
  const heights = [{}, { width: 4000, height: 1000 }, { width: 100, height: 900 }].map(heightOf)
  expect([width, ...heights]).toEqual([218, 164, 121, 206])
})
