/*
 * Runs two people against a test backend to check that privacy settings reach the other side, live
 * and after a lost connection, and that missing columns are asked for only once.
 */
import { expect, it, vi } from 'vitest'
import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()

it('reads and follows what the other one sets, and asks an older backend only once', async () => {
  const { server, ann, bob, chat } = here
  const told: ChatPrivacy[] = []
  const stop = ann.api.watchChatPrivacy(chat, privacy => told.push(privacy))
  await listening(ann)
  await bob.api.setAutoDelete(chat, 3600)
  await until(() => told.at(-1)?.autoDeleteSeconds === 3600)
  expect(await ann.api.chatPrivacy(chat)).toEqual({ autoDeleteSeconds: 3600, protected: false })

  // The change is made while the sockets are cut, so Ann has to learn of it by catching up.
  server.cutSockets()
  await bob.api.setChatProtected(chat, true)
  await until(() => told.at(-1)!.protected)
  stop()

  server.hide('protected of conversations')
  expect(await ann.api.chatPrivacy(chat)).toBeNull()
  // The spy starts after the first null, so it proves that the second call answers from the
  // remembered flag.
  const sent = vi.spyOn(globalThis, 'fetch')
  expect(await ann.api.chatPrivacy(chat)).toBeNull()
  expect(sent).not.toHaveBeenCalled()
})
