/*
 * Sends a mixed album through a fake session and looks at which message gets the words, the answer
 * and the effect.
 */
import { expect, it, vi } from 'vitest'
import { writeAlbumDraft } from '@/lib/drafts/album-photos'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import type { ChatBody } from '@/ui/chat/chat-body'
import { sendStaged } from './sending'

const photo = (id: string): AlbumItem => ({ uri: id, width: 1, height: 1 })
const film = { ...photo('film'), video: {} } as AlbumItem

it('gives the effect to the first photos, also behind a film with the words', () => {
  const session = { sendVideo: vi.fn(async () => {}), sendAlbumQuick: vi.fn(async () => {}) }
  const body = {
    chatKey: 'c',
    scrollToNewest() {},
    takeReply: () => ({ replyTo: 'm', quote: null }),
    now: () => ({ session }),
  } as unknown as ChatBody
  // One film and twelve photos: more than one album takes, so the photos go out in two calls.
  writeAlbumDraft('c', [film, ...Array.from({ length: 12 }, (_, i) => photo(`${i}`))])
  sendStaged(body, 'Look', { viewOnce: false, effect: 'party' })

  const sent = session.sendAlbumQuick.mock.calls as unknown[][]
  // The film goes first and uses up the words and the answer, so both albums have neither. The
  // effect is left to the first album.
  expect(session.sendVideo.mock.calls[0]!.slice(1, 3)).toEqual(['Look', 'm'])
  expect(sent.map(([, words, answered, , effect]) => [words, answered, effect])).toEqual([
    ['', null, 'party'],
    ['', null, null],
  ])
})
