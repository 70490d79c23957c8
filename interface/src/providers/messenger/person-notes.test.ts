// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PERSON_NOTES_KEY } from '@/lib/accounts/areas'
import { nameAccount, passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'
import { contactName } from './contact-names'
import { createPersonNotes } from './person-notes'

let server: ScriptedServer
let api: MessengerApi
let book: ReturnType<typeof createPersonNotes>
let stop = () => {}

// Note and name are on the server before the book exists, and storage is empty, so what a test
// finds in the book came with the first answers. `pass(0)` lets those in.
beforeEach(async () => {
  vi.useFakeTimers()
  localStorage.clear()
  server = createScriptedServer()
  api = server.connect('me')
  nameAccount(api, 'me')
  await api.setPersonNote('ann', 'Architect')
  await api.setContactName('ann', 'Annie')
  book = createPersonNotes(api)
  stop = book.follow()
  await pass(0)
})
afterEach(() => {
  stop()
  passArea(null)
  vi.useRealTimers()
})
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const stored = () => JSON.parse(localStorage.getItem(PERSON_NOTES_KEY) ?? 'null')

it('reads notes and names, and keeps them for the next start', async () => {
  expect([book.notes.get(), contactName('ann')]).toEqual([{ ann: 'Architect' }, 'Annie'])
  // The second book is not followed, so it can have the note from storage alone.
  expect([createPersonNotes(api).notes.get(), stored()]).toEqual([{ ann: 'Architect' }, { ann: 'Architect' }])
  await api.setPersonNote('ann', 'Builder')
  await pass(60_000)
  expect(book.notes.get()).toEqual({ ann: 'Builder' })
})

// A placeholder's `follow` returns before it reloads names or asks anything, so Annie outlasts the
// minute.
it('leaves the stored names alone until it is known who is signed in', async () => {
  stop()
  stop = createPersonNotes({ ...notReady, placeholder: true }).follow()
  await pass(60_000)
  expect(contactName('ann')).toBe('Annie')
})

it('takes back only the note that was refused', async () => {
  // One entry for each request: Ann's note is lost on the way there, Bob's arrives.
  const lost = [true, false]
  server.link.fateOf = () => ({ there: 50, lost: lost.shift() ? 'there' : undefined })
  // The refusal is awaited before the clock moves, else the rejection would come with nobody
  // handling it.
  const refused = expect(book.saveNote('ann', 'Wrong')).rejects.toThrow('fetch')
  // Two spaces and 90 letters: trimmed to 90, then cut to 80.
  const saved = book.saveNote('bob', `  ${'x'.repeat(90)}`)
  expect(book.notes.get()).toEqual({ ann: 'Wrong', bob: 'x'.repeat(80) })
  await Promise.all([pass(100), refused, saved])
  expect(book.notes.get()).toEqual({ ann: 'Architect', bob: 'x'.repeat(80) })
  expect(stored()).toEqual(book.notes.get())
})

it.each([
  ['before', 60_000],
  ['while', 59_900],
])('lets an answer asked for %s a change was saved undo neither a note nor a name', async (_when, ms) => {
  // The server is asked again at 60,000 ms and answers at 60,500. In the second case the change
  // leaves at 59,900 and arrives at 60,100, so the answer was made without it. The count of edits
  // has moved by the time it comes, and it is dropped.
  server.link.fateOf = ({ operation }) => (operation.startsWith('set') ? { there: 200 } : { back: 500 })
  await pass(ms)
  void book.saveNote('ann', 'Painter')
  void book.saveName('ann', 'Anna')
  await pass(2000)
  expect([book.notes.get().ann, contactName('ann')]).toEqual(['Painter', 'Anna'])
})

/** The account changes while this is on its way; what does the next one find? */
async function leaveDuring(...requests: Promise<unknown>[]) {
  passArea('other')
  // What was stored until now goes, so anything counted below was written late.
  localStorage.clear()
  await Promise.all([...requests, pass(2000)])
  return [localStorage.length, contactName('ann'), contactName('bob')]
}

it('brings no answer for an account into the next one', async () => {
  server.link.fateOf = ({ operation }) => (operation.startsWith('set') ? {} : { back: 500 })
  // The minute ends with a new round of reads under way. Their answers hold both texts and are due
  // 500 ms later, after the account has changed.
  await Promise.all([api.setPersonNote('bob', 'Secret'), api.setContactName('bob', 'Secret'), pass(60_000)])
  expect(await leaveDuring()).toEqual([0, undefined, undefined])
})

it('brings no refused change of an account into the next one', async () => {
  server.link.fateOf = () => ({ there: 500, lost: 'there' })
  // Both fail 500 ms on, when another account is current, so neither puts its former text back.
  const refused = [book.saveNote('ann', 'Secret'), book.saveName('bob', 'Secret')].map(saving =>
    expect(saving).rejects.toThrow(),
  )
  expect(await leaveDuring(...refused)).toEqual([0, undefined, undefined])
})
