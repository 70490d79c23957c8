import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

let api: LocalApi

beforeEach(() => {
  vi.stubGlobal('localStorage', undefined)
  api = createLocalApi({ id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' })
})
afterEach(() => vi.unstubAllGlobals())

const listed = async () => (await api.listConversations()).map(({ id }) => id)

it('finds public channels by a part of their name or address, but no groups and none that are closed', async () => {
  const found = async (query: string) => (await api.searchChannels(query)).map(({ id }) => id)
  expect(await found(' @Almaty_T')).toEqual(['c-almaty'])
  expect(await found('о')).toEqual(['c-almaty', 'c-kitchen', 'c-tech'])
  expect([await found('@'), await found('Семья')]).toEqual([[], []])
})

it('leaves a channel and comes back by its address, with all its posts', async () => {
  const posts = await api.listMessages('c-almaty')
  await api.unsubscribeChannel('c-almaty')
  expect(await listed()).not.toContain('c-almaty')
  expect(await api.findChannel(' @ALMATY_today ')).toMatchObject({ id: 'c-almaty', joined: false })

  expect(await api.subscribeChannel('almaty_today')).toBe('c-almaty')
  expect(await api.findChannel('almaty_today')).toMatchObject({ joined: true, subscribers: 3 })
  expect(await api.listMessages('c-almaty')).toEqual(posts)
  await expect(api.subscribeChannel('nobody')).rejects.toThrow('no_channel')
})

it('lets everybody leave but the owner', async () => {
  await expect(api.leaveGroup('c-product')).rejects.toThrow('owner_cannot_leave')
  await api.leaveGroup('c-family')
  expect(await listed()).toHaveLength(7)
})
