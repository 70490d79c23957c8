// @vitest-environment jsdom
import { act, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import type { MessengerApi } from '@/lib/messenger/api'
import { AuthProvider } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { MessengerProvider } from '@/providers/messenger/provider'
import { useChatListActions, useConversations, useUnreadTotal } from './chat-list'

/**
 * Renders are counted per component. StrictMode may render twice, so tests compare with an earlier
 * count and not with a fixed number.
 */
const seen = { total: 0, badges: 0, actions: 0, lists: 0 }
let api: MessengerApi

function Badge() {
  // Hands the tests the same messenger that the provider gives the components.
  api = useMessenger()
  seen.total = useUnreadTotal()
  seen.badges += 1
  return null
}
function Actions() {
  useChatListActions()
  seen.actions += 1
  return null
}
function List() {
  useConversations()
  seen.lists += 1
  return null
}

/**
 * Runs inside act, so that state changes set off by timers and promises are drawn before the next
 * check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const change = async (run: () => Promise<unknown>) => {
  await act(run)
  // The list follows a change with a delay, so time has to pass before the total is read.
  await pass(2000)
}
let close = () => {}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  // What one test has stored must not become the first picture of the next.
  localStorage.clear()
  await act(loadAllTexts)
  const root = createRoot(document.createElement('div'))
  close = () => root.unmount()
  await act(async () =>
    root.render(
      <StrictMode>
        <I18nProvider>
          <AuthProvider>
            <MessengerProvider>
              <Badge />
              <Actions />
              <List />
            </MessengerProvider>
          </AuthProvider>
        </I18nProvider>
      </StrictMode>,
    ),
  )
  await pass(2000)
})
afterEach(async () => {
  // Unmounts while the fake timers are still in place.
  await act(async () => close())
  vi.useRealTimers()
})

it('counts what is unread in all chats but the archived ones, muted or not', async () => {
  expect(seen.total).toBe(16)
  await change(() => api.setMuted('c-kitchen', true))
  expect(seen.total).toBe(16)
  await change(() => api.archiveConversation('c-family', true))
  // The archived chat takes its 3 unread messages out of the 16.
  expect(seen.total).toBe(13)
})

it('draws a badge anew only for another number, and what only acts never', async () => {
  // A copy, because the components go on counting in the same object.
  const before = { ...seen }
  await change(() => api.editMessage('m3', 'Other words'))
  // The edited text changes a row, so the list is drawn again; the total stays equal, and the
  // actions are one lasting object.
  expect(seen.lists).toBeGreaterThan(before.lists)
  expect(seen).toMatchObject({ badges: before.badges, actions: before.actions })
})
