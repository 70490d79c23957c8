/*
 * Follows the store of replied-to messages under a fake clock: batching, retries, late answers,
 * deletions and expiry. Async advances let the fetch promises settle; the plain ones start a fetch
 * and leave its answer outstanding, which opens the gap that some tests need.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageView } from './records/message'
import { createParentStore, missingParents } from './reply-parents'

const message = (id: string, replyToId?: string): MessageView => ({
  id,
  replyToId,
  body: id,
  senderId: 'anna',
  createdAt: '2026-03-01T10:00:00Z',
  mine: false,
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('looks for each parent once, and not for what is loaded or still being sent', () => {
  const messages = [
    message('a'),
    message('b', 'a'),
    message('c', 'x'),
    message('d', 'draft-1'),
    message('e', 'x'),
  ]
  // 'a' is loaded, 'draft-1' is a draft, and 'x' is wanted twice but listed once.
  expect(missingParents(messages)).toEqual(['x'])
})

it('fetches what is wanted together, and tells what is gone', async () => {
  // Answers without 'b', which is how the store learns that 'b' is gone.
  const fetch = vi.fn(async (_: string[]) => [message('a')])
  const changed = vi.fn()
  const parents = createParentStore(fetch, changed)
  parents.want(['a'])
  parents.want(['a', 'b'])
  expect([parents.get('a'), parents.get('c')]).toEqual(['pending', undefined])
  await vi.advanceTimersByTimeAsync(0)
  expect([parents.get('a'), parents.get('b')]).toEqual([message('a'), 'gone'])
  // Neither a found nor a gone parent is asked for again, so the count stays at one call even a
  // minute later.
  parents.want(['a', 'b'])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch.mock.calls).toEqual([[['a', 'b']]])
  expect(changed).toHaveBeenCalledTimes(1)
})

it('tries four times, then rests for half a minute', async () => {
  const fetch = vi.fn(async (): Promise<MessageView[]> => {
    throw new Error('offline')
  })
  const parents = createParentStore(fetch, () => {})
  // Gives the total of calls so far, not those of this step; the waits add up from one step to the
  // next.
  const triesAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return fetch.mock.calls.length
  }
  parents.want(['a'])
  expect([
    await triesAfter(0),
    await triesAfter(1500),
    await triesAfter(4000),
    await triesAfter(9999),
  ]).toEqual([1, 2, 3, 3])
  // The third wait is 10,000 ms: 9999 passed without a call, and this one completes it.
  expect(await triesAfter(1)).toBe(4)
  // The fourth failure started the rest of 30,000 ms, so a question at 29,999 is ignored and one a
  // millisecond later is taken.
  await triesAfter(29_999)
  parents.want(['a'])
  expect(await triesAfter(0)).toBe(4)
  // A parent that could not be fetched still reads as pending, since a later question may find it.
  expect(parents.get('a')).toBe('pending')
  await triesAfter(1)
  parents.want(['a'])
  expect(await triesAfter(0)).toBe(5)
})

it('looks for a new parent at once, also while another waits for its next try', async () => {
  const fetch = vi.fn(async (): Promise<MessageView[]> => {
    throw new Error('offline')
  })
  const parents = createParentStore(fetch, () => {})
  parents.want(['a'])
  // Covers the second try of 'a', after which it waits 4000 ms. The question for 'b' replaces that
  // timer and takes 'a' along.
  await vi.advanceTimersByTimeAsync(1500)
  parents.want(['b'])
  await vi.advanceTimersByTimeAsync(0)
  expect(fetch.mock.calls).toEqual([[['a']], [['a']], [['a', 'b']]])
})

it('drops an answer that comes after its chat has closed', async () => {
  const changed = vi.fn()
  const parents = createParentStore(async () => [message('a')], changed)
  parents.want(['a'])
  // Starts the fetch but leaves its answer outstanding, so the closing falls between the two.
  vi.advanceTimersByTime(0)
  parents.dispose()
  await vi.advanceTimersByTimeAsync(0)
  expect(changed).not.toHaveBeenCalled()
})

it('follows what becomes of a parent, also while it is being fetched', async () => {
  const changed = vi.fn()
  const parents = createParentStore(async ids => ids.map(id => message(id)), changed)
  const tell = (id: string, deleted: boolean) =>
    parents.hear([{ id, body: 'Edited', editedAt: '2026-03-01T11:00:00Z', deleted }])
  parents.want(['a', 'b'])
  vi.advanceTimersByTime(0)
  // 'b' is deleted while loading; the answer that still contains it must not bring it back.
  tell('b', true)
  await vi.advanceTimersByTimeAsync(0)
  expect([parents.get('a'), parents.get('b')]).toEqual([message('a'), 'gone'])
  tell('a', false)
  expect(parents.get('a')).toMatchObject({ body: 'Edited' })
  tell('a', true)
  changed.mockClear()
  // The store has no entry for this id, so there is nothing to announce.
  tell('unknown', true)
  expect([parents.get('a'), changed.mock.calls.length]).toEqual(['gone', 0])
})

it('quotes no words of a message whose time is over', async () => {
  const vanishing = (id: string, ms: number) => ({
    ...message(id),
    expiresAt: new Date(Date.now() + ms).toISOString(),
  })
  const changed = vi.fn()
  const parents = createParentStore(async () => [vanishing('fetched', 5000)], changed)
  parents.want(['fetched'])
  parents.keep([vanishing('kept', 9000)])
  const known = () => ['fetched', 'kept'].map(id => (parents.get(id) === 'gone' ? 'gone' : 'there'))
  await vi.advanceTimersByTimeAsync(4000)
  expect(known()).toEqual(['there', 'there'])
  changed.mockClear()
  await vi.advanceTimersByTimeAsync(2000)
  // At 6000 ms the expiry timer has fired once, shortly after 5000, and is armed again for 'kept',
  // which ends at 9000.
  expect([known(), changed.mock.calls.length]).toEqual([['gone', 'there'], 1])
  await vi.advanceTimersByTimeAsync(4000)
  expect([known(), changed.mock.calls.length]).toEqual([['gone', 'gone'], 2])
})
