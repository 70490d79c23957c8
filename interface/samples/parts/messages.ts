/*
 * Builds a table of message samples, each a part of a message under a name that says what it
 * shows. Small makers fill in attachments and polls, and messageOf completes a part into a whole
 * message. Here it makes only the two messages that others answer; the entries of kinds stay
 * partial, so whoever draws them has to supply the id and the other missing fields. Several
 * entries share the same objects, such as the video or an answered message, so a change made to
 * one in place would show in the others.
 */
import { config } from '@/lib/config'
import type { Attachment, MessageView, Poll, Reaction } from '@/lib/messenger/records/message'
import { demoPictures, demoVideo } from '@/providers/messenger/local/core/pictures'

const { medeu, bazaar, tea, desk, arbat } = demoPictures

/**
 * Lying, four by three, unless told otherwise; the upright sample passes 900 and 1200. The sizes
 * are stated here and not read from the picture.
 */
const photo = (url: string, width = 1200, height = 900): Attachment => ({
  kind: 'image',
  url,
  mime: 'image/jpeg',
  width,
  height,
})
/**
 * The arrow keeps map from passing its index and array on as width and height: with a bare photo
 * the first picture would be 0 wide.
 */
const photos = [medeu, bazaar, tea, desk, arbat].map(url => photo(url))
/**
 * Starts over when more are asked for than there are: in album(10) index 7 takes photos[2], the
 * tea again. The repeated entries are the same object with the same url, so neither tells two
 * tiles of one album apart.
 */
const album = (count: number) => Array.from({ length: count }, (_, index) => photos[index % photos.length]!)
/**
 * Without a mime the name is the only hint at the type, as with the .pdf, .zip and .mov samples;
 * the song gives both. The size is only stated, since '#' leads to no file.
 */
const file = (name: string, size: number, mime = ''): Attachment => ({
  kind: 'file',
  url: '#',
  name,
  size,
  mime,
})
/**
 * Also the base of the video note and the GIF. The note differs from it by name alone, the GIF by
 * name and a square size, so the names in those samples must stay as they are.
 */
const video: Attachment = {
  kind: 'video',
  url: demoVideo.url,
  mime: 'video/mp4',
  width: 1280,
  height: 720,
  durationMs: demoVideo.durationMs,
}

/**
 * One of them is the reader's own, and the counts include a single vote and a number of two
 * digits. The sticker sample takes only the first.
 */
const reactions: Reaction[] = [
  { emoji: '👍', sticker: null, count: 3, mine: true },
  { emoji: '🔥', sticker: null, count: 1, mine: false },
  { emoji: '😂', sticker: null, count: 12, mine: false },
]

/**
 * The id is the JSON of the overrides, so polls that differ get different ids and poll() has '{}'.
 * counts, correct and mine all go by position in options: [2, 1, 0] is two votes for the bridge
 * and one for the station. voters is not worked out from counts, so a sample that changes one must
 * change the other: after a vote of mine for the station the counts are [2, 2, 0] and voters is 4.
 */
const poll = (part: Partial<Poll> = {}): Poll => ({
  id: JSON.stringify(part),
  question: 'Where shall we meet on Saturday?',
  options: ['By the old bridge', 'At the station, under the clock, where we met last year', 'At home'],
  anonymous: true,
  multiple: false,
  quiz: false,
  correct: null,
  closed: false,
  counts: [2, 1, 0],
  voters: 3,
  mine: null,
  authorId: 'anna',
  ...part,
})

/**
 * The date is fixed, so a sample carries the same one at each run. The part is spread last and can
 * replace any default, even the id given as the first argument.
 */
export const messageOf = (id: string, part: Partial<MessageView> = {}): MessageView => ({
  id,
  body: '',
  senderId: 'anna',
  senderName: 'Anna Petrova',
  senderColor: '#C8536F',
  senderNameColor: 7,
  createdAt: '2026-05-01T10:24:00.000Z',
  mine: false,
  ...part,
})

/**
 * Replies find this by its id, which must match their replyToId. The sample with a quote repeats
 * '**Saturday**' from this body, marks included, so the two have to change together.
 */
const answered = messageOf('answered', { body: 'Are we still on for **Saturday**?' })
/**
 * As a message of one's own it overrides the default name and clears the name colour; senderColor
 * stays that of the default sender.
 */
const answeredPhoto = messageOf('answered-photo', {
  body: 'The valley',
  attachments: [photo(medeu)],
  mine: true,
  senderName: 'Me',
  senderNameColor: null,
})

/**
 * The two extra fields tell what is known of the message being answered, beside the replyToId.
 * With parent it is at hand; with parentPending it is still awaited, as in 'a reply that waits';
 * with neither, as for 'gone', it is not to be had. Other kinds rest on the body: a sticker
 * carries a name such as 'cat' there and needs sticker: true to differ from the plain word, while
 * a place, a film and a game are ordinary text with an address in it.
 */
export type Sample = Partial<MessageView> & { parent?: MessageView; parentPending?: boolean }

