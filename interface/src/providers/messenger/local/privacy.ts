/*
 * Keeps a chat's privacy settings and the end of view-once media in the demo store. Changed
 * settings go through `store`, which updates the conversation, persists it and then tells the
 * watchers. Protection is a period: switching it on records the start, and switching it off
 * deletes what was written since. Opening and closing view-once media only set `expiresAt`.
 */
import { createEmitter } from '@/lib/emitter'
import type { ChatPrivacy, PrivacyApi } from '@/lib/messenger/areas/privacy'
import { uniqueNow } from '@/lib/messenger/clock'
import { LOCK_OFF_BODY, LOCK_ON_BODY } from '@/lib/messenger/service-notices'
import type { DemoConversation } from './core/records'
import { type DemoServices, isoOf, myMessage } from './core/services'

const privacyOf = ({ autoDeleteSeconds, protected: guarded }: DemoConversation): ChatPrivacy => ({
  autoDeleteSeconds: autoDeleteSeconds ?? null,
  protected: guarded ?? false,
})

const DEFAULT_LOOK_S = 30
/** Media that are to go when they are closed. */
const LONGEST_LOOK_S = 300

export function privacy({ conversationOf, messages, messageChanged, persist }: DemoServices) {
  const changed = createEmitter<DemoConversation>()

  function chatOf(conversationId: string): DemoConversation {
    const conversation = conversationOf(conversationId)
    if (!conversation) throw new Error('VE006')
    return conversation
  }

  // Changes the stored conversation in place and saves it before any listener hears of it.
  function store(conversation: DemoConversation, change: Partial<DemoConversation>) {
    Object.assign(conversation, change)
    persist()
    changed.emit(conversation)
  }

  // Deleted and ordinary messages count as not found: opening them throws, closing them does
  // nothing.
  function onceOf(messageId: string) {
    const message = messages.find(messageId)
    return message?.viewOnce && !message.deleted ? message : undefined
  }

  function expire(messageId: string, expiresAt: string) {
    messages.edit(messageId, { expiresAt })
    persist()
  }

  /** What was written under protection goes with it. */
  function wipeSince(conversationId: string, since: string) {
    for (const { id, createdAt, deleted } of messages.of(conversationId)) {
      // Times are compared as strings, so both must have the same ISO form. A message written
      // exactly at `since` goes too.
      if (deleted || createdAt < since) continue
      messages.edit(id, { deleted: true, body: '' })
      messageChanged.emit({ id, body: '', editedAt: null, deleted: true })
    }
  }

  return {
    async chatPrivacy(conversationId) {
      const conversation = conversationOf(conversationId)
      return conversation ? privacyOf(conversation) : null
    },
    watchChatPrivacy: (conversationId, listener) =>
      changed.on(conversation => {
        if (conversation.id === conversationId) listener(privacyOf(conversation))
      }),
    async setAutoDelete(conversationId, seconds) {
      // 0 switches auto-delete off and is kept as null.
      store(chatOf(conversationId), { autoDeleteSeconds: seconds || null })
    },
    async setChatProtected(conversationId, on) {
      const conversation = chatOf(conversationId)
      const { protected: was = false, protectedSince } = conversation
      // The wipe must come before the 🔓 notice is appended, or that notice would be wiped as well.
      if (was && !on && protectedSince) wipeSince(conversationId, protectedSince)
      if (was !== on)
        messages.append({
          ...myMessage({ conversationId, body: on ? LOCK_ON_BODY : LOCK_OFF_BODY, system: true }),
          read: true,
        })
      // Taken after the 🔒 notice is written, so the notice lies before the period and survives.
      // Switching on again keeps the first start; a new one would spare the messages in between.
      const since = on ? (was ? protectedSince : isoOf(uniqueNow())) : undefined
      store(conversation, { protected: on, protectedSince: since })
    },
    async openViewOnce(messageId) {
      const message = onceOf(messageId)
      if (!message) throw new Error('VE006')
      const { viewOnceSeconds = DEFAULT_LOOK_S, expiresAt } = message
      // The default of 30 s is for a missing time only; 0 falls through to 300 s.
      const ends = isoOf(Date.now() + 1000 * (viewOnceSeconds || LONGEST_LOOK_S))
      // The earlier end wins. A 30 s photo opened at 0 s and again at 10 s would end at 40 s, but
      // keeps 30 s.
      const until = expiresAt && expiresAt < ends ? expiresAt : ends
      expire(messageId, until)
      return until
    },
    async closeViewOnce(messageId) {
      if (onceOf(messageId)) expire(messageId, isoOf(Date.now()))
    },
    noteScreenshot: async () => {},
  } satisfies PrivacyApi
}
