import { lazyView } from '@/ui/kit/lazy-view'
import { datedName } from './names'
import { openFile, readableCopy, saveFile } from './saving'

// Opening and saving what a chat holds, under names that one finds again.

export { datedName, openFile, readableCopy, saveFile }

/** What the app itself shows of a file: the route `file-view`, and what opens over a chat beside the list. */
export const FileViewBody = lazyView(async () => (await import('./viewer/FileViewBody')).FileViewBody)
