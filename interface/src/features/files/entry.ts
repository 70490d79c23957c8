import { datedName } from './names'
import { openFile, readableCopy, type SaveItem, saveFile } from './saving'

// Opening and saving what a chat holds, under names that one finds again.

export type { SaveItem }
export { datedName, openFile, readableCopy, saveFile }
