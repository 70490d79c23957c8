/*
 * Checks both hand-offs between screens: shared items that go to one chat by a token, and a
 * deletion that waits for its own chat. Both live in module variables, so each test goes on from
 * what the one before left. It also covers how a payload from outside is split into texts and
 * names of lost files.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { peekDeleteRequest, requestDelete, takeDeleteRequest } from './delete-request'
import { armShare, keepShared, lostSharedFiles, parseShared, type SharedItem, takeShared } from './shared'

afterEach(() => void vi.useRealTimers())

/**
 * With both "%" and "~" in it, this text shows any mistake in decoding.
 */
const hello: SharedItem = { kind: 'text', text: 'Hello, 100% ~' }

it('gives what is shared once, to the chat that was opened last for it', () => {
  const items = [hello]
  keepShared(items)
  const [first, second] = [armShare(), armShare()]
  expect(second).toMatch(/^[\da-z]{8,9}[\da-f]{32}$/)
  // The same array again leaves the second token valid; the equal but new array further down makes
  // the third worthless.
  keepShared(items)
  expect([takeShared(first), takeShared(''), takeShared(second), takeShared(second)]).toEqual([
    [],
    [],
    items,
    [],
  ])
  const third = armShare()
  keepShared([hello])
  expect(takeShared(third)).toEqual([])
})

const payload = JSON.stringify([
  hello,
  { kind: 'text', text: '' },
  { kind: 'text', text: ' \n ' },
  { kind: 'text', text: 'file:///tmp/My%20plan.pdf?1' },
  { kind: 'text', text: '/private/var/x/a%', name: 'a/b\u0007.txt' },
  { kind: 'image', path: '/tmp/a.jpg' },
  null,
  7,
])

// In the encoded payload a bare "~" stays, so reading it as "%" gives "%%22", which fails, and
// plain decoding gets its turn. The last row escapes "~" first for that reason.
it.each([
  ['as it is', payload],
  ['encoded', encodeURIComponent(payload)],
  ['with "~" for "%"', encodeURIComponent(payload).replaceAll('~', '%7E').replaceAll('%', '~')],
])('reads the texts of a payload %s, and names the files that are lost', (_, given) => {
  expect(parseShared(given)).toEqual([hello])
  expect(lostSharedFiles(given)).toEqual(['My plan.pdf', 'ab.txt'])
})

it.each([undefined, '', 'x', '%', '{}', 'null', '"text"'])('finds nothing in %j', given =>
  expect([parseShared(given), lostSharedFiles(given)]).toEqual([[], []]),
)

it('hands a deletion to its own chat, within a minute', () => {
  vi.useFakeTimers()
  requestDelete('c', 'm')
  expect([takeDeleteRequest('other'), peekDeleteRequest('c')]).toEqual([null, 'm'])
  // Exactly 60,000 ms still counts as alive; one more is too late.
  vi.advanceTimersByTime(60_000)
  expect([peekDeleteRequest('c'), takeDeleteRequest('c'), takeDeleteRequest('c')]).toEqual(['m', 'm', null])
  requestDelete('c', 'm')
  vi.advanceTimersByTime(60_001)
  expect(takeDeleteRequest('c')).toBeNull()
})
