// @vitest-environment jsdom
import { act, type ReactNode, useLayoutEffect, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { publishLock, resetAppLock } from '@/lib/lock/lock'
import { keepPasscode } from '@/lib/lock/records'
import { useCloseOnBack } from '@/router/back'
import { FocusContext, router } from '@/router/router'
import { AppModal } from './AppModal'

vi.mock('@/ui/lock/LockCover', () => ({ LockCover: () => ' cover' }))

/**
 * `act` lets the modals that listen to the lock render again before the next expectation reads the
 * list.
 */
const lock = (changes: Parameters<typeof publishLock>[0]) => act(async () => publishLock(changes))

/** The modals that are open, the top one last. */
const open: HTMLElement[] = []
const seen = () => open.map(node => `${node.ariaLabel}${node.textContent}`)

let root: Root
const draw = (view: ReactNode) => act(async () => root.render(view))

// `showModal` appends to `open` and `close` takes out, so the list follows the order in which the
// dialogs were opened.
beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(HTMLDialogElement.prototype, {
    showModal(this: HTMLElement) {
      open.push(this)
    },
    close(this: HTMLElement) {
      open.splice(open.indexOf(this), 1)
    },
  })
  root = createRoot(document.createElement('div'))
  keepPasscode('any', { digits: 4, autoLock: 60, bio: null })
  publishLock()
})
// The modals go first, so that none is left to react when the lock is reset.
afterEach(async () => {
  await act(async () => root.unmount())
  await act(async () => resetAppLock())
})

// `visible` stays true throughout, since the mock closes nothing. The list empties because the
// modal rests while locked, and the one call comes from `useCloseOnLock`.
it('hides a sheet when the app locks and asks it to close; while the app is away it is covered', async () => {
  const close = vi.fn()
  await draw(<AppModal accessibilityLabel="menu" onRequestClose={close} />)
  await lock({ covered: true })
  expect([seen(), close.mock.calls.length]).toEqual([['menu cover'], 0])
  await lock({ locked: true })
  expect([seen(), close.mock.calls.length]).toEqual([[], 1])
})

it('brings editors back in their old order, and shows what opened meanwhile only then', async () => {
  const inner = <AppModal accessibilityLabel="inner" lock="keep" />
  const editor = (children: ReactNode) => (
    <AppModal accessibilityLabel="editor" lock="keep">
      {children}
    </AppModal>
  )
  await draw(editor(null))
  // Drawn in a second step, so that the editor is open before the one inside it.
  await draw(editor(inner))
  expect(seen()).toEqual(['editor', 'inner'])
  await lock({ locked: true })
  await draw(
    <>
      {editor(inner)}
      <AppModal accessibilityLabel="message" />
      <AppModal accessibilityLabel="question" lock="above" />
    </>,
  )
  // The message opened during the lock and rests like the editors; `above` exempts the question.
  expect(seen()).toEqual(['question'])
  await lock({ locked: false })
  // Where the message lands among the others is left open, so it counts for presence here and is
  // left out of the order below. The question comes first there because it stayed open through the
  // lock.
  expect(seen().toSorted()).toEqual(['editor', 'inner', 'message', 'question'])
  expect(seen().filter(label => label !== 'message')).toEqual(['question', 'editor', 'inner'])
})

it('closes a sheet when another screen comes over its own, and brings an editor back after that', async () => {
  const close = vi.fn()
  // `visible` is read each time the screen is built: once `close` was called, the next draw hides
  // the menu, as a parent would.
  const screen = (inFront: boolean) => (
    <FocusContext value={inFront}>
      <AppModal accessibilityLabel="editor" lock="keep" onRequestClose={close} />
      <AppModal accessibilityLabel="menu" visible={!close.mock.calls.length} onRequestClose={close} />
    </FocusContext>
  )
  const shown: string[][] = []
  // In front, covered, in front again. Both modals rest in the second step, but the editor passes
  // no `close` to `useCovered`, so the count stays at 1.
  for (const inFront of [true, false, true]) {
    await draw(screen(inFront))
    shown.push(seen())
  }
  expect([shown, close.mock.calls.length]).toEqual([[['editor', 'menu'], [], ['editor']], 1])
})

/**
 * The layout effect makes the question appear one render after `now` changes, yet within the same
 * draw.
 */
function Asking({ now }: { now: boolean }) {
  const [asks, ask] = useState(false)
  useLayoutEffect(() => ask(now), [now])
  return asks && <AppModal accessibilityLabel="question" />
}

it('asks above an editor that is just coming back', async () => {
  const screen = (inFront: boolean, asks = false) => (
    <FocusContext value={inFront}>
      <AppModal accessibilityLabel="editor" lock="keep" />
      <Asking now={asks} />
    </FocusContext>
  )
  // The last step uncovers the editor and asks at once; the question must still end up on top.
  for (const step of [screen(true), screen(false), screen(true, true)]) await draw(step)
  expect(seen()).toEqual(['editor', 'question'])
})

function Menu({ onClose }: { onClose: () => void }) {
  useCloseOnBack(true, onClose)
  return null
}

it('gives Back to what opened last, be it a modal or a menu in one', async () => {
  const closed: string[] = []
  const view = (at: number) => (
    <>
      {at > 0 && <Menu onClose={() => closed.push('menu beneath')} />}
      {at > 1 && <AppModal onRequestClose={() => closed.push('modal')} />}
      {at > 2 && <Menu onClose={() => closed.push('menu above')} />}
    </>
  )
  await act(async () => router.push('/devices'))
  // Going up, each step adds one more listener to Back; going down, the top one is gone and the
  // one beneath gets its turn again.
  for (const at of [1, 2, 3, 2, 1]) {
    await draw(view(at))
    const before = closed.length
    history.back()
    // `history.back()` takes effect later. Without the wait, the next draw would change what is on
    // top before Back arrives.
    await act(() => expect.poll(() => closed.length).toBeGreaterThan(before))
  }
  expect(closed).toEqual(['menu beneath', 'modal', 'menu above', 'modal', 'menu beneath'])
})
