import type { ConversationRow } from './records/conversation'

type Titled = Pick<ConversationRow, 'kind' | 'title' | 'selfChat' | 'peerId'>

export type TitleWords = { saved: string; fallback: string; gone?: string }

/** One's own chat. Where nobody tells, a direct chat without another person is. */
export const isSavedChat = ({ kind, selfChat, peerId }: Omit<Titled, 'title'>) =>
  kind === 'dm' && (selfChat ?? !peerId)

/** The other person's account is gone. */
export const isGonePeer = ({ kind, selfChat, peerId }: Omit<Titled, 'title'>) =>
  kind === 'dm' && !peerId && selfChat === false

export function savedChatTitle(row: Titled, { saved, fallback, gone }: TitleWords): string {
  if (isSavedChat(row)) return saved
  if (gone && isGonePeer(row)) return gone
  return row.title || fallback
}

/** A direct chat in which nobody has written yet. */
export const isUntouchedDm = (row: ConversationRow) =>
  row.kind === 'dm' && !isSavedChat(row) && !row.preview && (row.previewType ?? 'text') === 'text'
