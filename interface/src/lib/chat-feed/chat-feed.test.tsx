// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'
import { type ChatFeed, useShareChatFeed, useSharedChatFeed } from './chat-feed'
import { deliverGameResult, listenGameResults } from './game-results'

let feed: ChatFeed | null = null
const sent: string[] = []

/**
 * Sends under its own name, so that the list shows which chat's way to send was used.
 */
function Chat({ name, messages }: { name: string; messages: readonly MessageView[] }) {
  useShareChatFeed('chat', messages, async text => void sent.push(`${name}: ${text}`), true)
  return null
}

function Panel() {
  feed = useSharedChatFeed('chat')
  return null
}

it('lends the feed of the chat that came last, with its newest messages and way to send', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body)
  const show = (chats: Record<string, readonly MessageView[]>) => {
    // The key keeps a chat mounted from one step to the next, so new messages reach it as an
    // update and not as a new arrival.
    const views = Object.entries(chats).map(([name, messages]) => (
      <Chat key={name} name={name} messages={messages} />
    ))
    // The panel comes before the chats, so it has to render again once one of them shares its
    // feed.
    act(() => root.render([<Panel key="panel" />, ...views]))
    void feed?.send('hello')
    return feed?.messages
  }
  // Three separate empty arrays: toBe compares identity, which tells them apart.
  const [early, late, newest] = [[], [], []]
  expect(show({ early })).toBe(early)
  expect(show({ early, late })).toBe(late)
  expect(show({ late: newest })).toBe(newest)
  expect(show({})).toBeUndefined()
  // Four steps but three messages: with no chat left there is no feed to send through.
  expect(sent).toEqual(['early: hello', 'late: hello', 'late: hello'])
  act(() => root.unmount())
})

it('hands a result to the listener that came last, or to nobody', () => {
  const [first, second] = [vi.fn(), vi.fn()]
  const stopFirst = listenGameResults('chat', first)
  const stopSecond = listenGameResults('chat', second)
  // Stopping the earlier listener must leave the later one in place.
  stopFirst()
  expect([deliverGameResult('chat', 'won'), deliverGameResult('other', 'won')]).toEqual([true, false])
  stopSecond()
  expect(deliverGameResult('chat', 'again')).toBe(false)
  expect([first.mock.calls, second.mock.calls]).toEqual([[], [['won']]])
})
