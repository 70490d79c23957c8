// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { peekWords } from '@/features/chat-preview/media'
import { shownText as feedWords } from '@/features/feed/post-text'
import { canReplace } from '@/features/photos/chat-edits'
import { titleOf } from '@/features/statistics/post-title'
import { topicPreview } from '@/features/topics/topic-preview'
import { en } from '@/i18n/en'
import { createFormatter } from '@/i18n/format'
import { locationBody } from '@/lib/location'
import { isPoll } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import type { Topic } from '@/lib/messenger/areas/topics'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { Attachment, MessageView, Poll } from '@/lib/messenger/records/message'
import type { ChatBody } from '@/ui/chat/chat-body'
import { hitWords } from '@/ui/chat-list/hit-words'
import { previewOf } from '@/ui/chat-list/preview'
import { type BodyKind, bubbleKind, type MediaKind } from '@/ui/message/bubble-kind'
import { quoteLine } from '@/ui/message/quotes'
import { actionRows } from './action-rows'
import { pinnedLine } from './pinning'

const format = createFormatter(en, 'en', 'en')

/**
 * Kind and name together make the cases apart: a 'video' is a plain one, a video note or a gif by
 * its file name, and a 'file' can be music or a film.
 */
const media = (kind: Attachment['kind'], name?: string, mime = ''): Partial<MessageView> => ({
  attachment: { kind, url: 'https://files.example/x', mime, name },
})
/**
 * The `!` holds because `media` sets the attachment each time; only its `Partial` type leaves that
 * open.
 */
const photo = media('image').attachment!
/**
 * Closed and without a vote of one's own: the table expects only 'copy' for it, though `onAll` has
 * handlers for retracting a vote and closing a poll.
 */
const poll = {
  id: 'm',
  question: 'Tea?',
  options: ['Yes', 'No'],
  closed: true,
  mine: null,
} as unknown as Poll

/** What a bubble draws like another kind, and what is another one all the same. */
type Other =
  | 'unread poll'
  | 'photo without a link'
  | 'album of which a photo is missing'
  | 'forwarded'
  | 'forwarded from a mere name'
  | 'imported'

/** With what may be done to one's own, besides what may be done to all. `replace`: by an edited photo. */
const kinds: Record<MediaKind | BodyKind | Other, [message: Partial<MessageView>, acts: string]> = {
  text: [{ body: 'Hello' }, 'quote forward copy edit'],
  location: [{ body: locationBody({ lat: 43.2, lng: 76.9 }) }, 'forward copy'],
  game: [{ body: 'Up for it? https://app.velmo.example/g/chess?id=ab12cd' }, 'forward copy'],
  sticker: [{ body: 'velmi-cloud/like', sticker: true }, 'forward'],
  poll: [{ body: '📊 Tea?', poll }, 'copy'],
  photo: [media('image'), 'forward save-media edit replace'],
  album: [{ attachments: [photo, photo] }, 'forward save-media edit replace'],
  viewOnce: [{ ...media('image'), viewOnce: true }, ''],
  video: [media('video'), 'forward save-video save-gif edit'],
  videoNote: [media('video', 'velmo-video-note.mp4'), 'forward save-media save-gif'],
  gif: [media('video', 'velmo-gif.mp4'), 'forward save-video save-gif edit'],
  voice: [media('audio'), 'forward save-media'],
  music: [media('file', 'song.mp3'), 'forward edit'],
  videoFile: [media('file', 'film.mp4'), 'forward save-file edit'],
  file: [media('file', 'plan.pdf'), 'forward edit'],
  'unread poll': [{ body: '📊 Tea?', poll: null }, 'copy'],
  'photo without a link': [{ mediaMissing: true }, 'forward'],
  'album of which a photo is missing': [
    { ...media('image'), mediaMissing: true },
    'forward save-media edit replace',
  ],
  forwarded: [{ body: 'Hello', forwardedFrom: 'anna', forwardedName: 'Anna' }, 'quote forward copy'],
  'forwarded from a mere name': [
    { body: 'Hello', forwardedFrom: null, forwardedName: 'Vera' },
    'quote forward copy',
  ],
  imported: [
    { body: 'Hello', imported: { source: 'telegram', author: 'Me', as: 'me', byMe: true } },
    'quote forward copy',
  ],
}

/**
 * The defaults are a text of one's own. `part` comes last, so a case can replace any of them, the
 * empty body included.
 */
const whole = (part: Partial<MessageView>): MessageView => ({
  id: 'm',
  body: '',
  senderId: 'me',
  createdAt: '2026-05-01T10:24:00.000Z',
  mine: true,
  ...part,
})

