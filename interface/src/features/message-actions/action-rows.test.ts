/*
 * Checks which rows a message gets, in what order and under which labels, and how a long menu is
 * cut in two. Each case begins with a plain text of mine and a handler for nearly every action,
 * then changes only what it is about. The keys are compared as one string, so a row too many, a
 * missing one or a wrong order all fail.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import { locationBody } from '@/lib/location'
import type { MessageView } from '@/lib/messenger/records/message'
import type { MessageActionOptions } from '@/ui/chat/menu-inputs'
import { actionRows, compactRows } from './action-rows'

const nothing = () => {}
/**
 * onEditPhoto and onRemovePhoto are left out, which is why no case expects edit-photo or
 * remove-photo.
 */
const everything: MessageActionOptions = {
  message: null,
  onReply: nothing,
  onQuote: nothing,
  onCopy: nothing,
  onEdit: nothing,
  onDelete: nothing,
  onForward: nothing,
  onShareLink: nothing,
  onSelect: nothing,
  onSave: nothing,
  onSaveGif: nothing,
  onSaveMedia: nothing,
  onReport: nothing,
  onToggleComments: nothing,
  onTogglePin: nothing,
  onRetractVote: nothing,
  onClosePoll: nothing,
  onTranslate: nothing,
}

const file = (kind: 'image' | 'video' | 'file' | 'audio', name?: string) => ({
  kind,
  url: '',
  mime: '',
  name,
})
const video = file('video')
/**
 * Differs from the plain video by its name alone, and that is enough to change the rows:
 * save-media in place of save-video, and no edit.
 */
const note = file('video', 'velmo-video-note.mp4')
/**
 * Open, no quiz, and with a vote of mine, so both retract-vote and close-poll are offered. The
 * closed quiz below must lose the two.
 */
const poll = {
  id: 'm',
  question: '?',
  options: ['a', 'b'],
  anonymous: true,
  multiple: false,
  quiz: false,
  correct: null,
  closed: false,
  counts: [1, 0],
  voters: 1,
  mine: [0],
  authorId: null,
}

/**
 * Later spreads win: a case's options replace the handlers above, and its message fields replace
 * the defaults. The dangerous rows come last, as in the menu.
 */
const keysOf = (message: Partial<MessageView>, options: Partial<MessageActionOptions> = {}) => {
  const whole = { id: 'm', body: 'Hello', senderId: 'me', createdAt: '', mine: true, ...message }
  const { main, danger } = actionRows({ ...everything, ...options, message: whole }, en)
  return [...main, ...danger].map(({ key }) => key).join(' ')
}

// A row needs both its handler and its condition. The pending message shows this: all that needs
// the server falls away, copy stays because there are words and the chat is not locked, and delete
// stays because it is mine. Without the right to compose, just reply, quote and edit are lost.
it.each<[string, Partial<MessageView>, Partial<MessageActionOptions>, string]>([
  ['my text', {}, {}, 'reply quote forward share-link select copy edit pin comments delete'],
  ['theirs', { mine: false }, {}, 'reply quote forward share-link select copy pin report'],
  [
    'their words in another language',
    { mine: false },
    { translation: 'translate' },
    'reply quote forward share-link select copy translate pin report',
  ],
  [
    'a place',
    { body: locationBody({ lat: 43.2, lng: 76.9 }) },
    { translation: 'translate' },
    'reply forward share-link select copy pin comments delete',
  ],
  [
    'a game',
    { body: 'Up for it? https://app.velmo.example/g/chess?id=ab12cd' },
    { translation: 'original' },
    'reply forward share-link select copy pin comments delete',
  ],
  ['one in a protected chat', {}, { locked: true }, 'reply select edit pin comments delete'],
  [
    'one where I may not write',
    {},
    { canCompose: false },
    'forward share-link select copy pin comments delete',
  ],
  ['one that waits to be sent', { id: 'draft-1', status: 'pending' }, {}, 'copy delete'],
  ['a poll', { body: '', poll }, {}, 'reply share-link retract-vote close-poll select pin comments delete'],
  [
    'a quiz that is closed',
    { body: '', poll: { ...poll, quiz: true, closed: true } },
    {},
    'reply share-link select pin comments delete',
  ],
  [
    'a video',
    { body: '', attachment: video },
    {},
    'reply forward share-link select save-video save-gif edit pin comments delete',
  ],
  [
    'a video note',
    { body: '', attachment: note },
    {},
    'reply forward share-link select save-media save-gif pin comments delete',
  ],
  [
    'a photo to be seen once',
    { body: '', attachment: file('image'), viewOnce: true },
    { locked: true },
    'reply select pin comments delete',
  ],
  [
    'somebody else’s post that I may edit and delete',
    { mine: false },
    { canEdit: true, canDelete: true },
    'reply quote forward share-link select copy edit pin comments delete report',
  ],
  [
    'one without a single handler',
    {},
    Object.fromEntries(Object.keys(everything).map(on => [on, undefined])),
    '',
  ],
])('offers for %s', (_, message, options, keys) => expect(keysOf(message, options)).toBe(keys))

// The album has two attachments, but the PDF is no picture, so the label counts 1. The pinnedId
// equals the message's own id, which turns "Pin" into "Unpin".
it('counts only pictures and films to save, and names a pinned message’s row anew', () => {
  const album = { attachments: [file('image'), file('file', 'plan.pdf')] }
  const message = { id: 'm', body: '', senderId: 'me', createdAt: '', mine: true, ...album }
  const { main } = actionRows({ ...everything, message, pinnedId: 'm' }, en)
  expect(main.map(({ label }) => label)).toEqual(expect.arrayContaining(['Save all (1)', 'Unpin']))
})

/**
 * compactRows looks at nothing but the key, so bare keys will do.
 */
const rows = (keys: string) => keys.split(' ').map(key => ({ key }))

// Five rows stay whole. In the second case the wanted ones come in the order of preference and not
// of the menu; in the third only reply is wanted, and the first three others fill up the four
// places.
it.each([
  ['a b c d e', 'a b c d e', ''],
  ['reply forward share-link select copy edit', 'reply copy edit forward', 'share-link select'],
  ['select pin quote reply comments x', 'reply select pin quote', 'comments x'],
])('shows of %j first %j', (all, first, others) => {
  const { primary, rest } = compactRows(rows(all))
  expect([primary, rest].map(some => some.map(({ key }) => key).join(' '))).toEqual([first, others])
})
