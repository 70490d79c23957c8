// @vitest-environment jsdom
import { act } from 'react'
import { expect, it, vi } from 'vitest'
import { nameAccount, passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { openHook } from '@/providers/messenger/testing'
import { useSelection } from './useSelection'
import { useSelectionActs } from './useSelectionActs'

// A run that ends normally calls refresh; this empty one spares the test the chat list's provider.
vi.mock('@/providers/messenger/chat-list/chat-list', () => ({
  useChatListActions: () => ({ refresh() {} }),
}))

it('leaves and reads nothing more once another account is here', async () => {
  // Holds the resolvers of pending calls, so the test decides when an answer comes.
  const answers: (() => void)[] = []
  const slow = vi.fn(() => new Promise<never>(done => answers.push(done as () => void)))
  // One mock serves both names, so one count covers both rounds: 'read' begins with markRead,
  // 'remove' with getConversation, as the chats are groups.
  const [markRead, getConversation, leaveGroup] = [slow, slow, vi.fn()]
  const api = { markRead, getConversation, leaveGroup } as unknown as MessengerApi
  const chats = ['a', 'b'].map(id => ({ id, kind: 'group', unread: 1 }) as ConversationRow)
  for (const begin of ['read', 'remove'] as const) {
    nameAccount(api, 'ann')
    const confirm = vi.spyOn(globalThis, 'confirm').mockReturnValue(true)
    const screen = await openHook(api, () => {
      const selection = useSelection(chats)
      return { ...selection, ...useSelectionActs(selection, false) }
    })
    act(() => screen.now().start('a'))
    act(() => screen.now().toggle('b'))
    await act(async () => screen.now()[begin]())
    // The account changes while the answer for 'a' is still pending. A count of 1 then shows that
    // 'b' was never begun, and 0 that 'a' wasn't left after its late answer.
    passArea('bob')
    await act(async () => answers.shift()!())
    expect([slow.mock.calls.length, leaveGroup.mock.calls.length]).toEqual([1, 0])
    slow.mockClear()
    confirm.mockRestore()
    await screen.close()
  }
})