/** As the server's columns have it. */
function typeOf(message: MessageView): string {
  // The order counts: a sticker is known by its flag and a poll by `isPoll`, before attachments
  // are looked at. A photo without a link has no attachment to tell its kind, so `mediaMissing`
  // stands for 'image'.
  if (message.sticker) return 'sticker'
  if (isPoll(message)) return 'poll'
  return message.mediaMissing ? 'image' : (attachmentsOf(message)[0]?.kind ?? 'text')
}

/**
 * Some places get the whole message, others only a body and a type, so those must find their words
 * without the attachment. The search shows no stickers or empty bodies here; a fixed text takes
 * their place and passes the check.
 */
const places: Record<string, (message: MessageView, type: string) => string> = {
  'the list of chats': ({ body }, type) =>
    previewOf({ preview: body, previewType: type, previewMine: true, kind: 'dm' } as ConversationRow, en)
      .words,
  'an answer': message => quoteLine(message, en, format.photos),
  'the pinned bar': ({ body }, type) => pinnedLine({ body, type }, en),
  'a topic': ({ body, createdAt }, type) =>
    topicPreview({ lastAt: createdAt, lastBody: body, lastKind: type } as Topic, en),
  'a look into the chat': message => peekWords(message, en, format),
  'the feed': ({ body }, type) => feedWords({ body, kind: type } as FeedPost, en),
  'a channel’s statistics': ({ body }, type) => titleOf({ kind: type, text: body, body }, en),
  'the search': ({ body, sticker }) => (body && !sticker ? hitWords(body, '', en) : '(not found)'),
}

/**
 * What no reader should be shown: links, inner names of files and stickers, a missing value turned
 * into text, blank words or a lone ellipsis. The sticker's body 'velmi-cloud/like' would be caught
 * if a place showed it as it is. Without the `g` flag, `test` keeps no position from one call to
 * the next.
 */
const ADDRESS = /https?:|velmi-cloud|velmo-|\/x|undefined|null|^\s*$|^…$/

/**
 * 'Reply' becomes `onReply`, and so on. With a handler given for each of these, an act that is
 * absent from the rows was left out because of the message, not for want of a handler.
 */
const onAll = Object.fromEntries(
  [
    'Reply',
    'Quote',
    'Copy',
    'Edit',
    'Delete',
    'Forward',
    'ShareLink',
    'Select',
    'Save',
    'SaveGif',
    'SaveMedia',
  ]
    .concat('Report', 'ToggleComments', 'TogglePin', 'RetractVote', 'ClosePoll')
    .map(name => [`on${name}`, () => {}]),
)
/**
 * Expected of each kind, apart from the link of a view-once message, and therefore left out of the
 * table's strings.
 */
const FOR_ALL = ['reply', 'share-link', 'select', 'pin', 'comments', 'delete']
/**
 * Only as much of a chat as `canReplace` is given to work with here: a dm in which one can write,
 * and an api that has `replaceMessagePhoto`.
 */
const chat = {
  api: () => ({ replaceMessagePhoto() {} }),
  now: () => ({ conversation: { kind: 'dm' }, canCompose: true }),
} as unknown as ChatBody

/**
 * Gives the acts that set a message apart, in the order of the rows, main ones before dangerous
 * ones. 'replace' is no row of this menu, so it is asked for separately and put last.
 */
function actsOf(message: MessageView) {
  const { main, danger } = actionRows({ ...onAll, message, locked: message.viewOnce }, en)
  const keys = [...main, ...danger].map(({ key }) => key)
  // `arrayContaining` ignores the order and allows further keys; those are compared by the caller.
  expect(keys).toEqual(
    expect.arrayContaining(FOR_ALL.filter(key => !message.viewOnce || key !== 'share-link')),
  )
  const photos = attachmentsOf(message).some(({ kind }) => kind === 'image')
  return [
    ...keys.filter(key => !FOR_ALL.includes(key)),
    ...(photos && canReplace(chat, message) ? ['replace'] : []),
  ]
}

it.each(Object.entries(kinds))('%s has words everywhere, and its own acts', (kind, [part, acts]) => {
  const message = whole(part)
  const { media, body } = bubbleKind(message, true)
  if (media === kind || body === kind) expect(media ?? body).toBe(kind)
  const type = typeOf(message)
  const words = Object.entries(places).map(([place, say]) => [place, say(message, type)] as const)
  // Comparing the offenders with an empty list makes a failure show the place and its words.
  expect(words.filter(([, said]) => ADDRESS.test(said))).toEqual([])
  // Joined into one string, so a missing act, an extra one and a changed order all fail. View-once
  // expects '', nothing beyond the common acts.
  expect(actsOf(message).join(' ')).toBe(acts)
})
