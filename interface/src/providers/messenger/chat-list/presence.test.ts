// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { isOnline } from '@/lib/media-kinds/people'
import { pass, twoPeople } from '@/providers/messenger/chat/testing'
import { tellPresence } from '@/providers/messenger/tell-presence'

const { now, requests } = twoPeople()

it('whoever is there has a dot all the time, and whoever leaves loses it', async () => {
  const { followMessenger } = await import('./follow')
  const { createShownList } = await import('./shown-list')
  const leave = tellPresence(now.server.connect('bob'))
  await pass(5000)
  const list = createShownList()
  const followed = followMessenger(list, now.page.api, () => ({ loadFailed: '', language: 'en' }))
  const chat = now.page.open('c')
  await pass(1000)

  /** In the list, and in the chat's header. */
  const dots = () => [list.rows()[0], chat.now().conversation].map(each => isOnline(each?.peerLastSeenAt))
  const missing: number[] = []
  // Ten minutes cover more than six spans of 90 seconds, the life of one dot, so a refresh that
  // comes too late leaves a gap in one of these samples.
  for (let second = 0; second < 600; second++) {
    await pass(1000)
    if (dots().includes(false)) missing.push(second)
  }
  expect(missing).toEqual([])

  leave()
  await pass(120_000)
  expect(dots()).toEqual([false, false])
  const before = requests('listConversations').length
  await pass(600_000)
  // Whoever has left keeps an old time, for which the list must not ask again and again. What
  // remains is the poll once a minute: 600 000 / 60 000 = 10.
  expect(requests('listConversations').length - before).toBeLessThanOrEqual(10)
  followed.close()
})
