/*
 * Checks how a message becomes one line beside a game, and which message counts as newly arrived.
 */
import { expect, it } from 'vitest'
import { en } from '@/i18n/en'
import type { MessageView } from '@/lib/messenger/records/message'
import { gameLink, sessionLink } from '../invitations'
import { gameChatLine, newestIncoming } from './lines'

/**
 * Fills in only the fields these tests lean on; the cast hides the rest.
 */
const message = (part: Partial<MessageView>) => ({ id: 'm', body: '', mine: false, ...part }) as MessageView

// The pong link stands alone, so removing it leaves nothing and the game's title steps in. The
// link to another host is kept whole.
it.each([
  [`Up for checkers? ${sessionLink('checkers', 'abc-123')}`, 'Up for checkers?'],
  [gameLink('pong', 12.7), 'Heart Pong'],
  ['https://elsewhere.example/g/pong?s=1', 'https://elsewhere.example/g/pong?s=1'],
  ['Your **turn**', 'Your turn'],
])('says %s as %s', (body, line) => expect(gameChatLine(message({ body }), en, String)).toBe(line))

it('tells the newest of the others’ new words once', () => {
  const all = [
    message({ id: '1' }),
    message({ id: '2', body: 'Hi' }),
    message({ id: '3', body: 'Ho' }),
    message({ id: '4', mine: true }),
    message({ id: '5', system: true }),
  ]
  // After 1 come 2 to 5; 5 is a system line and 4 is one's own, so 3 is the answer. An unknown
  // mark looks at the last message alone.
  expect(newestIncoming(all, '1')?.body).toBe('Ho')
  expect(newestIncoming(all, '3')).toBeUndefined()
  expect(newestIncoming(all.slice(0, 3), 'gone')?.body).toBe('Ho')
})
