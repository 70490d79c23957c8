/*
 * Runs a two-handed game of durak as pure steps: `durakApply` clones the state, checks the action
 * against a public view, changes the clone and closes the bout when nothing more can be added. The
 * phase goes from `attack` to `defend` and back once everything is covered, or to `take` when the
 * defender gives up. Cards are two characters, rank then suit. The checks need just the public
 * view and one's own hand, so they also work without the full state.
 */
import type { Card, DurakAction, DurakPublic, DurakState, GameResult, Seat } from './records'
import { other } from './seats'

const RANKS = '6789TJQKA'
const SUITS = 'scdh'
const HAND = 6
const MOST_PAIRS = 6
/**
 * Exceeds the highest rank index, 8, so that each trump is worth more than any plain card.
 */
const BOT_TRUMP = 20

type Roles = Pick<DurakPublic, 'attacker' | 'phase'>

export const rankOf = (card: Card): number => RANKS.indexOf(card[0]!)

export const suitOf = (card: Card): string => card[1]!

export const durakDefender = ({ attacker }: Pick<Roles, 'attacker'>): Seat => other(attacker)

/** Whose turn it is. */
export const durakActor = (state: Roles): Seat =>
  state.phase === 'defend' ? durakDefender(state) : state.attacker

/**
 * Within one suit the higher rank wins, trumps included; across suits a defence succeeds only as a
 * trump.
 */
export const beats = (attack: Card, defence: Card, trumpSuit: string): boolean =>
  suitOf(attack) === suitOf(defence) ? rankOf(defence) > rankOf(attack) : suitOf(defence) === trumpSuit

/** `random` gives numbers from 0 up to, but not including, 1. */
export function durakNew(random: () => number): DurakState {
  const deck = [...SUITS].flatMap(suit => [...RANKS].map(rank => rank + suit))
  // Shuffles from the back: the card at `at` changes places with one at or before it.
  for (let at = deck.length - 1; at > 0; at--) {
    const from = Math.floor(random() * (at + 1))
    ;[deck[at], deck[from]] = [deck[from]!, deck[at]!]
  }
  const hands: DurakState['hands'] = [deck.splice(0, HAND), deck.splice(0, HAND)]
  // Read after dealing. The card stays at the end of the deck and is drawn last.
  const trump = deck.at(-1)!
  // The lowest trump attacks first. A hand without trumps gives Infinity, and if both do, the
  // comparison below is false and seat 0 begins.
  const [first, second] = hands.map(hand =>
    Math.min(...hand.filter(card => suitOf(card) === suitOf(trump)).map(rankOf)),
  )
  return {
    deck,
    trump,
    hands,
    table: [],
    attacker: second! < first! ? 1 : 0,
    phase: 'attack',
    discard: 0,
    result: null,
    said: null,
  }
}

/**
 * Replaces the deck and hands by counts. `table` is the same array as in the state, not a copy.
 */
export const durakPublic = (state: DurakState): DurakPublic => ({
  trump: state.trump,
  deckCount: state.deck.length,
  handCounts: [state.hands[0].length, state.hands[1].length],
  table: state.table,
  attacker: state.attacker,
  phase: state.phase,
  discard: state.discard,
  result: state.result,
  said: state.said ?? null,
})

const uncovered = ({ table }: Pick<DurakPublic, 'table'>) => table.filter(pair => pair.d === null).length

export function canAttack(view: DurakPublic, hand: readonly Card[], card: Card): boolean {
  const { table, phase } = view
  if (!hand.includes(card) || table.length >= MOST_PAIRS) return false
  // Every open card must have a card in the defender's hand to meet it: two open cards against a
  // hand of two leave no room for a third.
  if (uncovered(view) >= view.handCounts[durakDefender(view)]) return false
  // The first card of a bout may have any rank; later ones must match a rank on the table,
  // covering cards included.
  if (!table.length) return phase !== 'defend'
  return table.some(({ a, d }) => rankOf(a) === rankOf(card) || (d !== null && rankOf(d) === rankOf(card)))
}

export function canDefend(view: DurakPublic, hand: readonly Card[], index: number, card: Card): boolean {
  // An index outside the table gives undefined, which fails the test for null just as a covered
  // pair does.
  const pair = view.table[index]
  return (
    view.phase === 'defend' &&
    hand.includes(card) &&
    pair?.d === null &&
    beats(pair.a, card, suitOf(view.trump))
  )
}

