import { lazyScreen } from '@/ui/kit/lazy-view'

// Brings the history of a chat that another messenger has exported into a chat here. The export is read in a worker
// (`lib/chat-import`), and its messages are sent in batches. Each has a key that stays the same in every export, so a
// run that was broken off goes on where it ended. Open chats hear of an import as a whole and begin their list anew.

/** The route `import/index`: into which chat? */
export const ImportTargetScreen = lazyScreen(
  async () => (await import('./ImportTargetScreen')).ImportTargetScreen,
)

/** The route `import/[id]`. */
export const ChatImportScreen = lazyScreen(async () => (await import('./ChatImportScreen')).ChatImportScreen)
