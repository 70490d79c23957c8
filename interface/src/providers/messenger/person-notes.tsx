/*
 * Holds the person's notes about others and carries changes of notes and contact names to the
 * server. A change goes through `save`: shown first, then sent, and put back when refused.
 * `follow` keeps reading both from the server, and the shared count `edits` makes it drop an
 * answer that a change has overlapped. Online, notes are also stored for the next start.
 * `NotesStore` makes a book for its messenger object and follows it while mounted; the hooks take
 * it from the context.
 */
import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo } from 'react'
import { PERSON_NOTES_KEY } from '@/lib/accounts/areas'
import { askWhileSeen } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { nameNews } from '@/lib/messenger/news'
import { sameFields } from '@/lib/messenger/same-fields'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { createStore, type Readable, useStore } from '@/lib/store'
import { cutText } from '@/lib/text/cut'
import {
  cleanContactName,
  contactName,
  contactNamesStamp,
  putContactName,
  reloadContactNames,
  replaceContactNames,
} from './contact-names'

export const NOTE_LENGTH = 80

/** By user id. */
type Notes = Readonly<Record<string, string>>

function readStored(): Notes {
  const stored = storage.getJson<unknown>(PERSON_NOTES_KEY, null)
  return isPlain(stored) ? (stored as Notes) : {}
}

/** The person's notes about others, and the changes of their own names for them. */
export function createPersonNotes(api: MessengerApi) {
  const online = api.mode === 'online'
  const notes = createStore<Notes>(online ? readStored() : {})
  // Goes up when a save starts and again when it ends. A read that began at 4 and finds 5 or 6 at
  // its answer drops it.
  let edits = 0

  function publish(next: Notes) {
    if (online) storage.setJson(PERSON_NOTES_KEY, next)
    notes.set(next)
  }

  // Empty text takes the entry out. `noteOf` gives '' for a missing one, so putting back a former
  // '' removes the key again.
  function putNote(userId: string, text: string) {
    const { [userId]: _, ...others } = notes.get()
    publish(text ? { ...others, [userId]: text } : others)
  }
  const noteOf = (userId: string) => notes.get()[userId] ?? ''
  const nameOf = (userId: string) => contactName(userId) ?? ''

  /** Shows the change at once. When it is refused only this one goes back, unless it was changed again. */
  async function save(
    userId: string,
    text: string,
    read: (userId: string) => string,
    put: (userId: string, text: string) => void,
    send: (userId: string, text: string) => Promise<void>,
  ) {
    const stillMine = accountScope(api)
    const former = read(userId)
    edits += 1
    if (stillMine()) put(userId, text)
    try {
      await send(userId, text)
    } catch (error) {
      // If it was changed again, another text is shown by now, and that one stays.
      if (stillMine() && read(userId) === text) put(userId, former)
      throw error
    } finally {
      // What was read from the server until now may lack it.
      edits += 1
    }
  }

  return {
    notes: notes as Readable<Notes>,
    // Trimmed and cut before `save`, so that the text shown, the text sent and the text compared
    // after a refusal are the same.
    saveNote: (userId: string, text: string) =>
      save(userId, cutText(text.trim(), 0, NOTE_LENGTH), noteOf, putNote, api.setPersonNote),
    async saveName(userId: string, name: string) {
      // A refusal throws here, so the news goes out for accepted names alone.
      await save(userId, cleanContactName(name), nameOf, putContactName, api.setContactName)
      nameNews.emit()
    },

    /** Keeps notes and names fresh until the answer is called. */
    follow(): () => void {
      // The stored names belong to whoever is being signed in: the first picture shows them already.
      if (api.placeholder) return () => {}
      let stopped = false

      async function read<T>(ask: () => Promise<T>, take: (answer: T) => void) {
        const stillMine = accountScope(api)
        const before = edits
        // A failure leaves what is shown.
        const answer = await ask().catch(() => null)
        // An empty object still counts as an answer and clears the notes; the null of a failure
        // doesn't.
        if (answer && !stopped && stillMine() && before === edits) take(answer)
      }
      function fetch() {
        const stamp = contactNamesStamp()
        void read(api.contactNames, names => replaceContactNames(names, stamp))
        void read(api.personNotes, fresh => {
          if (!sameFields(fresh, notes.get())) publish(fresh)
        })
      }

      reloadContactNames(online)
      fetch()
      const stop = askWhileSeen(fetch)
      return () => {
        // `stop` ends the asking; this turns away the answers still on their way.
        stopped = true
        stop()
      }
    },
  }
}

type PersonNotes = ReturnType<typeof createPersonNotes>

/**
 * Used where no `NotesStore` is above: nothing to show, and saves resolve without sending.
 */
const outside: PersonNotes = {
  notes: createStore<Notes>({}),
  saveNote: async () => {},
  saveName: async () => {},
  follow: () => () => {},
}

const NotesContext = createContext(outside)

/** Starts over with each messenger object. */
export function NotesStore({ api, children }: { api: MessengerApi; children: ReactNode }) {
  const book = useMemo(() => createPersonNotes(api), [api])
  // What `follow` returns is the cleanup: with a new messenger object the old book stops before
  // the new one starts. As a layout effect it runs before the browser paints.
  useLayoutEffect(() => book.follow(), [book])
  return <NotesContext value={book}>{children}</NotesContext>
}

export function usePersonNotes() {
  const { notes, saveNote, saveName } = useContext(NotesContext)
  return { notes: useStore(notes), saveNote, saveName }
}

export function usePersonNote(userId: string | null | undefined): string | undefined {
  const { notes } = useContext(NotesContext)
  return useStore(notes, all => (userId && all[userId]) || undefined)
}
