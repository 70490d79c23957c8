// @vitest-environment jsdom
import { act, type ReactElement } from 'react'
import { expect, it, vi } from 'vitest'
import { nameAccount } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { storage } from '@/lib/storage/storage'
import { openHook } from '@/providers/messenger/testing'
import { useIsHeld } from '@/router/router'
import { ConversationGate, type Need } from './ConversationGate'

// Only `useIsHeld` is replaced, the rest of the router stays real. Nothing is held until a test
// says otherwise.
vi.mock('@/router/router', async original => ({
  ...(await original<object>()),
  useIsHeld: vi.fn(() => () => false),
}))

const channel = (mine: Partial<ConversationView>) => ({ kind: 'channel', ...mine }) as ConversationView
const [owner, admin, reader] = (['owner', 'admin', 'member'] as const).map(myRole => channel({ myRole }))
const writer = channel({ myRole: 'admin', myRights: ['post'] })
/**
 * An empty list of rights is not the same as none: in the table below `admin`, without a list, may
 * post, and this one may not.
 */
const limited = channel({ myRole: 'admin', myRights: [] })
const lost = new Error('Failed to fetch')
const refused = new Error('permission denied')
/**
 * It doesn't settle, so a case with it sees what stands before any answer.
 */
const never = new Promise<never>(() => {})

type Answer = ConversationView | null | Error | Promise<never>

/**
 * The gate is called as a plain function, so the tests read the element it returns: a Fragment
 * around 'inside', or a Screen whose one child tells by its props what is shown.
 */
type Shown = ReactElement<{ children: 'inside' | ReactElement<{ icon?: string; error?: unknown }> }>

const inside = (shown: unknown) => (shown as Shown).props.children === 'inside'

/**
 * Gives each look an id of its own, so that what one case keeps in storage can't reach the next.
 */
let chats = 0

/**
 * Opens the gate once and sums up what it shows: 'inside', the icon of an empty state, 'try again'
 * for a child with an `error`, or 'waits' for a child with neither.
 */
async function look(
  need: Need,
  answer: Answer,
  kept?: ConversationView,
  more: Partial<MessengerApi> = {},
  id = `c${++chats}`,
) {
  // Must be stored before the hook opens, as the copy from an earlier visit. With `never` as the
  // answer, this copy alone lets one in.
  if (kept) storage.setJson(`velmo.cache.chat.${id}`, { messages: [], conversation: kept })
  const getConversation = async () => {
    if (answer instanceof Error) throw answer
    return answer
  }
  const hook = await openHook({ ...notReady, getConversation, ...more }, () =>
    ConversationGate({ id, need, title: 'Title', children: 'inside' }),
  )
  // Lets the answer arrive and the renders it causes finish before anything is read.
  await act(async () => {})
  const { children } = (hook.now() as Shown).props
  await hook.close()
  if (children === 'inside') return children
  const { icon, error } = children.props
  return icon ?? (error ? 'try again' : 'waits')
}

const no = 'lock-closed-outline'
const gone = 'chatbubbles-outline'

// A kept copy opens the gate while the answer is out or the network fails, but an answer outranks
// it: `reader` over a kept `admin` gives the lock, null the missing conversation. Without a copy,
// a network error offers another try, while a refusal reads as a missing conversation.
it.each<[string, Need, Answer, ConversationView | undefined]>([
  ['inside', 'member', reader!, undefined],
  ['inside', 'post', owner!, undefined],
  ['inside', 'post', admin!, undefined],
  ['inside', 'post', writer, undefined],
  [no, 'members', writer, undefined],
  [no, 'post', limited, undefined],
  ['inside', 'admin', limited, undefined],
  [no, 'admin', reader!, undefined],
  ['inside', 'admin', never, admin],
  [no, 'admin', reader!, admin],
  ['inside', 'admin', lost, admin],
  [gone, 'admin', null, admin],
  [gone, 'admin', refused, undefined],
  ['try again', 'admin', lost, undefined],
  ['waits', 'admin', never, undefined],
])('shows %s to who needs "%s"', async (shown, need, answer, kept) => {
  expect(await look(need, answer, kept)).toBe(shown)
})

