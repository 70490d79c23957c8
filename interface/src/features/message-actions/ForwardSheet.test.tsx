// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { ForwardSheet } from './ForwardSheet'
import { forwardTo, type Source, startPostForward } from './forwarding'

// The picker is reduced to the author's name, so the page's text tells whether the sheet is open
// and for what.
vi.mock('./ForwardPicker', () => ({
  ForwardPicker: ({ subject }: { subject?: { author: string } }) => subject?.author,
}))

it('asks only where something was forwarded from; what failed follows the person', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  const root = createRoot(page)
  // Another key makes React mount a fresh sheet, as moving to another view would.
  const open = (view: string) => act(async () => root.render(<ForwardSheet key={view} />))
  // Every send fails, which is what brings the picker back after `forwardTo`.
  const refuse = () => Promise.reject(new Error('cannot_post'))
  const from = { api: () => ({ sendMessage: refuse }), text: () => ({ chat: {}, common: {} }) }
  const start = () =>
    act(async () =>
      startPostForward(
        from as unknown as Source,
        { message: null, link: 'l', channel: 'News', sample: '' },
        () => {},
      ),
    )
  await open('feed')
  await start()
  expect(page.textContent).toBe('News')
  await open('chat')
  // The fresh sheet doesn't take over a question that was asked in the view before.
  expect(page.textContent).toBe('')

  await start()
  await act(async () => forwardTo([{ id: 'c' } as ConversationRow], false, ''))
  expect(page.textContent).toBe('News')
  await open('feed')
  // After the failed send the subject shows in a newly mounted sheet too, unlike the unanswered
  // question above.
  expect(page.textContent).toBe('News')
  await act(async () => root.unmount())
})
