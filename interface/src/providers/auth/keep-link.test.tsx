// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { PENDING_JOIN_KEY, takePending } from '@/lib/links/pending'
import { AuthProvider } from './auth'
import { useLinkAllowed } from './keep-link'
import { authState, changeAuth } from './state'

/**
 * Shows "allowed" when the link may be used; false renders as empty text.
 */
const Link = () => useLinkAllowed(PENDING_JOIN_KEY, 'token') && 'allowed'

test('a link waits for whoever signs in, and after they have seen it for nobody but them', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The test needs a person here: importing `auth` starts the demo when no backend is set.
  const someone = authState.get()
  const nobody = { loading: false, profile: null }
  // Each call mounts the component afresh, so it doesn't remember who saw the link in an earlier
  // part.
  const open = () => {
    const root = createRoot(document.body)
    act(() =>
      root.render(
        <AuthProvider>
          <Link />
        </AuthProvider>,
      ),
    )
    return root
  }

  // Nobody has seen the link and no session has ended, so it is kept without an owner.
  changeAuth(nobody)
  const early = open()
  expect([takePending(PENDING_JOIN_KEY, someone.profile!.id), document.body.textContent]).toEqual([
    'token',
    '',
  ])
  act(() => early.unmount())

  changeAuth(someone)
  const late = open()
  expect(document.body.textContent).toBe('allowed')
  // Signing out by hand sets no `ended`, so nothing may be kept.
  act(() => changeAuth(nobody))
  expect([takePending(PENDING_JOIN_KEY, someone.profile!.id), document.body.textContent]).toEqual([null, ''])
  act(() => late.unmount())

  changeAuth(someone)
  const ended = open()
  // Another account that is kept here comes at once.
  act(() => changeAuth({ profile: null, loading: true, ended: someone.profile!.id }))
  // The other account asks first: it gets nothing, and its asking must not use up the link.
  expect([
    takePending(PENDING_JOIN_KEY, 'other'),
    takePending(PENDING_JOIN_KEY, someone.profile!.id),
  ]).toEqual([null, 'token'])
  act(() => ended.unmount())
})