/** Every kind of message, by name. */
export const kinds: Record<string, Sample> = {
  'a word': { body: 'ok' },
  'some text': {
    body: 'See you at seven, by the old bridge. I will bring the map, you bring something to eat.',
  },
  'markup and links': { body: 'Write to @alice_01 about **the map** or call +7 999 123-45-67 #spring' },
  'a wide table': {
    body: `| Day | Place | What to bring | Who |\n|---|---|---|---|\n| Saturday | The old bridge | A map and a lamp | Anna |`,
  },
  'from the right': { body: 'שלום, נתראה בשבע ליד הגשר הישן. אביא את המפה.' },
  'edited, with an effect, to disappear': {
    body: 'Happy birthday!',
    editedAt: '2026-05-01T10:25:00.000Z',
    effect: 'party',
    expiresAt: '2026-05-02T10:25:00.000Z',
  },
  reactions: { body: 'Who is in?', reactions },
  'a reply': { body: 'Of course!', replyToId: 'answered', parent: answered },
  'a reply to a photo': { body: 'Beautiful', replyToId: 'answered-photo', parent: answeredPhoto },
  'a reply with a quote': {
    body: 'Sunday would suit me better',
    replyToId: 'answered',
    replyQuote: '**Saturday**',
    parent: answered,
  },
  'a reply to what is gone': { body: 'What was it?', replyToId: 'gone' },
  'a reply that waits': { body: 'Yes', replyToId: 'later', parentPending: true },
  forwarded: {
    body: 'The bridge is closed',
    forwardedFrom: 'boris',
    forwardedName: 'Boris',
    forwardedNameColor: 3,
  },
  'forwarded with a comment': {
    body: 'The bridge is closed',
    forwardedFrom: 'gone',
    forwardComment: 'Have you **seen** this?',
  },
  imported: { body: 'An old one', imported: { source: 'whatsapp', author: 'Anna', as: null, byMe: true } },
  'a photo': { attachments: [photo(medeu)] },
  'an upright photo with words': {
    body: 'The bazaar on a Saturday morning, before everybody else was up',
    attachments: [photo(bazaar, 900, 1200)],
  },
  'an album of two': { attachments: album(2) },
  'an album of three with words': { body: 'Three of them', attachments: album(3) },
  'an album of five': { attachments: album(5) },
  'an album of ten': { attachments: album(10) },
  'a file': { attachments: [file('Plan for the summer house, second version.pdf', 4_200_000)] },
  'a song': { attachments: [file('Evening.mp3', 7_800_000, 'audio/mpeg')] },
  'a poll': { body: '📊', poll: poll() },
  'a poll with several answers': { body: '📊', poll: poll({ multiple: true, anonymous: false }) },
  'a poll I voted in': { body: '📊', poll: poll({ mine: [1], counts: [2, 2, 0], voters: 4 }) },
  'a quiz I got wrong': {
    body: '📊',
    poll: poll({ quiz: true, correct: 0, mine: [1], counts: [1, 1, 1], voters: 3, closed: true }),
  },
  'a sticker': { body: 'cat', sticker: true, stickerEmoji: '🐱', reactions: reactions.slice(0, 1) },
  'a sticker that answers': {
    body: 'cat',
    sticker: true,
    stickerEmoji: '🐱',
    replyToId: 'answered',
    parent: answered,
  },
  'stickers in a set': { body: 'Take these', stickers: ['cat', 'dog', 'fox'] },
  'a film': { body: `Look: https://www.${config.videoHost}/watch?v=abcdefghijk` },
  'a bot': {
    body: 'What next?',
    viaBot: 'helperbot',
    replyMarkup: {
      inline_keyboard: [
        [
          { text: 'Yes', callback_data: '1' },
          { text: 'No', callback_data: '0' },
        ],
        [
          { text: 'The whole programme of the day', url: 'https://example.com' },
          { text: 'Copy', copy_text: { text: 'x' } },
          { text: 'Share', switch_inline_query: '' },
        ],
      ],
    },
  },
  translated: { body: 'До встречи у старого моста' },
  'for one view': { viewOnce: true, attachments: [photo(medeu)] },
  'a video': { attachments: [video] },
  'a video note': { attachments: [{ ...video, name: 'velmo-video-note.mp4' }] },
  'a GIF': { attachments: [{ ...video, name: 'velmo-gif.mp4', width: 500, height: 500 }] },
  'a video file': { attachments: [file('holiday.mov', 88_000_000)] },
  'a voice message': { attachments: [{ kind: 'audio', url: '#', mime: 'audio/webm', durationMs: 7000 }] },
  'a place': { body: `📍 https://${config.webHost}/l/43.238949,76.889709` },
  'a game': { body: `Up for a game of chess? https://${config.appHost}/g/chess?id=abcdef-1` },
  'media that is still missing': { mediaMissing: true },
  'words whose photo is still missing': { body: 'Here', mediaMissing: true },
  'on its way': { body: 'A text on its way', status: 'pending' },
  'a photo on its way': { attachments: [photo(medeu)], status: 'pending' },
  'a file on its way': {
    attachments: [file('holiday.zip', 88_000_000)],
    status: 'pending',
    uploadProgress: 0.42,
  },
  'not sent': { body: 'A text that did not go out', status: 'failed' },
  read: { body: 'Seen?', status: 'read' },
}