it('asks nothing for no conversation, nor for a guest', async () => {
  // `more` is spread last in `look`, so this takes the place of the usual answer.
  const getConversation = () => expect.unreachable()
  expect(await look('member', null, undefined, { getConversation }, '')).toBe(gone)
  expect(await look('member', null, undefined, { getConversation, placeholder: true })).toBe('waits')
})

it.each([
  ['lets whoever has typed something finish, for this account and this chat alone', true],
  ['shows out whoever has lost the right and nothing else', false],
])('%s', async (_, unsaved) => {
  vi.mocked(useIsHeld).mockReturnValue(() => unsaved)
  // Read at each request, so a new value here is what the next request brings.
  let answer: ConversationView | null = admin!
  const getConversation = async () => answer
  const listeners = new Set<() => void>()
  const watchMembers = (_id: string, changed: () => void) => {
    listeners.add(changed)
    return () => listeners.delete(changed)
  }
  const api = { ...notReady, getConversation, watchMembers }
  const gate = (id: string) => () =>
    ConversationGate({ id, need: 'info', title: 'Title', children: 'inside' })
  const hook = await openHook(api, gate('mine'))
  await act(async () => {})
  expect(inside(hook.now())).toBe(true)
  answer = reader!
  // Faked only after the first answer is in; the second that passes below covers any delay between
  // the news and the new request.
  vi.useFakeTimers()
  for (const tell of listeners) tell()
  await act(() => vi.advanceTimersByTimeAsync(1000))
  // The right is lost in both cases, and only what is unsaved keeps the visit going.
  expect(inside(hook.now())).toBe(unsaved)
  vi.useRealTimers()
  // A visit counts for its own id alone, so `reader` stays out of another chat even while
  // something is held.
  await hook.render(gate('other'))
  await act(async () => {})
  expect(inside(hook.now())).toBe(false)
  // The spread makes a new api object, and a visit is compared by identity, so even the first chat
  // no longer counts as entered.
  await hook.render(gate('mine'), { ...api })
  await act(async () => {})
  expect(inside(hook.now())).toBe(false)
  await hook.close()
})

it('keeps nobody inside once the conversation is gone', async () => {
  let answer: ConversationView | null = owner!
  const listeners = new Set<() => void>()
  const watchMembers = (_id: string, changed: () => void) => {
    listeners.add(changed)
    return () => listeners.delete(changed)
  }
  const api = { ...notReady, getConversation: async () => answer, watchMembers }
  const hook = await openHook(api, () =>
    ConversationGate({ id: 'deleted', need: 'info', title: 'Title', children: 'inside' }),
  )
  await act(async () => {})
  expect(inside(hook.now())).toBe(true)
  answer = null
  vi.useFakeTimers()
  for (const tell of listeners) tell()
  await act(() => vi.advanceTimersByTimeAsync(1000))
  vi.useRealTimers()
  // What is admitted is the conversation itself, so null shuts the gate whatever the visit says.
  expect(inside(hook.now())).toBe(false)
  await hook.close()
})

it('begins anew for another account that may be here as well, and not for a new name', async () => {
  const apiOf = (account: string) => {
    const api = { ...notReady, getConversation: async () => owner! }
    nameAccount(api, account)
    return api
  }
  const gate = () => ConversationGate({ id: 'shared', need: 'info', title: 'Title', children: 'inside' })
  const hook = await openHook(apiOf('ann'), gate)
  const visit = async () => {
    await act(async () => {})
    expect(inside(hook.now())).toBe(true)
    // React drops the state below when this key changes. It is made of account and id, so a new
    // api object for 'ann' must keep it and one for 'bob' must not.
    return (hook.now() as Shown).key
  }
  const first = await visit()
  await hook.render(gate, apiOf('ann'))
  expect(await visit()).toBe(first)
  await hook.render(gate, await act(async () => apiOf('bob')))
  expect(await visit()).not.toBe(first)
  await hook.close()
})
