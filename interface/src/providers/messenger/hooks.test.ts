// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appActive } from '@/lib/app-active'
import { passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import type { Topic } from '@/lib/messenger/areas/topics'
import { notReady } from '@/lib/messenger/not-ready'
import type { Person } from '@/lib/messenger/records/person'
import { useCalls } from './calls'
import { useDirectory } from './directory'
import { useFolderChanges } from './folder-changes'
import { useChatFolders } from './folders'
import { useMessageSearch } from './message-search'
import { useStories } from './stories'
import { openHook } from './testing'
import { useTopics } from './topics'

const open: { close(): Promise<void> }[] = []
/**
 * The operations of the test are spread last and so replace those of `notReady`.
 */
async function start<T>(operations: Partial<MessengerApi>, use: () => T) {
  const hook = await openHook({ ...notReady, ...operations }, use)
  open.push(hook)
  return hook
}
/**
 * Timers fire inside `act`, so the renders they cause are done before the next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  // `splice(0)` empties the list as well, so no hook is closed twice. Closing comes before the
  // real timers return, while the fake ones can still be cleared.
  for (const hook of open.splice(0)) await hook.close()
  // This store belongs to the module and outlives a test; one that fails during an absence would
  // leave the next test inactive.
  appActive.set(true)
  vi.useRealTimers()
})

it('finds people after a pause in typing; an answer that comes late changes nothing', async () => {
  const answers = new Map<string, (found: Person[]) => void>()
  const searchPeople = vi.fn((query: string) => new Promise<Person[]>(done => answers.set(query, done)))
  // The person found has the query as id, so the list shows which answer it came from.
  const answer = (query: string) => act(async () => answers.get(query)!([{ id: query } as Person]))
  const hook = await start({ searchPeople }, () => useDirectory(''))
  expect(searchPeople).toHaveBeenCalledTimes(1)

  await hook.render(() => useDirectory('a'))
  await pass(200)
  // 200 ms were too short for "a" to be sent, and the new letter starts the pause again. Only "an"
  // is asked for, within the next 260 ms.
  await hook.render(() => useDirectory('an'))
  await pass(260)
  expect(searchPeople.mock.calls).toEqual([[''], ['an']])
  await answer('an')
  // The answer to the empty query arrives after that to "an" and must not replace it.
  await answer('')
  expect(hook.now()).toMatchObject({ people: [{ id: 'an' }], loading: false, error: null })

  searchPeople.mockRejectedValue(new TypeError('Failed to fetch'))
  await act(async () => hook.now().reload())
  await pass(260)
  // A failed reload of the same query keeps the people found before beside the error. A new query
  // that fails shows none, since those people were found for another one.
  expect(hook.now()).toMatchObject({ people: [{ id: 'an' }], error: expect.stringMatching(/\w/) })
  await hook.render(() => useDirectory('ann'))
  await pass(260)
  expect(hook.now()).toMatchObject({ people: [], error: expect.stringMatching(/\w/) })
})

it('searches messages from two letters on', async () => {
  const searchMessages = vi.fn(async () => [{ id: 'h' } as never])
  // Spaces around the query don't count: " a " is one letter and is never sent, while " ab " goes
  // out as "ab" after 300 ms.
  const hook = await start({ searchMessages }, () => useMessageSearch(' a '))
  await pass(1000)
  expect(searchMessages).not.toHaveBeenCalled()
  await hook.render(() => useMessageSearch(' ab '))
  await pass(299)
  expect(searchMessages).not.toHaveBeenCalled()
  await pass(1)
  expect(searchMessages).toHaveBeenCalledWith('ab', undefined)
  expect(hook.now()).toMatchObject({ hits: [{ id: 'h' }], searching: false })
  const channels = { kinds: ['channel' as const], conversationIds: [] }
  // The same word with another filter is a new search. It counts as searching at once, though the
  // request waits for the pause again.
  await hook.render(() => useMessageSearch('ab', channels))
  expect(hook.now().searching).toBe(true)
  await pass(300)
  expect(searchMessages).toHaveBeenLastCalledWith('ab', channels)
  // Below two letters the old hits go immediately, with no pause to wait for.
  await hook.render(() => useMessageSearch('a'))
  expect(hook.now()).toMatchObject({ hits: [], error: null })
  searchMessages.mockRejectedValue(new TypeError('Failed to fetch'))
  await hook.render(() => useMessageSearch('abc'))
  await pass(300)
  expect(hook.now()).toMatchObject({ hits: [], searching: false, error: expect.any(TypeError) })
})

it('reads stories again after a long absence', async () => {
  const listStories = vi.fn(async () => [])
  const hook = await start({ listStories }, useStories)
  expect([listStories.mock.calls.length, hook.now().loading]).toEqual([1, false])
  const leaveFor = async (ms: number) => {
    appActive.set(false)
    await pass(ms)
    appActive.set(true)
    // Leaves room after the return for a read that doesn't start at once. An absence of 30 seconds
    // causes none, one of two minutes causes one.
    await pass(6000)
  }
  await leaveFor(30_000)
  expect(listStories).toHaveBeenCalledTimes(1)
  await leaveFor(120_000)
  expect(listStories).toHaveBeenCalledTimes(2)
})

it('shows nothing of an account that was left, also when its answer comes late', async () => {
  passArea('ann')
  let answer = (_list: never[]) => {}
  // `answer` is replaced by each request, so it settles the latest one.
  const ask = vi.fn(() => new Promise<never[]>(done => (answer = done)))
  const hook = await start({ listCalls: ask, listStories: async () => [{ authorId: 'a' } as never] }, () => ({
    ...useStories(),
    ...useCalls(),
  }))
  const shown = () => [hook.now().authors.length, hook.now().calls.length]
  await act(async () => answer([{ id: 'c' } as never]))
  expect(shown()).toEqual([1, 1])
  // This reload is still unanswered when the account changes. Both lists must be empty right after
  // the change, and must stay so when the answer for the account before arrives.
  await act(async () => hook.now().reload())
  await act(async () => passArea('bob'))
  expect(shown()).toEqual([0, 0])
  await act(async () => answer([{ id: 'c' } as never]))
  expect(shown()).toEqual([0, 0])
  // The area is module state too and would otherwise stay "bob" for the tests that follow.
  await act(async () => passArea(null))
})

it('shows a group’s topics the same on two screens, and one again that could not be deleted', async () => {
  const topic = (id: string) => ({ id, title: id }) as Topic
  let stored = [topic('a'), topic('b'), topic('c')]
  const api: Partial<MessengerApi> = {
    listTopics: async () => stored,
    async createTopic(_group, title) {
      stored = [...stored, topic(title)]
      return title
    },
    deleteTopic: async () => {
      throw new Error('not_admin')
    },
  }
  const first = await start(api, () => useTopics('g', true))
  const second = await start(api, () => useTopics('g', false))
  // Joined ids check the order along with the content: a topic put back at the end would give
  // "acdb" instead of "abcd".
  const ids = (hook: typeof first) =>
    hook
      .now()
      .topics.map(({ id }) => id)
      .join('')
  let id: string | undefined
  await act(async () => {
    id = await second.now().create('d')
  })
  expect([id, ids(first), ids(second)]).toEqual(['d', 'abcd', 'abcd'])

  let refused: Promise<unknown> | undefined
  await act(async () => {
    // The rejection is caught where it arises and only its message kept, so it can be awaited
    // after `act` without being reported as unhandled.
    refused = first
      .now()
      .remove('b')
      .catch(error => error.message)
  })
  expect([await refused, ids(second)]).toEqual(['not_admin', 'abcd'])
})

const useFolders = () => ({ ...useChatFolders(), ...useFolderChanges() })

it('keeps folders in order; one that could not be deleted comes back to its place', async () => {
  const refusals: (() => void)[] = []
  // The folder is spread last, so a position that was sent wins over the 1. The page sends the
  // next free place: 0, 1, 2.
  const saveChatFolder = vi.fn(async (folder: FolderToSave) => ({ id: folder.title, position: 1, ...folder }))
  const folder = (title: string) => ({ title, kinds: [], conversationIds: [] })
  const hook = await start(
    {
      listChatFolders: async () => [],
      saveChatFolder,
      // The deletion hangs until the test calls the refusal, which leaves time to save another
      // folder in between.
      deleteChatFolder: () => new Promise((_, fail) => refusals.push(() => fail(new Error('no')))),
    },
    useFolders,
  )
  const titles = () => hook.now().list?.map(({ title }) => title)
  for (const title of ['one', 'two', 'three']) await act(async () => void hook.now().save(folder(title)))
  expect(saveChatFolder.mock.calls.map(([{ position }]) => position)).toEqual([0, 1, 2])

  let refused: Promise<unknown> | undefined
  await act(async () => {
    refused = hook
      .now()
      .remove('two')
      .catch(() => 'refused')
  })
  expect(titles()).toEqual(['one', 'three'])
  await act(async () => void hook.now().save(folder('four')))
  await act(async () => refusals[0]!())
  // "two" returns between its old neighbours and "four" stays. Putting back the whole list from
  // before the deletion would lose "four".
  expect([await refused, titles()]).toEqual(['refused', ['one', 'two', 'three', 'four']])

  const one = hook.now().list![0] as ChatFolder
  saveChatFolder.mockClear()
  await act(async () => void hook.now().toggleChat(one, 'c'))
  const [[sent]] = saveChatFolder.mock.calls as [[FolderToSave]]
  // `in` tells a missing position from an undefined one: a change of chats must send none, so that
  // it can't move the folder.
  expect([sent.conversationIds, 'position' in sent]).toEqual([['c'], false])

  // Another device has deleted it.
  saveChatFolder.mockRejectedValueOnce(new Error('no_subject'))
  // Unlike the refused deletion, this failure is not undone: the folder no longer exists, so "one"
  // leaves the list.
  await act(
    async () =>
      void hook
        .now()
        .toggleChat(one, 'd')
        .catch(() => {}),
  )
  expect(titles()).toEqual(['two', 'three', 'four'])
})

it('a folder keeps what another computer has changed in it since the start', async () => {
  let stored: ChatFolder = { id: 'f', title: 'Work', position: 0, kinds: ['group'], conversationIds: ['old'] }
  let line = Promise.resolve()
  const hook = await start(
    {
      listChatFolders: async () => [stored],
      saveChatFolder: async folder => {
        // Already resolved during the first ten saves; later a pending promise takes its place and
        // holds the saves back.
        await line
        stored = { ...stored, ...folder, id: 'f', position: 0 }
        return stored
      },
    },
    useFolders,
  )
  const atStart = hook.now().list![0]!
  // The page still shows "Work" with the chat "old". The first toggle has to build on what is
  // stored now, or it would write both back.
  stored = { ...stored, title: 'Office', kinds: ['group', 'channel'], conversationIds: [] }
  for (let n = 0; n < 10; n++) {
    const folder = hook.now().list![0]!
    await act(async () => void hook.now().toggleChat(folder, `here${n}`))
    // The other computer adds a chat after each toggle. With n = 0 the stored chats are here0,
    // there0, and the next toggle must append here1 without dropping there0.
    stored = { ...stored, conversationIds: [...stored.conversationIds, `there${n}`] }
  }
  const chats = Array.from({ length: 10 }, (_, n) => [`here${n}`, `there${n}`]).flat()
  expect(stored).toEqual({ ...atStart, title: 'Office', kinds: ['group', 'channel'], conversationIds: chats })

  let arrive = () => {}
  line = new Promise(done => {
    arrive = done
  })
  // The second toggle comes while the save of the first is held up. Built on the chats stored at
  // that moment, it would overwrite "one"; both must arrive, in order.
  for (const chat of ['one', 'two'])
    await act(async () => void hook.now().toggleChat(hook.now().list![0]!, chat))
  await act(async () => arrive())
  expect(stored.conversationIds).toEqual([...chats, 'one', 'two'])
})

it('shows by itself what changed elsewhere, and a sheet that was open before takes nothing of it back', async () => {
  let stored: ChatFolder = { id: 'f', title: 'Work', position: 0, kinds: [], conversationIds: ['old'] }
  const saveChatFolder = async (folder: FolderToSave) => {
    stored = { ...stored, ...folder, id: 'f', position: 0 }
    return stored
  }
  const hook = await start({ listChatFolders: async () => [stored], saveChatFolder }, useFolders)
  const before = hook.now().list![0]!
  stored = { ...stored, conversationIds: ['old', 'there'] }
  // No operation is called here: the page has to read the folders again by itself within this
  // time.
  await pass(61_000)
  expect(hook.now().list).toEqual([stored])
  // The second argument is the folder as the sheet opened with it. Only the title differs from it,
  // so the older chat list is no change and "there" stays.
  await act(async () => void hook.now().save({ ...before, title: 'Office' }, before))
  expect(stored).toMatchObject({ title: 'Office', conversationIds: ['old', 'there'] })
})
