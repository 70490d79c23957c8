import { PlainChats } from '@/ui/chats/PlainChats'

export default PlainChats
