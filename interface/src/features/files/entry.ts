import { datedName } from './names'
import { readableCopy, saveFile } from './saving'

// Opening and saving what a chat holds, under names that one finds again.

export { datedName, readableCopy, saveFile }
