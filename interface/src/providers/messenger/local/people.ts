import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { PeopleApi } from '@/lib/messenger/areas/people'
import type { DemoServices } from './core/services'

const firstNotes = () => new Map([['p-aigerim', 'Архитектор, бюро «Двор»']])

// These outlive the API object, which a new name replaces.
let notes = firstNotes()
let names = new Map<string, string>()
onAccountLeft(() => {
  notes = firstNotes()
  names = new Map()
})

function put(table: Map<string, string>, userId: string, text: string) {
  if (text) table.set(userId, text)
  else table.delete(userId)
}

export const people = ({ demo }: DemoServices) =>
  ({
    personNotes: async () => (demo ? Object.fromEntries(notes) : {}),
    setPersonNote: async (userId, note) => put(notes, userId, note.trim().slice(0, 80)),
    contactNames: async () => Object.fromEntries(names),
    setContactName: async (userId, name) => put(names, userId, name.replace(/\s+/g, ' ').trim().slice(0, 48)),
    supportContact: async () => null,
    reportPerson: async () => {},
  }) satisfies Partial<PeopleApi>
