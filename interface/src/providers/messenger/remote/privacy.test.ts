import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { until } from '../../../../../server/testing'
import { startRemote } from './core/testing'

let server: Awaited<ReturnType<typeof startRemote>>
beforeAll(async () => {
  server = await startRemote()
})
afterAll(() => server.close())

it('reads and follows what the other one sets, and asks an older backend only once', async () => {
  const [ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  const chat = await ann.api.openDm(bob.id)
  const told: ChatPrivacy[] = []
  const stop = ann.api.watchChatPrivacy(chat, privacy => told.push(privacy))
  await until(() => ann.db.getChannels().every(({ state }) => state === 'joined'))
  await bob.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 3600 })
  await until(() => told.length > 0)
  expect(told).toEqual([{ autoDeleteSeconds: 3600, protected: false }])
  expect(await ann.api.chatPrivacy(chat)).toEqual(told[0])

  server.cutSockets()
  await bob.db.rpc('set_protected', { p_conversation: chat, p_on: true })
  await until(() => told.at(-1)!.protected)
  stop()

  server.hide('protected of conversations')
  expect(await ann.api.chatPrivacy(chat)).toBeNull()
  const sent = vi.spyOn(globalThis, 'fetch')
  expect(await ann.api.chatPrivacy(chat)).toBeNull()
  expect(sent).not.toHaveBeenCalled()
})
