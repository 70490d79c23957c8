import { CONTACT_NAMES_KEY } from '@/lib/accounts/areas'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { CallRow } from '@/lib/messenger/areas/calls'
import type { MessageHit } from '@/lib/messenger/areas/messages'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import { nameNews } from '@/lib/messenger/news'
import { layOver, mapSame } from '@/lib/messenger/overlay'
import type { ConversationRow, ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Person } from '@/lib/messenger/records/person'
import { sameFields } from '@/lib/messenger/same-fields'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { createStore, type Store, useStore } from '@/lib/store'
import { cutText } from '@/lib/text/cut'

export const CONTACT_NAME_MAX = 48

/** The person's own names for others, by user id. */
type ContactNames = Readonly<Record<string, string>>

const nobody: ContactNames = {}

export const cleanContactName = (text: string) =>
  cutText(text.replace(/\s+/g, ' ').trim(), 0, CONTACT_NAME_MAX)

function cleanNames(value: unknown): ContactNames {
  const entries = Object.entries(isPlain(value) ? value : nobody)
    .filter((entry): entry is [string, string] => typeof entry[1] === 'string')
    .map(([userId, name]) => [userId, cutText(name.trim(), 0, CONTACT_NAME_MAX)])
  return Object.fromEntries(entries.filter(([, name]) => name))
}

let table: Store<ContactNames> | null = null
/** Off in a demo, whose names last as long as the page. */
let stored = true
let changes = 0
/** Chat id → the other person of that direct chat, as far as the list has shown it. */
const peers = new Map<string, string>()

const readStored = () => (stored ? cleanNames(storage.getJson(CONTACT_NAMES_KEY, null)) : nobody)

function names() {
  table ??= createStore(readStored())
  return table
}

function keep(next: ContactNames) {
  if (stored) storage.setJson(CONTACT_NAMES_KEY, next)
  names().set(next)
}

export const contactNames = () => names().get()
export const contactName = (userId: string | null | undefined) =>
  (userId && contactNames()[userId]) || undefined
export const shownName = (userId: string | null | undefined, fallback: string) =>
  contactName(userId) ?? fallback

export const useContactNames = () => useStore(names())
export const useContactName = (userId: string | null | undefined) =>
  useStore(names(), all => (userId && all[userId]) || undefined)

/** Tells whoever can't use a hook; the answer ends it. */
export const watchContactNames = (changed: () => void) => names().subscribe(changed)

/** Rises with each change made here, so that an older answer of the server can't undo it. */
export const contactNamesStamp = () => changes

/** An empty name removes it. */
export function putContactName(userId: string, name: string) {
  const cleaned = cleanContactName(name)
  changes += 1
  const { [userId]: known = '', ...others } = contactNames()
  if (cleaned !== known) keep(cleaned ? { ...others, [userId]: cleaned } : others)
}

/** Takes the server's names, unless one has been changed here since that stamp. */
export function replaceContactNames(next: Record<string, string>, stamp = changes) {
  if (stamp !== changes) return
  const cleaned = cleanNames(next)
  if (sameFields(cleaned, contactNames())) return
  keep(cleaned)
  nameNews.emit()
}

/** Starts again for another messenger: with what is stored, or with nothing where names aren't to be stored. */
export function reloadContactNames(store: boolean) {
  stored = store
  peers.clear()
  const next = readStored()
  if (!sameFields(next, contactNames())) names().set(next)
}

function forgetMemory() {
  peers.clear()
  names().set(nobody)
}

export function forgetContactNames() {
  storage.remove(CONTACT_NAMES_KEY)
  forgetMemory()
}

onAccountLeft(forgetMemory)

export function notePeers(rows: readonly ConversationRow[]) {
  for (const { id, kind, peerId } of rows) if (kind === 'dm' && peerId) peers.set(id, peerId)
}

export const peerOfConversation = (chatId: string) => peers.get(chatId)

export const conversationShownTitle = (chatId: string, fallback: string) =>
  shownName(peers.get(chatId), fallback)

type Titled = Pick<
  ConversationRow & ConversationView,
  'kind' | 'title' | 'originalTitle' | 'peerId' | 'selfChat'
>

// What follows lays the names over what the messenger answers. Nothing changed, nothing new: lists and their items
// stay the same objects.

export function withConversationName<T extends Titled | null | undefined>(row: T, all = contactNames()): T {
  const name = row?.kind === 'dm' && !row.selfChat && row.peerId ? all[row.peerId] : undefined
  if (!row || !name || name === row.title) return row
  return layOver<Titled>(row, { title: name, originalTitle: row.title }) as T
}

const isEmpty = (all: ContactNames) => {
  for (const _ in all) return false
  return true
}

/** The overlay for a whole list. */
const overAll =
  <T>(change: (item: T, all: ContactNames) => T) =>
  <List extends readonly T[]>(list: List, all = contactNames()): List =>
    isEmpty(all) ? list : mapSame(list, item => change(item as T, all))

const withRowNames = overAll<ConversationRow>(withConversationName)

export function withConversationNames<List extends readonly ConversationRow[]>(
  rows: List,
  all = contactNames(),
) {
  notePeers(rows)
  return withRowNames(rows, all)
}

export const withMessageNames = overAll<MessageView>((message, all) => {
  const { senderId, mine, imported, senderName, forwardedFrom, forwardedName } = message
  const sender = !mine && !imported && all[senderId]
  return layOver(message, {
    senderName: sender || senderName,
    forwardedName: (forwardedFrom && all[forwardedFrom]) || forwardedName,
  })
})

export const withPersonName = <T extends Pick<Person, 'id' | 'displayName'>>(
  person: T,
  all = contactNames(),
): T =>
  layOver<Pick<Person, 'id' | 'displayName'>>(person, {
    displayName: all[person.id] || person.displayName,
  }) as T

export const withPeopleNames = overAll<Person>(withPersonName)

export const withStoryNames = overAll<StoryAuthor>((author, all) =>
  layOver(author, { displayName: all[author.authorId] || author.displayName }),
)

const nameOfPeer = (chatId: string, all: ContactNames) => all[peers.get(chatId) ?? '']

export const withCallNames = overAll<CallRow>((call, all) =>
  layOver(call, { title: nameOfPeer(call.conversationId, all) || call.title }),
)

export const withHitNames = overAll<MessageHit>((hit, all) => {
  const direct = !hit.kind || hit.kind === 'dm'
  const name = direct && nameOfPeer(hit.conversationId, all)
  if (!name) return hit
  return layOver(hit, { conversationTitle: name, authorName: hit.authorName && name.split(' ')[0] })
})
