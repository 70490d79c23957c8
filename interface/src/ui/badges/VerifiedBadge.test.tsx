// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'

// Only `label` is needed: the marks are shown without `explain`, so title and copy go unused.
vi.mock('@/i18n/start', () => ({ useStartI18n: () => ({ text: { verified: { label: 'Official' } } }) }))

async function open() {
  // The badge keeps its list and its `started` flag in the module, so each test needs a fresh
  // copy. The context must be imported after the reset too, or provider and badge would hold
  // different contexts.
  vi.resetModules()
  const { MessengerContext } = await import('@/providers/messenger/context')
  const { VerifiedBadge } = await import('./VerifiedBadge')
  const page = document.createElement('div')
  const root = createRoot(page)
  const show = (api: Partial<MessengerApi>, channels: string[]) =>
    act(async () =>
      root.render(
        <MessengerContext value={api as MessengerApi}>
          {channels.map((id, i) => (
            <VerifiedBadge key={i} conversationId={id} />
          ))}
        </MessengerContext>,
      ),
    )
  return { show, marks: () => page.querySelectorAll('[aria-label=Official]').length }
}

const ten = Array<string>(10).fill('news')

beforeEach(() => void vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))

it('asks once for all marks, and only after sign-in', async () => {
  const { show, marks } = await open()
  const early = vi.fn(async () => [])
  // A placeholder api makes `load` return before it sets `started`, so the real api can still ask.
  await show({ placeholder: true, verifiedConversations: early }, ten)
  const verifiedConversations = vi.fn(async () => ['news'])
  await show({ verifiedConversations }, [...ten, 'gossip'])
  // Ten marks ask in the same pass, but the first sets the flag before it awaits. `gossip` is not
  // in the answer, hence 10 marks out of 11.
  expect([early.mock.calls.length, verifiedConversations.mock.calls.length, marks()]).toEqual([0, 1, 10])
})

it('asks again after a failure, with the next mark', async () => {
  const { show, marks } = await open()
  const api = {
    verifiedConversations: vi.fn(async () => ['news']).mockRejectedValueOnce(new Error('offline')),
  }
  await show(api, ['news'])
  expect(marks()).toBe(0)
  // The api is the same object, so the first mark's effect doesn't run again. The newly mounted
  // second mark asks, and the shared list then lights both.
  await show(api, ['news', 'news'])
  expect(marks()).toBe(2)
})
