// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { BodyContext } from './chat-body'
import { createBody } from './create-body'
import { type ChatPart, chatRowsOf, perChat, plugIn } from './parts'
import { Slots } from './slots'

type Args = Parameters<typeof createBody>

const openBody = (id: string) =>
  createBody({ id } as Args[0], { session: { messages: [] }, rows: [] } as unknown as Args[1], {} as Args[2])

it('shows what features have for a place in the order of the place, while it applies', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const named = (name: string) => ({ View: () => name })
  plugIn([
    { Strip: { pinned: named('pinned ') } },
    { Strip: { tabs: { ...named('tabs '), when: now => !now.layers.has('search') } } },
    { Strip: { playback: named('playing ') } },
  ])
  const body = openBody('a')
  const page = document.createElement('div')
  const shown = createRoot(page)
  await act(async () =>
    shown.render(
      <BodyContext value={body}>
        <Slots place="Strip" names={['playback', 'tabs', 'pinned']} />
      </BodyContext>,
    ),
  )
  expect(page.textContent).toBe('playing tabs pinned ')
  const end = await act(async () => body.open('search', () => {}))
  expect(page.textContent).toBe('playing pinned ')
  await act(async () => end())
  expect(page.textContent).toBe('playing tabs pinned ')
  await act(async () => shown.unmount())
})

it('joins what features do and keep, for each chat apart', () => {
  const seen = perChat(() => new Set<string>())
  const [report, leave] = [vi.fn(), vi.fn()]
  const parts: ChatPart[] = [
    { actions: body => ({ onFailed: id => void seen(body).add(id) }), chatRows: () => ({ on: { report } }) },
    { chatRows: () => ({ hasNote: true, on: { leave } }) },
  ]
  plugIn(parts)
  const [one, other] = [openBody('a'), openBody('a')]
  one.actions.onFailed?.('m1')
  expect([[...seen(one)], [...seen(other)]]).toEqual([['m1'], []])
  expect(chatRowsOf(one)).toEqual({ hasNote: true, on: { report, leave } })
})
