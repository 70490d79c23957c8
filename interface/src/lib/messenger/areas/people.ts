import type { Person } from '@/lib/messenger/records/person'

export interface PeopleApi {
  /** Null: there is no such person. Fails when nobody could be asked. */
  getPerson: (userId: string) => Promise<Person | null>
  /** Those of them that exist. */
  getPeople: (userIds: string[]) => Promise<Person[]>
  searchPeople: (query: string, options?: { onlyBots?: boolean }) => Promise<Person[]>
  /** Takes my direct chat with them out of my list. */
  hidePerson: (userId: string) => Promise<void>
  blockPerson: (userId: string) => Promise<void>
  listBlocked: () => Promise<Person[]>
  unblockPerson: (userId: string) => Promise<void>
  /** One's private notes by person id. */
  personNotes: () => Promise<Record<string, string>>
  /** An empty note removes it. */
  setPersonNote: (userId: string, note: string) => Promise<void>
  /** One's own names for people by person id. */
  contactNames: () => Promise<Record<string, string>>
  /** An empty name removes it. */
  setContactName: (userId: string, name: string) => Promise<void>
  supportContact: () => Promise<Person | null>
  /** Without a person the report is about the message alone. */
  reportPerson: (
    userId: string | null,
    conversationId: string,
    reason: string,
    details: string,
    messageId?: string | null,
  ) => Promise<void>
}
