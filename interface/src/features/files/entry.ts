import { datedName } from './names'
import { openFile, readableCopy, saveFile } from './saving'

// Opening and saving what a chat holds, under names that one finds again.

export { datedName, openFile, readableCopy, saveFile }
