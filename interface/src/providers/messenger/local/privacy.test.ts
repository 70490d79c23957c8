/*
 * Runs the chat privacy features through the local messenger API: protection with its wipe, the
 * auto-delete time and photos for one view. Each test builds its own API over a stubbed
 * `localStorage` that answers null to every read, so no test sees what another one saved. Results
 * are checked in the message list and, for protection, through the watchers too.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { createLocalApi } from './api'

const me = { id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' }
const CHAT = 'c-daniyar'

beforeEach(() => vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} }))

it('wipes for everybody what was written while the chat was protected', async () => {
  const api = createLocalApi(me)
  const bodies = async () => (await api.listMessages(CHAT)).map(({ body }) => body)
  const before = await bodies()
  const told: ChatPrivacy[] = []
  const gone: string[] = []
  api.watchChatPrivacy(CHAT, privacy => told.push(privacy))
  api.watchMessages(
    CHAT,
    () => {},
    ({ id, deleted }) => deleted && gone.push(id),
  )

  await api.setChatProtected(CHAT, true)
  // Switching on twice adds one 🔒 notice only, yet the watcher hears both calls, hence true, true,
  // false below.
  await api.setChatProtected(CHAT, true)
  const { id } = await api.sendMessage(CHAT, 'Between us')
  expect(await bodies()).toEqual([...before, '🔒', 'Between us'])
  await api.setChatProtected(CHAT, false)
  expect(await bodies()).toEqual([...before, '🔒', '🔓'])
  expect(gone).toEqual([id])
  expect(told.map(({ protected: on }) => on)).toEqual([true, true, false])
})

it('lets new messages live as long as it was told', async () => {
  const api = createLocalApi(me)
  expect(await api.chatPrivacy(CHAT)).toEqual({ autoDeleteSeconds: null, protected: false })
  await api.setAutoDelete(CHAT, 300)
  const { expiresAt } = await api.sendMessage(CHAT, 'Soon gone')
  // The real clock runs here, so ten seconds of slack are left below the 300 s.
  expect(Date.parse(expiresAt!) - Date.now()).toBeGreaterThan(290_000)
  await api.setAutoDelete(CHAT, 0)
  expect((await api.chatPrivacy(CHAT))?.autoDeleteSeconds).toBeNull()
  expect(await api.chatPrivacy('nowhere')).toBeNull()
  await expect(api.setAutoDelete('nowhere', 300)).rejects.toThrow('VE006')
})

it.each([
  [undefined, 30],
  [0, 300],
  [3, 3],
])(
  'keeps a photo for one view of %s s for so long once it is opened, and no longer',
  async (given, lasts) => {
    // With the clock standing still, the remaining time can be compared exactly.
    vi.useFakeTimers()
    const api = createLocalApi(me)
    const photo = { uri: 'data:,', mime: 'image/png', width: 4, height: 3 }
    const { id } = await api.sendPhoto(CHAT, { ...photo, viewOnce: true, viewOnceSeconds: given })
    const until = await api.openViewOnce(id)
    expect(Date.parse(until!) - Date.now()).toBe(1000 * lasts)
    vi.advanceTimersByTime(1000)
    // Opening again a second later gives the same end, so a second look wins no time.
    expect(await api.openViewOnce(id)).toBe(until)
    await api.closeViewOnce(id)
    expect((await api.listMessages(CHAT)).map(message => message.id)).not.toContain(id)
    const words = await api.sendMessage(CHAT, 'Words')
    // An ordinary message is refused just like an unknown one.
    await expect(api.openViewOnce(words.id)).rejects.toThrow('VE006')
    vi.useRealTimers()
  },
)
