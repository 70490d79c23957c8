/*
 * Checks in four languages that a resignation is worded differently for the one who gave up and
 * for the one who stayed.
 */
import { expect, it } from 'vitest'
import { fill } from '@/i18n/fill'
import { type LanguageCode, loadDictionary } from '@/i18n/languages'
import type { GameSession } from '@/lib/messenger/areas/games'
import { statusLine } from './status-line'

it.each<[LanguageCode, string, string]>([
  ['en', 'You resigned', 'Ann resigned'],
  ['ru', 'Вы сдались', 'Ann сдаётся'],
  ['de', 'Du hast aufgegeben', 'Ann hat aufgegeben'],
  ['tr', 'Pes ettiniz', 'Pes eden: Ann'],
])('says in %s who gave up', async (code, mine, theirs) => {
  const text = await loadDictionary(code)
  const game = { status: 'finished', endedBy: 'resign', mySeat: 0, names: ['Me', 'Ann'] }
  // One sits at seat 0, so result 'b' means the other won and one resigned oneself. The cast
  // allows a game with only the fields read here.
  const says = (result: 'a' | 'b') => statusLine({ ...game, result } as unknown as GameSession, text, fill)
  expect([says('b'), says('a')]).toEqual([mine, theirs])
})
