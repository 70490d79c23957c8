/*
 * Checks the small helpers of this folder by plain calls, with nothing mocked. Tables cover how a
 * name and a MIME type together decide what a file is; single tests cover labels, online state and
 * whose an imported message is. Rows that look contradictory are there to show which of two
 * sources wins.
 */
import { expect, test } from 'vitest'
import type { Attachment } from '@/lib/messenger/records/message'
import { defaultChannelLanguage } from './channel-languages'
import { importedView, seriesKey } from './imported'
import {
  extOf,
  isGif,
  isMusicFile,
  isPlayableVideoFile,
  isVideoMime,
  isVideoNote,
  mediaLabel,
  musicMime,
} from './media-kinds'
import { initialsOf, isOnline } from './people'

// The name is trimmed and only its last suffix counts, of at most eight letters or digits:
// "extension" has nine, so it gives "bin".
test.each([
  ['Plan.PDF', 'pdf'],
  ['backup.tar.gz ', 'gz'],
  ['readme', 'bin'],
  ['notes.extension', 'bin'],
])('%s ends in %s', (name, extension) => expect(extOf(name)).toBe(extension))

// Either sign is enough: audio/midi is refused as a type, yet "mp3" in the name still makes it
// music.
test.each([
  ['song.mp3', 'audio/midi', true],
  ['song.mid', 'audio/x-midi', false],
  ['call.opus', '', true],
  ['noname', 'AUDIO/mpeg', true],
  ['plan.pdf', 'application/pdf', false],
])('%s (%s) is music: %s', (name, mime, music) => expect(isMusicFile(name, mime)).toBe(music))

// The type is asked only when the name has no extension, so "clip.webm" fails in spite of
// video/mp4.
test.each([
  ['noname', 'video/x-m4v', true],
  ['clip.webm', 'video/mp4', false],
  ['clip.MOV', '', true],
])('%s (%s) can be played: %s', (name, mime, playable) =>
  expect(isPlayableVideoFile(name, mime)).toBe(playable),
)

test('Types with and without their details', () => {
  expect(isVideoMime(' Video/MP4 ; codecs=avc1')).toBe(true)
  // With neither extension nor audio type, the extension falls back to mp3.
  expect(musicMime('noname')).toBe('audio/mpeg')
  expect(musicMime('noname', 'audio/flac')).toBe('audio/flac')
})

test('Only a video of that very name is a video note or a GIF', () => {
  const video = (name: string) => ({ kind: 'video', name }) as const
  expect(['velmo-video-note.mp4', 'VELMO-video-note'].map(video).every(isVideoNote)).toBe(true)
  // At most one extension may follow the marker.
  expect(isVideoNote(video('velmo-video-note.mp4.mp4'))).toBe(false)
  expect(isVideoNote({ kind: 'file', name: 'velmo-video-note.mp4' })).toBe(false)
  expect(isGif(video('velmo-gif.mp4'))).toBe(true)
})

test('A message without words says what it holds', () => {
  const texts = {
    chat: { voiceMessage: 'Voice', videoNote: 'Round', gif: 'GIF', photo: 'Photo' },
    chats: { previewVideo: 'Video', previewFile: 'File' },
  }
  const label = (...all: Partial<Attachment>[]) => {
    // An empty object becomes an image, which is why `photo` below needs no fields.
    const attachments = all.map(some => ({ url: '', mime: '', kind: 'image', ...some }) as Attachment)
    return mediaLabel({ attachments }, texts, { photos: count => `${count} photos` })
  }
  const photo = {}
  const video = { kind: 'video' } as const
  // The first attachment picks the label, and only images are counted: two photos and a video give
  // "2 photos".
  expect([label(), label(photo), label(photo, video), label(photo, photo, video)]).toEqual([
    '',
    'Photo',
    'Photo',
    '2 photos',
  ])
  expect([label(video, photo), label({ ...video, name: 'velmo-gif.mp4' })]).toEqual(['Video', 'GIF'])
  expect([label({ kind: 'file' }), label({ kind: 'file', name: 'a.pdf' })]).toEqual(['File', 'File · a.pdf'])
})

test.each([
  ['  anna   maria  petrova ', 'AM'],
  ['élodie', 'É'],
  ['😀 smile', '😀S'],
  ['  ', 'V'],
])('"%s" has the initials %s', (name, initials) => expect(initialsOf(name)).toBe(initials))

test('Online means seen within 90 seconds', () => {
  expect(isOnline(Date.now() - 89_000)).toBe(true)
  // Exactly 90 seconds is already too long; "soon" becomes NaN, which no comparison accepts.
  expect([Date.now() - 90_000, 'soon', null].some(isOnline)).toBe(false)
})

test('A channel can’t be written in Kyrgyz', () => {
  expect([defaultChannelLanguage('ky'), defaultChannelLanguage('de')]).toEqual(['ru', 'de'])
})

test('Imported messages belong to those who wrote them', () => {
  // `sender_id` is whoever did the import, not the author.
  const row = { sender_id: 'me', imported_from: 'whatsapp', imported_mine: false }
  const anna = importedView({ ...row, imported_author: ' Anna ' }, 'me')
  expect(anna).toEqual({ mine: false, mark: { source: 'whatsapp', author: 'Anna', as: null, byMe: true } })
  expect(importedView({ ...row, imported_mine: true }, 'me')?.mine).toBe(true)
  expect(importedView({ ...row, imported_mine: true }, 'other')?.mine).toBe(false)
  // A set `imported_as` decides before `imported_mine` is looked at.
  expect(importedView({ ...row, imported_as: 'other' }, 'other')?.mine).toBe(true)
  expect(importedView({ sender_id: 'me', imported_from: 'elsewhere' }, 'me')).toBeUndefined()

  const { mark } = anna!
  const keyOf = (author: string, mine = false) =>
    seriesKey({ senderId: 'me', mine, imported: { ...mark, author } })
  // Four keys, three different: "Me" and "I" both give "me|me", as the author's name is left out
  // of one's own messages.
  expect(new Set([keyOf('Anna'), keyOf('Boris'), keyOf('Me', true), keyOf('I', true)]).size).toBe(3)
  expect(seriesKey({ senderId: 'me', mine: true })).toBe('me')
})
