import { randomLetters } from '@/lib/random-letters'

/** For documents, folders and the blocks of notes. */
export const newId = () => Date.now().toString(36) + randomLetters(6)
