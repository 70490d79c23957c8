import { forgetParkedPhotos } from '@/lib/drafts/albums'
import { commitDrafts, draftAreaKeys, reloadDrafts } from '@/lib/drafts/texts'
import { passArea } from '@/lib/messenger/account-scope'
import { chatAreaKeys } from '@/lib/messenger/cache/chats'
import { forgetTranslations } from '@/lib/messenger/cache/translations'
import { pageKeys, storage, storageKeys } from '@/lib/storage/storage'
import { PARK, parkedKey } from './owner'

// The page's storage holds the chats, drafts and notes of one account. While another one is here, the light keys lie
// parked under names of their own. Texts that wait to be sent carry their account's name anyway and stay where they are.

const listKey = (userId: string) => `${PARK}${userId}`

export const PERSON_NOTES_KEY = 'velmo.person.notes'
export const CONTACT_NAMES_KEY = 'velmo.person.names'
/** Ids of messages: they say nothing to another account, and count for minutes. */
export const CLOSED_ONCE_KEY = 'velmo.closed-once'
/** And a chat's id: the group needs no greeting from me. */
export const SAY_HI_HIDDEN = 'velmo.sayhi-hidden.'
/** How high the secret chats stand above the others; nothing else of them is stored outside of their vault. */
export const SECRET_ROOM_KEY = 'velmo.secret.room'
/** The server wants to know who invited me. */
export const INVITER_ASKED_KEY = 'velmo.inviter-prompt.asked'

const keysFrom = (prefix: string) => (storageKeys() ?? pageKeys() ?? []).filter(key => key.startsWith(prefix))

export const greetedKeys = () => keysFrom(SAY_HI_HIDDEN)

function drop(keys: readonly string[]) {
  forgetParkedPhotos(keys)
  for (const key of keys) storage.remove(key)
}

export const dropParked = (userId: string) => drop([...keysFrom(parkedKey(userId, '')), listKey(userId)])
export const dropAllParked = () => drop(keysFrom(PARK))

/** What finds no room stays with this page. */
const move = (key: string, text: string) => storage.set(key, text) || storage.hold(key, text)

/** `left` gives the storage to `next`, with whatever lay parked for them. */
export function switchAccountArea(left: string, next: string) {
  commitDrafts()
  passArea(next)
  const { light, heavy } = chatAreaKeys()
  dropParked(left)
  // What was typed comes first: in a full storage the last ones find no room, and the server has the list of chats.
  const small = [PERSON_NOTES_KEY, CONTACT_NAMES_KEY, SECRET_ROOM_KEY, INVITER_ASKED_KEY, ...greetedKeys()]
  const own = [...draftAreaKeys(), ...small, ...light]
  const parked = own.flatMap(key => {
    const text = storage.get(key)
    return text === null ? [] : [{ key, text }]
  })
  // All of it is taken away before the copies are written, which makes room for them.
  for (const key of [...heavy, ...parked.map(({ key }) => key)]) storage.remove(key)
  forgetTranslations()
  storage.setJson(
    listKey(left),
    parked.map(({ key }) => key),
  )
  for (const { key, text } of parked) move(parkedKey(left, key), text)
  restoreAccountArea(next)
}

export function restoreAccountArea(userId: string) {
  // Not by the list alone: what was typed last may have come back after the browser was killed.
  const area = parkedKey(userId, '')
  for (const parked of keysFrom(area)) {
    const text = storage.get(parked)
    storage.remove(parked)
    if (text !== null) move(parked.slice(area.length), text)
  }
  storage.remove(listKey(userId))
  reloadDrafts()
}
