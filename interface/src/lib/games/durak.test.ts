/*
 * Tests the card game by building small positions as text and passing them to the rules, the state
 * changes and the bot. With `deal` the deck is empty unless given, so hands stay short and a game
 * can end within one bout. Later tests rely on that to reach results in two actions.
 */
import { describe, expect, it } from 'vitest'
import {
  beats,
  canAttack,
  canDefend,
  durakActor,
  durakApply,
  durakBot,
  durakNew,
  durakPublic,
  rankOf,
  suitOf,
} from './durak'
import type { Card, DurakAction, DurakPair, DurakState } from './records'

/** A bout of cards such as "7s" (open) and "7s-8s" (covered); hearts are trumps. */
const deal = (first: string, second: string, table = '', rest: Partial<DurakState> = {}): DurakState => {
  // The phase follows from the table: one open card means `defend`, otherwise `attack`. `rest` is
  // spread last and can override this, as the tests for taking do.
  const cards = (text: string): Card[] => text.split(' ').filter(Boolean)
  const pairs: DurakPair[] = cards(table).map(pair => ({ a: pair.slice(0, 2), d: pair.slice(3) || null }))
  return {
    deck: [],
    trump: '6h',
    hands: [cards(first), cards(second)],
    table: pairs,
    attacker: 0,
    phase: pairs.some(({ d }) => !d) ? 'defend' : 'attack',
    discard: 0,
    result: null,
    said: null,
    ...rest,
  }
}

const attack = (card: Card): DurakAction => ({ type: 'attack', card })
const defend = (card: Card, index = 0): DurakAction => ({ type: 'defend', index, card })

