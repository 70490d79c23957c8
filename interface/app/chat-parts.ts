import { type ChatPart, plugIn } from '@/ui/chat/parts'

const parts = import.meta.glob<ChatPart>('../src/features/*/chat-part.tsx', { eager: true, import: 'part' })

// Whatever shows chats or their messages imports this module first.
plugIn(Object.values(parts))
