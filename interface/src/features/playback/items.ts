/*
 * Turns a chat's messages into what the player takes. A message gives one item at most, made from
 * its first attachment, or none if that can't be played. The queue is built from the messages the
 * session holds at the moment of the call, so it has to be built again when they change.
 */
import { isMusicFile, isVideoNote, musicMime } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type { ChatBody } from '@/ui/chat/chat-body'
import type { PlaybackItem } from './playing'

function kindOf(message: MessageView, file: Attachment): PlaybackItem['kind'] | null {
  // Such a message gets no item, so it is neither played nor queued behind another.
  if (message.viewOnce) return null
  if (file.kind === 'audio') return 'voice'
  if (isVideoNote(file)) return 'note'
  return file.kind === 'file' && isMusicFile(file.name ?? '', file.mime) ? 'music' : null
}

/**
 * Takes off one ending only: "a.b.mp3" becomes "a.b". A bare ".mp3" leaves nothing, and `itemOf`
 * then uses a general title.
 */
export const songTitle = (name: string) => name.replace(/\.[a-z\d]{2,5}$/i, '')

/** Whose it is, and where. */
function titleOf({ senderName }: MessageView, body: ChatBody): string {
  const { conversation } = body.now()
  const { chat } = body.text()
  if (conversation && isSavedChat(conversation)) return chat.saved
  const title = conversation?.title || chat.fallbackTitle
  // The sender is left out where the chat already bears the same name.
  return senderName && senderName !== title ? `${senderName} · ${title}` : title
}

function itemOf(message: MessageView, body: ChatBody): PlaybackItem | null {
  const [file] = attachmentsOf(message)
  const kind = file && kindOf(message, file)
  // An empty `downloadUrl` gives way to `url` too, not just a missing one.
  const url = file?.downloadUrl || file?.url
  if (!kind || !url) return null
  const { name = '', mime, objectId, durationMs } = file
  const song = kind === 'music'
  return {
    id: message.id,
    kind,
    url,
    objectId,
    durationMs,
    mime: song ? musicMime(name, mime) : mime,
    conversationId: body.id,
    where: body.topic,
    title: song ? songTitle(name) || body.text().chats.previewFile : titleOf(message, body),
  }
}

/** A message to play, and what of others comes after it; songs and what one said oneself play alone. */
export function itemsFrom(id: string, body: ChatBody): PlaybackItem[] {
  const { messages } = body.now().session
  const at = messages.findIndex(message => message.id === id)
  const first = at < 0 ? null : itemOf(messages[at]!, body)
  if (!first) return []
  if (first.kind === 'music' || messages[at]!.mine) return [first]
  // After a voice from someone else, one's own voice, a song and another's note leave just the
  // note in the queue.
  const later = messages.slice(at + 1).flatMap(message => (message.mine ? [] : (itemOf(message, body) ?? [])))
  return [first, ...later.filter(({ kind }) => kind !== 'music')]
}
