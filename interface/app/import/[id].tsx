/*
 * Shows the chat-import feature's `ChatImportScreen` once the route has an `id`.
 */
import { ChatImportScreen } from '@/features/chat-import/entry'

export default ChatImportScreen
