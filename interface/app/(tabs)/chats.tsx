import { ChatsTab } from '@/ui/chat-list/ChatsTab'

export default ChatsTab
