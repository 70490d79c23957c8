/*
 * Passes on who is typing in the watched chat, always as typing text; the person's own typing is
 * not reported.
 */
import type { TypingApi } from '@/lib/messenger/areas/typing'
import type { DemoServices } from './core/services'

export const typing = ({ typingChanged }: DemoServices) =>
  ({
    setTyping: () => {},
    watchTyping: (conversationId, listener) =>
      typingChanged.on(event => {
        if (event.conversationId === conversationId)
          listener(event.names.map(name => ({ name, kind: 'text' })))
      }),
  }) satisfies TypingApi
