/*
 * Decides how an arriving notification is presented, and remembers the last five decisions for the
 * diagnosis. The conversation is dug out of the data and compared with the one on screen; the
 * audio state then settles the rest.
 */
import { playbackAudioBusy, recordingAudioBusy } from '@/lib/audio/focus'
import type { Presentation } from './system'
import { visibleConversation } from './visible'

type NotificationDecision = { at: number; from: string | null; open: string | null; shown: boolean }

const DEEPEST = 4
const REMEMBERED = 5

let decisions: readonly NotificationDecision[] = []

/** What became of the latest notifications, newest first. */
export const lastNotificationDecisions = () => [...decisions]

/** Platforms wrap what was sent, each in its own way. */
function conversationIn(data: unknown, depth = 1, seen = new Set<unknown>()): string | null {
  // `seen` ends cycles and the depth ends long chains: an id in an object below the fourth level
  // isn't found.
  if (typeof data !== 'object' || data === null || depth > DEEPEST || seen.has(data)) return null
  seen.add(data)
  const { conversationId } = data as { conversationId?: unknown }
  if (typeof conversationId === 'string' && conversationId) return conversationId
  for (const inner of Object.values(data)) {
    const found = conversationIn(inner, depth + 1, seen)
    if (found) return found
  }
  return null
}

export function presentNotification(data: unknown): Presentation {
  const from = conversationIn(data)
  const open = visibleConversation()
  // Without the null check, an unknown sender would equal "no conversation open" and be hidden. A
  // recording hides everything but the badge.
  const shown = !(from !== null && from === open) && !recordingAudioBusy()
  decisions = [{ at: Date.now(), from, open, shown }, ...decisions].slice(0, REMEMBERED)
  return { banner: shown, list: shown, sound: shown && !playbackAudioBusy(), badge: true }
}
