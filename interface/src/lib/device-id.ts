import { randomLetters } from './random-letters'
import { storage } from './storage/storage'

const KEY = 'velmo.device.id'

let id = ''

/** Tells this installation from the person's others. */
export function deviceId(): string {
  id ||= storage.get(KEY) ?? ''
  if (!id) {
    id = `d${Date.now().toString(36)}${randomLetters(10)}`
    storage.set(KEY, id)
  }
  return id
}
