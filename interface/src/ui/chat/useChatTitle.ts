import { useStartI18n } from '@/i18n/start'
import { savedChatTitle } from '@/lib/messenger/chat-title'

/** What the chats are called on the screen. */
export function useChatTitle() {
  const { chat } = useStartI18n().text
  const words = { saved: chat.saved, fallback: chat.fallbackTitle, gone: chat.peerGone }
  return (row: Parameters<typeof savedChatTitle>[0]) => savedChatTitle(row, words)
}
