// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lockSnapshot } from '@/ui/lock/lock'
import { AppModal } from './AppModal'

vi.mock('@/ui/lock/lock', async original => ({
  ...(await original<typeof import('@/ui/lock/lock')>()),
  LockShield: () => ' shield',
  LockCover: () => ' cover',
}))

const open = { on: true, locked: false, covered: false, call: false }
const set = (change: Partial<typeof open>) => act(() => lockSnapshot.set({ ...open, ...change }))
const seen = () => document.querySelector('dialog')!.textContent

let root: Root
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  root = createRoot(document.createElement('div'))
})
afterEach(() => {
  act(() => root.unmount())
  set({})
})

it('asks a sheet to close when the app locks, and covers it until it does', () => {
  const close = vi.fn()
  set({})
  act(() => root.render(<AppModal onRequestClose={close}>sheet</AppModal>))
  set({ covered: true })
  expect([seen(), close.mock.calls.length]).toEqual(['sheet cover', 0])
  set({ locked: true })
  expect([seen(), close.mock.calls.length]).toEqual(['sheet shield', 1])
  set({})
  expect(seen()).toBe('sheet')
})

it('keeps an editor open behind the lock, except while a call holds it open', () => {
  const close = vi.fn()
  set({})
  act(() =>
    root.render(
      <AppModal lock="keep" onRequestClose={close}>
        editor
      </AppModal>,
    ),
  )
  set({ locked: true })
  expect(seen()).toBe('editor shield')
  set({ locked: true, call: true })
  expect(seen()).toBe('editor')
  set({})
  expect([seen(), close.mock.calls.length]).toEqual(['editor', 0])
})

it('leaves a sheet alone that was opened on the lock screen', () => {
  set({ locked: true })
  act(() => root.render(<AppModal>question</AppModal>))
  expect(seen()).toBe('question')
})
