/*
 * Reads a message's attachments as one list and picks the photos from it.
 */
import type { Attachment, MessageView } from '@/lib/messenger/records/message'

type WithMedia = Pick<MessageView, 'attachment' | 'attachments'>

export function attachmentsOf({ attachment, attachments }: WithMedia): Attachment[] {
  // An empty list counts as none, so the single attachment is used.
  if (attachments?.length) return attachments
  return attachment ? [attachment] : []
}

export const photosOf = (message: WithMedia): Attachment[] =>
  attachmentsOf(message).filter(({ kind }) => kind === 'image')

export const photoCount = (message: WithMedia) => photosOf(message).length
