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
  expect(Date.parse(expiresAt!) - Date.now()).toBeGreaterThan(290_000)
  await api.setAutoDelete(CHAT, 0)
  expect((await api.chatPrivacy(CHAT))?.autoDeleteSeconds).toBeNull()
  expect(await api.chatPrivacy('nowhere')).toBeNull()
  await expect(api.setAutoDelete('nowhere', 300)).rejects.toThrow('VE006')
})
