import { base64ToBytes } from '@/lib/crypto/bytes'
import type { SharedItem } from '@/lib/hand-off/shared'
import { placeToCut } from '@/lib/text/cut'
import type { SpaceDoc } from '../docs/bodies'
import type { Blocks } from '../note/blocks'
import { noteAsMessage } from '../to-chat'

/** What a document becomes in a channel. */
export type SpacePost = { texts: readonly string[]; photos: readonly string[] }

const LONGEST_MESSAGE = 4000

function cutLine(line: string, limit: number): string[] {
  const pieces: string[] = []
  for (let rest = line; ; ) {
    const end = placeToCut(rest, limit)
    pieces.push(rest.slice(0, end))
    rest = rest.slice(end)
    if (!rest) return pieces
  }
}

/** A text as messages that aren't too long, each of whole lines where it can be. */
export function splitPost(text: string, limit = LONGEST_MESSAGE): string[] {
  const messages: string[] = []
  let message = ''
  for (const piece of text.split('\n').flatMap(line => cutLine(line, limit))) {
    if (message && message.length + 1 + piece.length > limit) {
      messages.push(message)
      message = piece
    } else message = message ? `${message}\n${piece}` : piece
  }
  return message.trim() ? [...messages, message] : messages
}

/** Without its drawings. */
export const noteAsPost = (blocks: Blocks): SpacePost => ({
  texts: splitPost(noteAsMessage(blocks)),
  photos: blocks.flatMap(({ type, uri }) => (type === 'image' && uri ? [uri] : [])),
})

/** Null: nothing of it can be published. */
export function postOf(doc: SpaceDoc | null): SpacePost | null {
  if (doc?.kind !== 'note') return null
  const post = noteAsPost(doc.blocks)
  return post.texts.length || post.photos.length ? post : null
}

/** An address that a chat can read. */
function photoForChat(uri: string): string {
  const [, mime] = /^data:([^;,]+);base64,/.exec(uri) ?? []
  return mime ? URL.createObjectURL(new Blob([base64ToBytes(uri)], { type: mime })) : uri
}

export const postItems = ({ photos, texts }: SpacePost): SharedItem[] => [
  ...photos.map(uri => ({ kind: 'image' as const, path: photoForChat(uri) })),
  ...texts.map(text => ({ kind: 'text' as const, text })),
]
