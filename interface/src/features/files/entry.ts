import { lazyScreen } from '@/ui/kit/lazy-view'
import { datedName } from './names'
import { openFile, readableCopy, saveFile } from './saving'

// Opening and saving what a chat holds, under names that one finds again. The viewer downloads a file once for all
// who show it and treats it as a stranger's: limits before unpacking, one pass over its text, never HTML. It saves
// nothing of a protected chat, and nothing deleted stays in it.

export { datedName, openFile, readableCopy, saveFile }

/** What the app itself shows of a file: the route `file-view`, and what opens over a chat beside the list. */
export const FileViewBody = lazyScreen(async () => (await import('./viewer/FileViewBody')).FileViewBody)
