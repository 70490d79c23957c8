/*
 * Follows polls of the local API from creation through timed votes, changes of mind and closing.
 * Fake timers let the others' votes arrive on demand, and the storage map lets a second API object
 * continue where the first stopped.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PollDraft, PollUpdate } from '@/lib/messenger/areas/polls'
import { createLocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const kept = new Map<string, string>()
/**
 * The length of the question takes part in the others' choices, so changing these ten characters
 * changes the expected counts.
 */
const draft: PollDraft = {
  question: 'Ten chars?',
  options: ['a', 'b', 'c', 'd'],
  anonymous: false,
  multiple: false,
  correct: null,
}

beforeEach(() => {
  kept.clear()
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('counts the others’ votes as they come, and mine among them also after a reload', async () => {
  const api = createLocalApi(me)
  const updates: PollUpdate[] = []
  api.watchPolls('c-product', update => updates.push(update))
  const { id, body } = await api.createPoll('c-product', draft)
  expect(body).toBe('📊 Ten chars?')
  // The first voter picks (0 + 3 + 10) % 4 = 1 after 2200 ms, the second (7 + 3 + 10) % 4 = 0
  // after 3900 ms.
  vi.advanceTimersByTime(10_000)
  expect(updates.map(({ counts, voters }) => [counts.join(''), voters])).toEqual([
    ['0100', 1],
    ['1100', 2],
  ])
  expect((await api.pollVoters(id)).map(({ name, choices }) => [name, choices])).toEqual([
    ['Тимур Ли', [1]],
    ['Арман Бекетов', [0]],
  ])

  const reloaded = createLocalApi(me)
  // The repeated 1 and the 9, which is no option, are dropped, so this is one vote for option 1.
  // The next vote moves it to option 3 and the number of voters stays at 3.
  expect(await reloaded.votePoll(id, [1, 1, 9])).toMatchObject({ counts: [1, 2, 0, 0], voters: 3, mine: [1] })
  expect(await reloaded.votePoll(id, [3])).toMatchObject({ counts: [1, 1, 0, 1], voters: 3 })
  expect(await reloaded.retractPollVote(id)).toMatchObject({ counts: [1, 1, 0, 0], voters: 2, mine: null })
  expect((await reloaded.pollStates([id, 'none'])).size).toBe(1)
})

it('refuses what is no poll or no vote', async () => {
  const api = createLocalApi(me)
  const { id } = await api.createPoll('c-product', draft)
  const quiz = await api.createPoll('c-product', { ...draft, multiple: true, correct: 2 })
  // Blank options are removed before counting, which leaves one, and a poll needs two.
  const blanks = Array.from({ length: 10 }, () => ' ')
  await expect(api.createPoll('c-product', { ...draft, options: ['one', ...blanks] })).rejects.toThrow(
    'VE060',
  )
  // No choice, only choices that do not exist, and two choices where one is allowed.
  for (const choices of [[], [5, 7], [0, 1]]) await expect(api.votePoll(id, choices)).rejects.toThrow('VE060')
  await expect(api.votePoll('none', [0])).rejects.toThrow('VE006')

  // A vote in a quiz is final: it can be neither changed nor taken back.
  await api.votePoll(quiz.id, [0])
  await expect(api.votePoll(quiz.id, [1])).rejects.toThrow('VE062')
  await expect(api.retractPollVote(quiz.id)).rejects.toThrow('VE062')

  expect((await api.closePoll(id)).closed).toBe(true)
  await expect(api.votePoll(id, [0])).rejects.toThrow('VE061')
  // The others' votes fall due only after closing, so none of them is counted.
  vi.advanceTimersByTime(10_000)
  expect((await api.pollStates([id])).get(id)?.voters).toBe(0)
})
