// @vitest-environment jsdom
import { act, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'

beforeEach(() => {
  localStorage.clear()
  // Sign-in state and providers live in modules, so each test loads its own; the variables of a
  // backend must not reach the next test.
  vi.resetModules()
  vi.unstubAllEnvs()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
})

/**
 * A set counts distinct objects: repeated renders with the same one, as under StrictMode, add
 * nothing.
 */
function Screen({ useApi, seen }: { useApi: () => MessengerApi; seen: Set<MessengerApi> }) {
  seen.add(useApi())
  return null
}

/** The app with fresh modules; `seen` are the objects that screens were given. */
async function start() {
  // Loaded here and not at the top, so that the variables and mocks a test has set up beforehand
  // take effect.
  const { AuthProvider } = await import('@/providers/auth/auth')
  const { authState, changeAuth } = await import('@/providers/auth/state')
  const { MessengerProvider } = await import('./provider')
  const { useMessenger } = await import('./context')
  const { I18nProvider, loadAllTexts } = await import('@/i18n/start')
  await loadAllTexts()
  const seen = new Set<MessengerApi>()
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <StrictMode>
        <I18nProvider>
          <AuthProvider>
            <MessengerProvider>
              <Screen useApi={useMessenger} seen={seen} />
            </MessengerProvider>
          </AuthProvider>
        </I18nProvider>
      </StrictMode>,
    ),
  )
  // Merges into the signed-in profile; with nobody signed in it stays null.
  const change = (fields: object) =>
    act(async () => {
      const { profile } = authState.get()
      changeAuth({ profile: profile && { ...profile, ...fields } })
    })
  const nobody = () => act(async () => changeAuth({ profile: null }))
  return { seen, change, nobody, last: () => [...seen].at(-1)! }
}

it('gives screens one object, until others see me differently', async () => {
  const app = await start()
  expect(app.seen.size).toBe(1)
  await app.change({ bio: 'New', avatarUrl: 'blob:1' })
  expect(app.seen.size).toBe(1)
  await app.change({ displayName: 'New' })
  await app.change({ nameColor: 4 })
  // One at the start, one for the name and one for its colour; bio and picture made none.
  expect(app.seen.size).toBe(3)
  expect((await app.last().sendMessage('c-family', 'Hello')).senderName).toBe('New')
})

it('refuses what was asked for the account that has left', async () => {
  const app = await start()
  const { accountScope } = await import('@/lib/messenger/account-scope')
  const stillMine = accountScope(app.last())
  // A new name makes a new object for the same account, so the older scope still holds. Signing
  // out ends it, while the object for nobody has a scope of its own.
  await app.change({ displayName: 'New' })
  expect(stillMine()).toBe(true)
  await app.nobody()
  expect([stillMine(), accountScope(app.last())()]).toEqual([false, true])
})

it('is empty with a backend while nobody is signed in, and stores no demo', async () => {
  vi.stubEnv('VELMO_BACKEND_URL', 'https://velmo.example/sb')
  vi.stubEnv('VELMO_BACKEND_KEY', 'key')
  const app = await start()
  await app.nobody()
  expect(await app.last().listConversations()).toEqual([])
  await expect(app.last().sendMessage('c-family', 'Hello')).rejects.toThrow('not_ready')
  expect(localStorage.getItem('kiv.demo.state.v2')).toBeNull()
})

it('stores nothing of an account whose answers come after another one has taken over', async () => {
  const { createScriptedServer } = await import('@/lib/messenger/scripted/server')
  const { passArea } = await import('@/lib/messenger/account-scope')
  const server = createScriptedServer()
  server.addPerson('ann', 'Ann')
  server.addChat({ id: 'c', members: ['demo-user', 'ann'] })
  server.write('c', 'ann', 'Secret')
  // Registered before `start` loads the provider. Each account gets its own connection to the same
  // server, by its id.
  vi.doMock('./remote/api', () => ({
    createRemoteApi: (_: null, { id }: { id: string }) => server.connect(id),
  }))
  vi.useFakeTimers()
  const app = await start()
  // The app loads it after the first list, and the clock here doesn't wait for files.
  await import('./prefetch')
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  await app.last().setPersonNote('ann', 'Secret')
  await app.last().setContactName('ann', 'Secret')
  // The chat is read ahead five seconds after the first list; the rest is asked for again every minute.
  await pass(4900)
  // 4900 ms is just before the reading ahead at 5000, so its requests and those of the next minute
  // all hang unanswered.
  server.link.freeze()
  const before = server.link.requests.length
  await pass(60_000)
  const asked = new Set(server.link.requests.slice(before).map(({ operation }) => operation))
  // Shows that each kind of answer is really on its way; otherwise the check at the end could pass
  // with nothing to store.
  expect([...asked].sort()).toEqual([
    'chatPrivacy',
    'contactNames',
    'getConversation',
    'listConversations',
    'listMessages',
    'personNotes',
  ])

  passArea('other')
  // From here on, anything stored with the text comes from a late answer.
  localStorage.clear()
  await app.change({ id: 'other' })
  // The held answers come now, with the other account in charge.
  server.link.thaw()
  await pass(10_000)
  expect(JSON.stringify({ ...localStorage })).not.toContain('Secret')
  vi.useRealTimers()
  // `resetModules` doesn't undo a mock, so it would reach later tests.
  vi.doUnmock('./remote/api')
})
