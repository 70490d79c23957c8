import type { MessageView } from '@/lib/messenger/records/message'
import { isVideoNote } from './media-kinds'
import { attachmentsOf } from './photos'

export type SaveKind = { kind: 'album'; count: number } | { kind: 'photo' | 'voice' | 'note' }

/** What saving a message's media to the device means; null: there is nothing to save in this way. */
export function saveKindOf(message: MessageView | null): SaveKind | null {
  if (!message || message.sticker) return null
  const all = attachmentsOf(message)
  if (all.length > 1) {
    const count = all.filter(({ kind }) => kind === 'image' || kind === 'video').length
    return count ? { kind: 'album', count } : null
  }
  const [only] = all
  if (only?.kind === 'image') return { kind: 'photo' }
  if (only?.kind === 'audio') return { kind: 'voice' }
  return only && isVideoNote(only) ? { kind: 'note' } : null
}