describe('durak', () => {
  it('deals', () => {
    for (let game = 0; game < 50; game++) {
      const state = durakNew(Math.random)
      const { deck, hands, trump, attacker } = state
      expect(new Set([...deck, ...hands[0], ...hands[1]]).size).toBe(36)
      // The trump card is the last of the deck, so it is drawn last.
      expect([hands[0].length, hands[1].length, deck.at(-1)]).toEqual([6, 6, trump])
      // 99 stands in for a hand without trumps. If both lack them the values are equal, and seat 0
      // begins.
      const lowest = hands.map(hand =>
        Math.min(99, ...hand.filter(card => suitOf(card) === suitOf(trump)).map(rankOf)),
      )
      expect(attacker).toBe(lowest[1]! < lowest[0]! ? 1 : 0)
    }
    // Always the same number: each card changes places with the first.
    expect(durakNew(() => 0)).toMatchObject({
      hands: [['7s', '8s', '9s', 'Ts', 'Js', 'Qs'], {}],
      trump: '6s',
    })
  })

  it.each([
    ['7s', '8s', true],
    ['8s', '7s', false],
    ['7s', '8c', false],
    ['As', '6h', true],
    ['7h', '6h', false],
    ['Th', 'Jh', true],
    ['6h', 'As', false],
  ])('%s against %s', (a, d, won) => expect(beats(a, d, 'h')).toBe(won))

  // The limits are tried one at a time. With '7s' open and a single card in the defender's hand, a
  // second attack couldn't be covered and is refused even though its rank fits.
  it.each([
    ['a rank that lies open', deal('7c 9c', '8s 8c', '7s'), '7c', true],
    ['a rank that covers', deal('8c 9c', '8d 9d', '7s-8s'), '8c', true],
    ['another rank', deal('7c 9c', '8s 8c', '7s'), '9c', false],
    ['a card of somebody else', deal('7c 9c', '8s 7d', '7s'), '7d', false],
    ['more than the other can cover', deal('7c 9c', '8s', '7s'), '7c', false],
    ['more to take', deal('7c 9c', '8s 8c', '7s', { phase: 'take' }), '7c', true],
    ['a seventh card', deal('7c', '9s Ts', '7s-8s 7d-8d 8c-9c 8h-9h 9d-Td Tc-Jc'), '7c', false],
  ] as const)('adding %s', (_, state, card, allowed) => {
    expect(canAttack(durakPublic(state), state.hands[0], card)).toBe(allowed)
  })

  it('covers in any order, each card once', () => {
    const state = deal('', '8s 8d 7h', '7s 7d', { phase: 'defend' })
    const can = (index: number, card: Card) => canDefend(durakPublic(state), state.hands[1], index, card)
    // In order: same suit and higher, a trump, the wrong suit, a pair that doesn't exist, a card
    // not in the hand.
    expect([can(1, '8d'), can(1, '7h'), can(0, '8d'), can(2, '8d'), can(0, '9s')]).toEqual([
      true,
      true,
      false,
      false,
      false,
    ])
    const half = durakApply(deal('7c', '8s 8d 7h', '7s 7d'), 1, defend('8d', 1))
    // One pair is still open, so the defender stays on turn; the covered pair accepts no second
    // card.
    expect([half.phase, half.table[1], durakActor(half)]).toEqual(['defend', { a: '7d', d: '8d' }, 1])
    expect(canDefend(durakPublic(half), half.hands[1], 1, '7h')).toBe(false)
  })

  it('ends a beaten bout: the cards go, the hands fill up, the roles change', () => {
    // Nine cards for two hands that lack nine. The former attacker draws first, 6c to 9c, and the
    // defender gets the other five with the trump last, so a change in the drawing order shows up
    // here.
    const deck = ['6c', '7c', '8c', '9c', 'Tc', 'Jc', 'Qc', 'Kc', '6h']
    const state = deal('9d Td', 'Jd', '7s-8s', { deck })
    expect(durakApply(state, 0, { type: 'done' })).toEqual({
      ...state,
      deck: [],
      hands: [
        ['9d', 'Td', '6c', '7c', '8c', '9c'],
        ['Jd', 'Tc', 'Jc', 'Qc', 'Kc', '6h'],
      ],
      table: [],
      attacker: 1,
      discard: 2,
      said: 'done',
    })
  })

  it('lets the attacker add cards to those that are taken', () => {
    // After `take` the cards stay on the table and the turn passes to the attacker, who may add 7c
    // because a 7 lies there. `done` then moves the whole table into the defender's hand, and the
    // attacker keeps the role.
    const taking = durakApply(deal('7c 9c', '9s 9d Td', '7s 8d-Ad'), 1, { type: 'take' })
    expect([taking.phase, durakActor(taking)]).toEqual(['take', 0])
    const added = durakApply(taking, 0, attack('7c'))
    const taken = durakApply(added, 0, { type: 'done' })
    expect(taken).toMatchObject({ attacker: 0, said: 'take', phase: 'attack', discard: 0, result: null })
    expect(taken.hands).toEqual([['9c'], ['9s', '9d', 'Td', '7s', '8d', 'Ad', '7c']])
  })

  // In each case the answer ends the bout without a `done` from the attacker, because a hand has
  // run out. The deck is empty, so the result is settled at once.
  it.each([
    [
      'won with the last card',
      '7s',
      '8s 9c',
      defend('8s'),
      { result: 'a', attacker: 1, discard: 2, said: 'done' },
    ],
    [
      'won when the last card is taken',
      '7s',
      '8s 9c',
      { type: 'take' },
      { result: 'a', said: 'take', hands: [[], ['8s', '9c', '7s']] },
    ],
    ['drawn without cards', '7s', '8s', defend('8s'), { result: 'draw', said: 'done' }],
    ['lost to the last defence', '7s 9s', '8s', defend('8s'), { result: 'b', said: 'done' }],
  ] as const)('a game is %s', (_, first, second, answer, outcome) => {
    const end = durakApply(durakApply(deal(first, second), 0, attack('7s')), 1, answer)
    expect(end).toMatchObject(outcome)
    // A finished game is refused before the card is looked at; 9s needn't be in the hand.
    expect(() => durakApply(end, 0, attack('9s'))).toThrow(/^game over$/)
  })

  // The copy taken beforehand proves that a refused action leaves the given state untouched. The
  // exact message matters as well: the last case passes an unknown type and gets the same answer
  // as a bad card.
  it.each([
    ['not your turn', deal('7s', '8s'), 1, attack('8s')],
    ['not your turn', deal('7s', '8s'), 0, { type: 'done' }],
    ['not your turn', deal('7s', '8s'), 1, { type: 'take' }],
    ['not your turn', deal('7c', '8s', '7s'), 0, { type: 'take' }],
    ['not your turn', deal('8s', '9s', '7s'), 0, defend('8s')],
    ['not covered', deal('7c', '8s', '7s'), 0, { type: 'done' }],
    ['bad card', deal('7s', '8s'), 0, attack('8s')],
    ['bad card', deal('7c', '6s', '7s'), 1, defend('6s')],
    ['bad card', deal('7s', '8s'), 0, { type: 'peek' } as unknown as DurakAction],
  ] as const)('refuses with "%s"', (message, state, seat, action) => {
    const before = structuredClone(state)
    expect(() => durakApply(state, seat, action)).toThrow(new RegExp(`^${message}$`))
    expect(state).toEqual(before)
  })

  // The bot compares worth, where a trump counts more than any plain card: As is led before 6h. In
  // the case of taking, 8d could beat 7d, but the first open card is 7s, and that decides.
  it.each([
    ['covers as cheaply as it can', deal('', '6h Ts 8s', '7s', { phase: 'defend' }), 1, defend('8s')],
    ['spends a trump only at need', deal('', '6h 8d', '7s', { phase: 'defend' }), 1, defend('6h')],
    [
      'takes when it cannot beat the first',
      deal('', '8d', '7s 7d', { phase: 'defend' }),
      1,
      { type: 'take' },
    ],
    ['opens with its lowest trump when it must', deal('9h 7h', '8d'), 0, attack('7h')],
    ['opens with a plain card', deal('6h As', '8d'), 0, attack('As')],
    ['never adds a trump', deal('7h As', '8d', '7s-8s'), 0, { type: 'done' }],
  ] as const)('the opponent %s', (_, state, seat, action) => {
    expect(durakBot(state, seat)).toEqual(action)
    // The seat that isn't on turn gets an error, not a pass.
    expect(() => durakBot(state, seat === 0 ? 1 : 0)).toThrow(/^not bot turn$/)
  })
})
