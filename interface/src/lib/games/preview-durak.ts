/*
 * Predicts the public view and one's own hand after an action, using new objects throughout. It
 * doesn't check whether the action is allowed, so that must be settled beforehand.
 */
import { durakDefender } from './durak'
import type { Card, DurakAction, DurakPublic, Seat } from './records'
import { other } from './seats'

type Seen = { pub: DurakPublic; hand: Card[] }

const without = (hand: readonly Card[], card: Card) => hand.filter(each => each !== card)

/** What one's own action changes at once, before the dealer has answered. */
export function previewDurak(
  pub: DurakPublic,
  hand: readonly Card[],
  mySeat: Seat,
  action: DurakAction,
): Seen {
  const counted = (seat: Seat, by: number) =>
    pub.handCounts.with(seat, pub.handCounts[seat] + by) as DurakPublic['handCounts']
  // Clears `said`, which belongs to the previous step.
  const after = (change: Partial<DurakPublic>, left: readonly Card[] = hand): Seen => ({
    pub: { ...pub, ...change, said: null },
    hand: [...left],
  })
  switch (action.type) {
    case 'attack': {
      const table = [...pub.table, { a: action.card, d: null }]
      // Adding to cards that are being taken doesn't call for a defence.
      const phase = pub.phase === 'take' ? 'take' : 'defend'
      return after({ table, phase, handCounts: counted(mySeat, -1) }, without(hand, action.card))
    }
    case 'defend': {
      const table = pub.table.map((pair, at) => (at === action.index ? { ...pair, d: action.card } : pair))
      // The attacker is on turn again once no pair is open.
      const phase = table.every(({ d }) => d) ? 'attack' : pub.phase
      return after({ table, phase, handCounts: counted(mySeat, -1) }, without(hand, action.card))
    }
    case 'take':
      return after({ phase: 'take' })
    case 'done': {
      const closed: Pick<DurakPublic, 'table' | 'phase'> = { table: [], phase: 'attack' }
      // Beaten cards leave and the roles change. Drawing, the discard count and the result aren't
      // predicted.
      if (pub.phase !== 'take') return after({ ...closed, attacker: other(pub.attacker) })
      // A covered pair is two cards, an open one is one: '7s-8s 7d' adds 3 to the defender's
      // count.
      const cards = pub.table.reduce((sum, { d }) => sum + (d ? 2 : 1), 0)
      return after({ ...closed, handCounts: counted(durakDefender(pub), cards) })
    }
  }
}
