import { playReceived } from '@/lib/sounds'
import { mutedInList } from '@/providers/messenger/chat-list/shown-list'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'

/** Somebody has written while the chat is open. */
export function noteArrival(room: Room, reads: ReadMarks) {
  if (!reads.isOn()) return
  if (!(mutedInList(room.chatId) ?? room.now().conversation?.muted)) playReceived()
  reads.due()
}
