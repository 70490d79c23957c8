// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { CONTACT_NAMES_KEY } from '@/lib/accounts/areas'
import { passArea } from '@/lib/messenger/account-scope'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import {
  contactName,
  contactNames,
  contactNamesStamp,
  conversationShownTitle,
  forgetContactNames,
  putContactName,
  reloadContactNames,
  replaceContactNames,
  withConversationNames,
  withHitNames,
  withMessageNames,
} from './contact-names'

beforeEach(() => {
  localStorage.clear()
  // After the clearing, as it reads the storage. It also turns storing on again, which the demo
  // test turns off, and empties the peers noted by earlier tests.
  reloadContactNames(true)
})
/**
 * Gives null when nothing is stored under the key.
 */
const stored = () => JSON.parse(localStorage.getItem(CONTACT_NAMES_KEY) ?? 'null')

it('stores names cleaned, and takes stored ones only as far as they are names', () => {
  putContactName('ann', '  Ann   from\n work ')
  putContactName('bob', 'x'.repeat(60))
  // The emoji takes two UTF-16 units, so the text has 49. A cut at 48 would split it, so it goes
  // as a whole and 47 remain.
  putContactName('eve', `${'x'.repeat(47)}👍`)
  expect(stored()).toEqual({ ann: 'Ann from work', bob: 'x'.repeat(48), eve: 'x'.repeat(47) })
  // Blank and empty names both remove the entry, which leaves only Bob.
  putContactName('ann', ' ')
  putContactName('eve', '')
  expect(Object.keys(stored())).toEqual(['bob'])

  // The first name is trimmed, the second is empty after trimming, and the third isn't a string,
  // so only one is left.
  localStorage.setItem(CONTACT_NAMES_KEY, '{"a":" Ann ","b":" ","c":5}')
  reloadContactNames(true)
  expect(contactNames()).toEqual({ a: 'Ann' })
  forgetContactNames()
  expect([contactNames(), stored()]).toEqual([{}, null])
})

it('lets no older answer of the server undo a name given here', () => {
  // Stands for the moment the server was asked. The name given next raises the counter, so the
  // answer with this stamp is ignored, while one with a fresh stamp is taken.
  const stamp = contactNamesStamp()
  putContactName('ann', 'Annie')
  replaceContactNames({ ann: 'Ann' }, stamp)
  expect(contactName('ann')).toBe('Annie')
  replaceContactNames({ ann: 'Anna' }, contactNamesStamp())
  expect(contactName('ann')).toBe('Anna')
})

it('stores nothing in a demo, and forgets an account that is left', () => {
  passArea('a')
  reloadContactNames(false)
  putContactName('ann', 'Annie')
  expect([contactName('ann'), stored()]).toEqual(['Annie', null])
  // Passing from one account to another runs what is registered for leaving, which empties the
  // names in memory.
  passArea('b')
  expect(contactName('ann')).toBeUndefined()
  passArea(null)
})

const row = (id: string, more: Partial<ConversationRow>) =>
  ({ id, kind: 'dm', title: `Title of ${id}`, ...more }) as ConversationRow

it('names direct chats with others, and gives every other row and an unchanged list back as they are', () => {
  const rows = [
    row('a', { peerId: 'ann' }),
    row('own', { peerId: 'me', selfChat: true }),
    row('group', { kind: 'group', peerId: 'ann' }),
  ]
  // With no names at all the list comes back untouched, though its peers are noted even then.
  expect(withConversationNames(rows)).toBe(rows)
  putContactName('bob', 'Bobby')
  putContactName('me', 'Myself')
  // Now there are names, but Bob has no row here and the chat with oneself keeps its title.
  expect(withConversationNames(rows)).toBe(rows)
  putContactName('ann', 'Annie')
  const named = withConversationNames(rows)
  expect(named[0]).toMatchObject({ title: 'Annie', originalTitle: 'Title of a' })
  expect([named[1] === rows[1], named[2] === rows[2]]).toEqual([true, true])
  // A change elsewhere in the list must not draw this row again.
  expect(withConversationNames([...rows, row('new', {})])[0]).toBe(named[0])
  // Only the chat id is given. The person behind it is known because the calls above noted the
  // peers of their rows.
  expect(conversationShownTitle('a', '')).toBe('Annie')
  const hit = { id: 'h', conversationId: 'a', conversationTitle: 'Ann Lee', kind: 'dm', authorName: 'Ann' }
  // The author gets only the first word of the name, the chat's title all of it.
  expect(withHitNames([hit as never])[0]).toMatchObject({ conversationTitle: 'Annie', authorName: 'Annie' })
})

it('names who wrote and who was forwarded, but neither me nor imported authors', () => {
  putContactName('ann', 'Annie')
  putContactName('me', 'Myself')
  const message = (more: Partial<MessageView>) =>
    ({ senderId: 'ann', senderName: 'Ann', ...more }) as MessageView
  // The second message is my own but forwarded from Ann: my name stays, while hers changes.
  const messages = [
    message({}),
    message({ senderId: 'me', senderName: 'Me', mine: true, forwardedFrom: 'ann', forwardedName: 'Ann' }),
    message({ imported: { source: 'whatsapp', author: 'Ann', as: null, byMe: false } }),
    message({ senderId: 'bob', senderName: 'Bob' }),
  ]
  const named = withMessageNames(messages)
  expect(named.map(({ senderName, forwardedName }) => [senderName, forwardedName])).toEqual([
    ['Annie', undefined],
    ['Me', 'Annie'],
    ['Ann', undefined],
    ['Bob', undefined],
  ])
  expect([named[2] === messages[2], named[3] === messages[3]]).toEqual([true, true])
  // Another list with the same message must give the same overlaid object, or its row would be
  // drawn again.
  expect(withMessageNames([messages[0]!])[0]).toBe(named[0])
  putContactName('ann', '')
  // My own entry still has a name, so the table isn't empty. The list is the same one because no
  // message in it changes.
  expect(withMessageNames(messages)).toBe(messages)
})
