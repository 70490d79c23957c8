// @vitest-environment jsdom
import { act, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import { nameAccount } from '@/lib/messenger/account-scope'
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { AuthProvider } from '@/providers/auth/auth'
import { authState } from '@/providers/auth/state'
import { ConversationsStore } from '@/providers/messenger/chat-list/chat-list'
import { putContactName } from '@/providers/messenger/contact-names'
import { MessengerContext } from '@/providers/messenger/context'
import type { ChatSession } from './session'
import { useChat } from './use-chat'

vi.mock('@/lib/sounds', () => ({ playSent() {}, playReceived() {} }))

/** Many short waits: after one long one a busy machine may still owe the chat a turn. */
const settle = () =>
  act(async () => {
    // Ten waits of 3 ms inside act, so that the updates they bring are rendered before the test
    // goes on.
    for (let turn = 0; turn < 10; turn++) await new Promise(done => setTimeout(done, 3))
  })

function Screen({ focusId, seen }: { focusId: string | null; seen: ChatSession[] }) {
  // Keeps what each render got, so the last entry is the current state. StrictMode renders twice,
  // so the number of entries says nothing.
  seen.push(useChat('c', focusId))
  return null
}

/**
 * The focus is an index into the messages, not an id. Without one, index -1 finds nothing and the
 * chat opens with null.
 */
async function show(messages: number, focus?: number) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadAllTexts()
  const me = authState.get().profile!.id
  const server = createScriptedServer()
  server.addPerson(me, 'Me')
  server.addPerson('bob', 'Bob')
  server.addChat({ id: 'c', members: [me, 'bob'] })
  for (let i = 0; i < messages; i++) server.write('c', 'bob', `b${i}`)
  // Each call gives another messenger for the same account, which is what a reconnect looks like
  // to the hook.
  const connect = () => {
    const api = server.connect(me)
    nameAccount(api, me)
    return api
  }

  const seen: ChatSession[] = []
  const root = createRoot(document.createElement('div'))
  let given = { api: connect(), focusId: server.messagesOf('c', me)[focus ?? -1]?.id ?? null }
  async function change(next: Partial<typeof given>) {
    // What isn't named stays as it was: a new messenger keeps the focus, and a new focus keeps the
    // messenger.
    given = { ...given, ...next }
    act(() =>
      root.render(
        <StrictMode>
          <AuthProvider>
            <I18nProvider>
              <MessengerContext value={given.api}>
                <ConversationsStore api={given.api}>
                  <Screen focusId={given.focusId} seen={seen} />
                </ConversationsStore>
              </MessengerContext>
            </I18nProvider>
          </AuthProvider>
        </StrictMode>,
      ),
    )
    await settle()
  }
  await change({})
  return { server, connect, change, last: () => seen.at(-1)!, end: () => act(() => root.unmount()) }
}

it('gives the same operations for life, and one new object for one changed message', async () => {
  const { server, last, change, connect, end } = await show(500)
  // The chat opens with only a part of the 500, and the comparison below needs them all.
  while (last().hasOlder) await act(() => last().loadOlder())
  const before = last()
  expect([before.messages.length, before.loading, before.missing]).toEqual([500, false, false])
  const { id } = before.messages[200]!
  await act(() => server.connect('bob').toggleReaction(id, '👍', true))
  await settle()
  const after = last()
  // Compares by identity, place by place: only the message with the reaction, at index 200, may be
  // another object.
  expect(after.messages.filter((message, i) => message !== before.messages[i]).map(each => each.id)).toEqual([
    id,
  ])

  // A new name brings a new messenger, which has nothing new to tell.
  await change({ api: connect() })
  // The same array, not just equal contents, or the whole list would be drawn again.
  expect(last().messages).toBe(after.messages)
  // Compared with the functions from before both the reaction and the new messenger.
  for (const [name, value] of Object.entries(last()))
    if (typeof value === 'function') expect(value, name).toBe(before[name as keyof ChatSession])

  act(() => putContactName('bob', 'Bobby'))
  // Bob wrote the first message and is also the other person of this direct chat, so one name
  // changes both.
  expect([last().messages[0]!.senderName, last().conversation!.title]).toEqual(['Bobby', 'Bobby'])
  end()
})

it('leads from an old message to the newest ones', async () => {
  // Opens around b20, near enough to the start to include b0 and far from b399.
  const { last, change, end } = await show(400, 20)
  expect(last().messages.map(({ body }) => body)).toContain('b0')
  expect(last().messages.at(-1)!.body).not.toBe('b399')
  await change({ focusId: null })
  // The newest 60 of 400 are b340 to b399. The messages around b20 are gone, as a list with both
  // would have a gap.
  expect(last().messages.map(({ body }) => body)).toEqual(Array.from({ length: 60 }, (_, i) => `b${340 + i}`))
  expect(last().hasOlder).toBe(true)
  end()
})
