/*
 * Looks up, searches, hides, blocks and names the people of the local demo. Hiding and blocking
 * change the shared state and then call persist, so the state must be complete before that call.
 * Private notes and contact names take another path: they sit in two maps of this module, are not
 * passed to persist, and start afresh when the account is left.
 */
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { PeopleApi } from '@/lib/messenger/areas/people'
import type { Person } from '@/lib/messenger/records/person'
import { cutText } from '@/lib/text/cut'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { type DemoPerson, ME } from './core/records'
import { lastSeenOf } from './core/seed'
import type { DemoServices } from './core/services'

/**
 * Builds a new map on each call, so a reset does not bring back entries edited in the old one.
 */
const firstNotes = () => new Map([['p-aigerim', 'Архитектор, бюро «Двор»']])

// These outlive the API object, which a new name replaces.
let notes = firstNotes()
let names = new Map<string, string>()
onAccountLeft(() => {
  notes = firstNotes()
  names = new Map()
})

/**
 * Empty text removes the entry, so a cleared note or name leaves no key behind.
 */
function put(table: Map<string, string>, userId: string, text: string) {
  if (text) table.set(userId, text)
  else table.delete(userId)
}

export function people({ profile, state, galleries, persist, personOf }: DemoServices) {
  // A picture set on the person wins over the main one of the gallery.
  const withPicture = (person: DemoPerson): Person => ({
    ...person,
    avatarUrl: person.avatarUrl ?? galleries.mainOf(person.id),
  })
  const isBlocked = ({ id }: DemoPerson) => state.blocked.includes(id)

  // Groups and channels with the person stay. Callers have to persist afterwards.
  function removeDirectChats(userId: string) {
    state.conversations = state.conversations.filter(
      ({ kind, memberIds }) => kind !== 'dm' || !memberIds.includes(userId),
    )
  }

  const myself = (id: string): Person => ({
    id,
    velmoId: profile.velmoId,
    displayName: profile.displayName,
    avatarColor: profile.avatarColor,
    avatarUrl: profile.avatarUrl,
    decoration: profile.decoration ?? null,
    links: profile.links ?? [],
    bio: profile.bio,
  })

  // Gives null unless the id is mine or its owner shares a conversation with me. Both of my ids
  // are accepted, and the result carries the one that was asked for.
  function known(userId: string): Person | null {
    if (userId === ME || userId === profile.id) return myself(userId)
    const shared = state.conversations.some(
      ({ memberIds }) => memberIds.includes(ME) && memberIds.includes(userId),
    )
    const person = personOf(userId)
    return shared && person ? withPicture(person) : null
  }

  return {
    getPerson: async userId => known(userId),
    // Unknown ids vanish from the result, which can be shorter than the list asked for.
    getPeople: async userIds => userIds.flatMap(id => known(id) ?? []),
    async searchPeople(query, { onlyBots = false } = {}) {
      // Trimming comes first because the @ is removed only at the very start.
      const words = searchForm(query.trim()).replace(/^@/, '')
      return state.people
        .filter(person => !isBlocked(person) && (person.isBot || !onlyBots))
        .filter(({ id, displayName, velmoId }) =>
          hasWords(`${displayName} ${velmoId} ${names.get(id) ?? ''}`, words),
        )
        .map(person => ({ ...withPicture(person), lastSeenAt: lastSeenOf(person.id) }))
    },
    async hidePerson(userId) {
      removeDirectChats(userId)
      persist()
    },
    async blockPerson(userId) {
      if (!state.blocked.includes(userId)) state.blocked.push(userId)
      removeDirectChats(userId)
      persist()
    },
    listBlocked: async () => state.people.filter(isBlocked).map(withPicture),
    async unblockPerson(userId) {
      state.blocked = state.blocked.filter(id => id !== userId)
      persist()
    },
    personNotes: async () => Object.fromEntries(notes),
    setPersonNote: async (userId, note) => put(notes, userId, cutText(note.trim(), 0, 80)),
    contactNames: async () => Object.fromEntries(names),
    // Runs of spaces are collapsed before the cut, so they do not use up the 48 characters.
    setContactName: async (userId, name) =>
      put(names, userId, cutText(name.replace(/\s+/g, ' ').trim(), 0, 48)),
    supportContact: async () => null,
    reportPerson: async () => {},
  } satisfies PeopleApi
}
