import type { ChatImportApi } from '@/lib/messenger/areas/chatImport'

export const chatImport = () => ({}) satisfies Partial<ChatImportApi>