function resultOf({ deck, hands }: DurakState): GameResult {
  // Nobody wins while cards remain in the deck. After that, an empty hand wins, and two empty
  // hands draw.
  if (deck.length || (hands[0].length && hands[1].length)) return null
  if (!hands[0].length && !hands[1].length) return 'draw'
  return hands[0].length ? 'b' : 'a'
}

/** Changes the state it is given, as does `closeIfOver`. */
function endBout(state: DurakState): void {
  // `attacker` and `defender` are kept from before the roles change, since the old attacker draws
  // first below. Taken cards enter the hand before drawing, so they count towards the six.
  const { attacker, hands, deck, table } = state
  const defender = durakDefender(state)
  const cards = table.flatMap(({ a, d }) => (d === null ? [a] : [a, d]))
  if (state.phase === 'take') {
    hands[defender].push(...cards)
    state.said = 'take'
  } else {
    state.discard += cards.length
    state.attacker = defender
    state.said = 'done'
  }
  for (const hand of [hands[attacker], hands[defender]])
    hand.push(...deck.splice(0, Math.max(HAND - hand.length, 0)))
  state.table = []
  state.phase = 'attack'
  // Must follow the drawing: a hand that was empty a moment ago may have been refilled.
  state.result = resultOf(state)
}

/**
 * Ends the bout unasked when the attacker has no card, the table is full, or the defender couldn't
 * meet another card. A defender who covers with the last card has 0 open against 0 held, which is
 * enough.
 */
function closeIfOver(state: DurakState): void {
  if (state.phase === 'defend' || !state.table.length) return
  const defending = state.hands[durakDefender(state)].length
  const stuck =
    !state.hands[state.attacker].length || state.table.length >= MOST_PAIRS || uncovered(state) >= defending
  if (stuck) endBout(state)
}

/**
 * The card must be in the hand, because an index of -1 would remove the last card instead. Callers
 * check this first.
 */
function take(hand: Card[], card: Card): void {
  hand.splice(hand.indexOf(card), 1)
}

export function durakApply(given: DurakState, seat: Seat, action: DurakAction): DurakState {
  if (given.result) throw new Error('game over')
  // Working on a clone leaves `given` intact even when an action is refused halfway. `said` lasts
  // for one step unless `endBout` sets it again.
  const state: DurakState = { ...structuredClone(given), said: null }
  const view = durakPublic(state)
  const hand = state.hands[seat]
  const attacks = seat === state.attacker
  switch (action.type) {
    case 'attack':
      if (!attacks) throw new Error('not your turn')
      if (!canAttack(view, hand, action.card)) throw new Error('bad card')
      take(hand, action.card)
      state.table.push({ a: action.card, d: null })
      // Cards added after a `take` need no defence, so that phase stays.
      if (state.phase !== 'take') state.phase = 'defend'
      break
    case 'defend':
      if (attacks) throw new Error('not your turn')
      if (!canDefend(view, hand, action.index, action.card)) throw new Error('bad card')
      take(hand, action.card)
      state.table[action.index]!.d = action.card
      if (!uncovered(state)) state.phase = 'attack'
      break
    case 'take':
      if (attacks || state.phase !== 'defend') throw new Error('not your turn')
      state.phase = 'take'
      break
    case 'done':
      if (!attacks || !state.table.length) throw new Error('not your turn')
      if (state.phase === 'defend') throw new Error('not covered')
      endBout(state)
      return state
    default:
      throw new Error('bad card')
  }
  closeIfOver(state)
  return state
}

/**
 * Sorts a copy of the hand from cheap to dear, so the first card that is allowed is also the
 * cheapest.
 */
export function durakBot(state: DurakState, seat: Seat): DurakAction {
  if (seat !== durakActor(state)) throw new Error('not bot turn')
  const view = durakPublic(state)
  const isTrump = (card: Card) => suitOf(card) === suitOf(state.trump)
  const worth = (card: Card) => rankOf(card) + (isTrump(card) ? BOT_TRUMP : 0)
  const hand = state.hands[seat].toSorted((a, b) => worth(a) - worth(b))
  if (state.phase === 'defend') {
    // Looks at the first open card alone; if nothing beats it, the bot takes, whatever else could
    // be covered.
    const index = state.table.findIndex(pair => pair.d === null)
    const card = hand.find(own => canDefend(view, hand, index, own))
    return card ? { type: 'defend', index, card } : { type: 'take' }
  }
  const card = hand.find(own => canAttack(view, hand, own))
  // A trump is led if no plain card is left, but isn't added to a bout under way.
  return !card || (state.table.length && isTrump(card)) ? { type: 'done' } : { type: 'attack', card }
}
