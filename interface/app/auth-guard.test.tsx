// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { AuthProvider } from '@/providers/auth/auth'
import { authState, changeAuth } from '@/providers/auth/state'
import { pathOf, router, stack } from '@/router/router'
import { topOf } from '@/router/stack'
import { AuthGuard } from './auth-guard'

const path = () => pathOf(topOf(stack.get()))

test('a signed-out person finds only the start and what is open to all', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The account that the state begins with, kept so that it can sign in again further down.
  const someone = authState.get()
  const nobody = { loading: false, profile: null }
  const root = createRoot(document.body)
  router.replace('/(tabs)/chats')
  // While the account is loading the guard waits, so the chats stay although there is no profile
  // yet.
  changeAuth({ loading: true, profile: null })
  act(() =>
    root.render(
      <AuthProvider>
        <AuthGuard />
      </AuthProvider>,
    ),
  )
  expect(path()).toBe('/chats')
  act(() => changeAuth(nobody))
  expect(path()).toBe('/')
  // The guard resets the stack instead of pushing, so no screen of before is left to go back to.
  expect(router.canGoBack()).toBe(false)

  act(() => router.push('/chat/1'))
  expect(path()).toBe('/')
  act(() => router.push('/u/anna'))
  // The route's first part, `u`, is on the guard's open list; `chat` isn't.
  expect(path()).toBe('/u/anna')
  act(() => changeAuth(someone))
  act(() => router.push('/chat/1'))
  expect(path()).toBe('/chat/1')
  act(() => changeAuth(nobody))
  expect(path()).toBe('/')
  act(() => root.unmount())
})
