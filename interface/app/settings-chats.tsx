/*
 * Shows the settings feature's `ChatSettings` as a page, at `settings-chats`.
 */
import { ChatSettings } from '@/features/settings/entry'

export default ChatSettings
