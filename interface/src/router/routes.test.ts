/*
 * Checks that addresses and places turn into each other without loss, and that any text, however
 * broken, still opens some screen. `placeAt` reads a page address, `addressOf` writes it, and
 * `placeOf` tries the route table first and falls back to `placeAt`. The last test covers the key
 * by which chat screens are told apart.
 */
import { expect, test } from 'vitest'
import { chatScreenKey, keepChatsApartWhile } from './chat-key'
import { addressOf, placeAt, placeOf, routeNames } from './routes'

test.each([
  ['/', 'index', {}],
  ['/chats', '(tabs)/chats', {}],
  ['/g', 'g/index', {}],
  ['/g/chess?chat=7', 'g/[game]', { game: 'chess', chat: '7' }],
  ['/c/velmo/0b5e', 'c/[handle]/[post]', { handle: 'velmo', post: '0b5e' }],
  ['/chat/a%20b%2Fc?focus=m1&focus=m2', 'chat/[id]', { id: 'a b/c', focus: ['m1', 'm2'] }],
  ['/no/such/place?x=1', '+not-found', { address: '/no/such/place?x=1' }],
])('%s opens %s and is written the same way', (address, route, params) => {
  expect(placeAt(address)).toEqual({ route, params })
  expect(addressOf(placeAt(address))).toBe(address)
})

test('every screen finds its way back from its own address', () => {
  const filled = { id: '1', author: '1', handle: '1', post: '1', token: '1', game: '1' }
  // `+not-found` writes only its `address` parameter, which is missing here. `settings` shares
  // "/settings" with the tab, which stands earlier in the table and wins; only `placeOf`, going by
  // the name, reaches the other.
  const alone = routeNames.filter(name => name !== '+not-found' && name !== 'settings')
  for (const route of alone) expect(placeAt(addressOf({ route, params: filled })).route).toBe(route)
  expect(placeAt('/settings').route).toBe('(tabs)/settings')
  expect(placeOf('/settings').route).toBe('settings')
})

test('addresses that others have written open something, whatever they hold', () => {
  expect(placeAt('/chats/?q=%E0%A4%A').route).toBe('(tabs)/chats')
  // The cut-off escape can't be decoded, so the raw text becomes the id instead of an error.
  expect(placeAt('/chat/%E0%A4%A')).toEqual({ route: 'chat/[id]', params: { id: '%E0%A4%A' } })
  expect(placeAt('//[').route).toBe('+not-found')
})

test('moves name a place by its route or by a filled address', () => {
  expect(placeOf({ pathname: '/chat/[id]', params: { id: '5' } })).toEqual(placeOf('/chat/5'))
  expect(placeOf({ pathname: '/g' }).route).toBe('g/index')
  expect(placeOf('/(tabs)/people').route).toBe('(tabs)/people')
  expect(placeOf('/').route).toBe('index')
})

test('a chat screen is known by chat, topic and message, unless chats are kept apart', () => {
  expect(chatScreenKey('chat/[id]', { id: 'a', focus: ['m1', 'm2'] })).toBe('a||m1')
  // From here a number ends each key, so even equal parameters give two keys. The setting outlasts
  // the call, hence the false at the end.
  keepChatsApartWhile(() => true)
  const first = chatScreenKey('chat/[id]', { id: 'a' })
  expect(first).toMatch(/^a\|\|\|\d+$/)
  expect(chatScreenKey('chat/[id]', { id: 'a' })).not.toBe(first)
  keepChatsApartWhile(() => false)
})
