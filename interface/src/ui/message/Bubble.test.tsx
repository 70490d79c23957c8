// @vitest-environment jsdom
import { act, Profiler } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import type { MessageView } from '@/lib/messenger/records/message'
import { ThemeProvider } from '@/theme/provider'
import { LaneWidth } from '@/ui/chat/lane'
import { Bubble } from './Bubble'
import { type BubbleProps, sameMessage } from './bubble-props'

const drawn: string[] = []

vi.mock('./Content', async original => {
  const { Content } = await original<typeof import('./Content')>()
  return {
    Content: (props: Parameters<typeof Content>[0]) => (
      <Profiler id={props.message.id} onRender={id => drawn.push(id)}>
        <Content {...props} />
      </Profiler>
    ),
  }
})

const messageOf = (n: number, part: Partial<MessageView> = {}): MessageView => ({
  id: `m${n}`,
  body: `Message ${n}`,
  // In series of three; every tenth answers the one before it.
  senderId: `person-${Math.floor(n / 3) % 4}`,
  senderName: 'Anna',
  createdAt: new Date(1_777_000_000_000 + n * 1000).toISOString(),
  mine: false,
  replyToId: n % 10 === 0 ? `m${n - 1}` : null,
  reactions: [{ emoji: '👍', sticker: null, count: 1, mine: false }],
  ...part,
})

type Chat = { messages: MessageView[]; lane?: number; extra?: (id: string) => Partial<BubbleProps> }

const parents = new Map<string, MessageView>()

/** As a chat has to hand them on: the same object until something about it changes. */
function parentOf(id: string, messages: MessageView[]) {
  const now = messages.find(message => message.id === id)
  const before = parents.get(id)
  const parent = now && before && sameMessage(now, before) ? before : now
  if (parent) parents.set(id, parent)
  return parent
}

const Rows = ({ messages, lane = 600, extra }: Chat) => (
  <LaneWidth value={lane}>
    {messages.map((message, index) => (
      <Bubble
        key={message.id}
        conversationId="chat"
        message={structuredClone(message)}
        parent={message.replyToId ? parentOf(message.replyToId, messages) : undefined}
        headed={messages[index - 1]?.senderId !== message.senderId}
        tailed={messages[index + 1]?.senderId !== message.senderId}
        onReact={() => {}}
        onLink={() => {}}
        onActions={() => {}}
        {...extra?.(message.id)}
      />
    ))}
  </LaneWidth>
)

let root: Root
/** Which messages a change of the chat draws. */
function show(chat: Chat): string[] {
  drawn.length = 0
  act(() =>
    root.render(
      <ThemeProvider>
        <I18nProvider>
          <Rows {...chat} />
        </I18nProvider>
      </ThemeProvider>,
    ),
  )
  return [...drawn].sort()
}

const messages = Array.from({ length: 500 }, (_, n) => messageOf(n + 1000))
const only = (id: string, props: Partial<BubbleProps>) => (each: string) => (each === id ? props : {})

beforeAll(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadAllTexts()
  root = createRoot(document.createElement('div'))
})
beforeEach(() => void show({ messages }))
afterAll(() => act(() => root.unmount()))

it('draws no message for what happens around it', () => {
  expect(show({ messages })).toEqual([])
  expect(show({ messages, extra: () => ({ onOpenFile: () => {} }) })).toEqual([])
})

it('draws a changed message and those that quote it', () => {
  const changed = (n: number, part: Partial<MessageView>) =>
    messages.map(message => (message.id === `m${n}` ? { ...message, ...part } : message))
  expect(show({ messages: changed(1234, { reactions: [] }) })).toEqual(['m1234'])
  expect(show({ messages: changed(1239, { body: 'Edited' }) })).toEqual(['m1234', 'm1239', 'm1240'])
})

it('draws what arrives, and its neighbour when their series changes', () => {
  const more = [...messages, messageOf(1500, { replyToId: null, senderId: messages.at(-1)!.senderId })]
  expect(show({ messages: more, extra: only('m1500', { fresh: true }) })).toEqual(['m1499', 'm1500'])
  expect(show({ messages: more })).toEqual(['m1500'])

  const older = Array.from({ length: 100 }, (_, n) => messageOf(n + 900))
  expect(show({ messages: [...older, ...more] })).toEqual([...older.map(({ id }) => id), 'm1000'].sort())
})

it('draws a flashing message twice, and all for a menu or another width', () => {
  expect(show({ messages, extra: only('m1100', { flash: true }) })).toEqual(['m1100'])
  expect(show({ messages })).toEqual(['m1100'])
  expect(show({ messages, extra: only('m1100', { onSwipeReply: () => {} }) })).toEqual(['m1100'])
  show({ messages })
  expect(show({ messages, extra: () => ({ dimmed: true }) })).toHaveLength(500)
  show({ messages })
  expect(show({ messages, lane: 348 })).toHaveLength(500)
})

it('stays the same element when a sent message gets its id', () => {
  const page = document.body.appendChild(document.createElement('div'))
  const other = createRoot(page)
  const sent = (message: MessageView) => {
    act(() =>
      other.render(
        <ThemeProvider>
          <I18nProvider>
            <Bubble conversationId="chat" message={message} fresh onReact={() => {}} onLink={() => {}} />
          </I18nProvider>
        </ThemeProvider>,
      ),
    )
    return page.querySelector('[class*=enters]')
  }
  const draft = messageOf(1, { id: 'draft-1', mine: true, status: 'pending' })
  const before = sent(draft)
  expect(before).not.toBeNull()
  expect(sent({ ...draft, id: 'm1', status: 'sent' })).toBe(before)
  act(() => other.unmount())
})
