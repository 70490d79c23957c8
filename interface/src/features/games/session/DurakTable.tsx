/*
 * Draws a durak game from the public state and one's own cards, and turns presses into attack,
 * defend, take and done actions. The rules come from the durak helpers; this code only asks them
 * which cards and pairs may be pressed. The one state kept here is the chosen card, needed when a
 * defending card could cover more than one attack. Everything else is computed anew on each render
 * from the props.
 */
import { type CSSProperties, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { canAttack, canDefend, durakActor, durakDefender, rankOf, suitOf } from '@/lib/games/durak'
import type { Card, DurakAction, DurakPublic, Seat } from '@/lib/games/records'
import { other } from '@/lib/games/seats'
import { haptics } from '@/lib/haptics'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { CARD_HEIGHT, CardBack, CardFace, cardLabel, SuitMark, useRussianCards } from '../pieces/Cards'
import css from './DurakTable.module.css'

type Props = {
  pub: DurakPublic
  /** One's own cards; none for whoever watches. */
  hand: readonly Card[]
  mySeat: Seat | null
  width: number
  busy: boolean
  onAct?: (action: DurakAction) => void
}

const WIDE = 520

/**
 * Card widths for the room there is, held between a floor and a cap. At 360 the own cards are 360
 * / 6.2, about 58, those on the table 360 / 7.5 = 48, and the rival's 32.
 */
function sizesFor(width: number) {
  const wide = width >= WIDE
  return {
    own: Math.min(wide ? 80 : 64, Math.max(44, width / 6.2)),
    table: Math.min(wide ? 70 : 58, Math.max(40, width / 7.5)),
    rival: wide ? 40 : 32,
  }
}

/** Where each of `count` cards stands when they are fanned about the middle. */
function fan(count: number, card: number, width: number, step: number) {
  // Three cards of 60 with a step of 64 in a width of 300 take 2 × 64 + 60 = 188, so they start at
  // 56 and stand at 56, 120 and 184. A count of 0 gives an empty list.
  const start = (width - (step * (count - 1) + card)) / 2
  return Array.from({ length: count }, (_, at) => start + at * step)
}

/** Trumps last; within a suit the low ranks first. */
function inOrder(hand: readonly Card[], trump: string): Card[] {
  // The suit weighs 20 a place, so rank decides only within a suit as long as ranks differ by less
  // than 20. Trumps take place 4, past the last index, 3, of the four plain suits.
  const place = (card: Card) =>
    20 * (suitOf(card) === trump ? 4 : 'scdh'.indexOf(suitOf(card))) + rankOf(card)
  // `toSorted` makes a new array; the `hand` from the props must not be reordered.
  return hand.toSorted((a, b) => place(a) - place(b))
}

/** Durak from one player's side; whoever watches sits with seat 0. */
export function DurakTable({ pub, hand, mySeat, width, busy, onAct }: Props) {
  const { games } = useI18n().text
  const russian = useRussianCards()
  const [chosen, choose] = useState<Card | null>(null)
  const sizes = sizesFor(width)
  const seat = mySeat ?? 0
  // The gate for every action. The `onAct!` calls below rely on it: what calls them is either not
  // drawn or disabled while this is false.
  const acts = onAct !== undefined && mySeat !== null && !pub.result && !busy
  const attacks = pub.attacker === seat
  const defends = durakDefender(pub) === seat

  // Indexes of the pairs on the table this card may cover; empty when it covers none.
  const coverable = (card: Card) =>
    pub.table.flatMap((_, index) => (canDefend(pub, hand, index, card) ? [index] : []))
  const defend = (index: number, card: Card) => {
    // Forget the choice first, so that no pair stays marked as a target after the card is played.
    choose(null)
    onAct!({ type: 'defend', index, card })
  }
  const isPlayable = (card: Card) =>
    acts && (attacks ? canAttack(pub, hand, card) : coverable(card).length > 0)
  // An attacker's card goes straight out, and so does a defending card with a single pair to
  // cover. With several pairs the card is only chosen, and the press on a pair then settles it;
  // pressing the chosen card again drops the choice.
  const play = (card: Card) => {
    if (attacks) return onAct!({ type: 'attack', card })
    const pairs = coverable(card)
    if (pairs.length === 1) return defend(pairs[0]!, card)
    haptics.select()
    choose(chosen === card ? null : card)
  }

  // `every` is true for an empty table, so the length must be checked too; otherwise the attacker
  // could say done before playing a card.
  const covered = pub.table.length > 0 && pub.table.every(({ d }) => d)
  // Only dims the cards that can't be played; the right to press is decided by `isPlayable`.
  const myTurn = acts && durakActor(pub) === seat
  const cards = inOrder(hand, suitOf(pub.trump))
  // Cards stand 4 apart while they fit and overlap when they don't. At a width of 496 with cards
  // of 64, five cards step by 68, while ten step by (496 - 64) / 9 = 48, and the last one ends
  // exactly at the edge. A single card needs no step, and the check avoids dividing by zero.
  const step = cards.length > 1 ? Math.min(sizes.own + 4, (width - sizes.own) / (cards.length - 1)) : 0
  const places = fan(cards.length, sizes.own, width, step)
  return (
    <div className={css.table} style={{ width }}>
      <RivalHand count={pub.handCounts[other(seat)]} card={sizes.rival} width={width} />
      <div className={css.middle} style={{ minHeight: Math.max(150, CARD_HEIGHT * sizes.table + 40) }}>
        <Deck pub={pub} card={0.9 * sizes.table} russian={russian} />
        <TabStop className={css.pairs}>
          {pub.table.map(({ a, d }, index) => {
            // Pairs can be pressed only while a card is chosen. The rule is asked again on each
            // render, with the table and hand as they are now.
            const isTarget = chosen !== null && acts && canDefend(pub, hand, index, chosen)
            return (
              <Pressable
                key={a}
                className={css.pair}
                style={{ width: sizes.table + 14, height: CARD_HEIGHT * sizes.table + 18 }}
                data-target={isTarget || undefined}
                accessibilityLabel={[a, d]
                  .flatMap(card => (card ? cardLabel(card, russian) : []))
                  .join(' – ')}
                disabled={!isTarget}
                onPress={() => defend(index, chosen!)}
              >
                <span className={css.pops}>
                  <CardFace card={a} width={sizes.table} russian={russian} />
                </span>
                {d && (
                  <span className={`${css.pops} ${css.cover}`}>
                    <CardFace card={d} width={sizes.table} russian={russian} />
                  </span>
                )}
              </Pressable>
            )
          })}
        </TabStop>
      </div>
      <div className={css.actions}>
        {acts && defends && pub.phase === 'defend' && (
          <Pressable className={css.take} onPress={() => onAct!({ type: 'take' })}>
            {games.durakTake}
          </Pressable>
        )}
        {acts && attacks && (pub.phase === 'take' || (pub.phase === 'attack' && covered)) && (
          <Pressable className={css.done} onPress={() => onAct!({ type: 'done' })}>
            {pub.phase === 'take' ? games.durakPass : games.durakDone}
          </Pressable>
        )}
      </div>
      <TabStop className={css.hand} style={{ height: CARD_HEIGHT * sizes.own + 20 }}>
        {mySeat !== null &&
          cards.map((card, at) => {
            const playable = isPlayable(card)
            // A larger shift is lower on the screen: the chosen card stands highest, a playable
            // one 6 down, the rest 16.
            const lift = card === chosen ? 0 : playable ? 6 : 16
            return (
              <Pressable
                key={card}
                className={css.held}
                style={{ translate: `${places[at]}px ${lift}px` } as CSSProperties}
                accessibilityLabel={cardLabel(card, russian)}
                aria-pressed={card === chosen || undefined}
                disabled={!playable}
                onPress={() => play(card)}
              >
                <span className={css.pops}>
                  <CardFace card={card} width={sizes.own} russian={russian} dim={myTurn && !playable} />
                </span>
              </Pressable>
            )
          })}
      </TabStop>
    </div>
  )
}

function RivalHand({ count, card, width }: { count: number; card: number; width: number }) {
  // The backs overlap and together keep within 0.7 of the width. At 360 with backs of 32, six
  // cards step by 17.6, but 21 cards step by (252 - 32) / 20 = 11.
  const step = count > 1 ? Math.min(0.55 * card, (0.7 * width - card) / (count - 1)) : 0
  return (
    <div className={css.rival} style={{ height: CARD_HEIGHT * card + 8 }}>
      {fan(count, card, width, step).map((left, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: backs are alike
        <span key={at} className={css.held} style={{ translate: `${left}px 0` }}>
          <CardBack width={card} />
        </span>
      ))}
    </div>
  )
}

/**
 * While cards remain, the trump lies open with a back beside it and the count below. At a count of
 * 1 the back goes and the trump alone is left; at 0 just the trump's suit is shown, since it still
 * matters for play.
 */
function Deck({ pub, card, russian }: { pub: DurakPublic; card: number; russian: boolean }) {
  const { text, fill } = useI18n()
  const { trump, deckCount } = pub
  const height = Math.round(CARD_HEIGHT * card)
  return (
    <div className={css.deck} style={{ width: card + 0.55 * height + 4 }}>
      {deckCount > 0 ? (
        <>
          <div className={css.pile} style={{ height }}>
            <span className={css.trump} style={{ left: card / 2 + 0.05 * height }}>
              <CardFace card={trump} width={card} russian={russian} />
            </span>
            {deckCount > 1 && <CardBack width={card} />}
          </div>
          {fill(text.games.durakDeck, { count: deckCount })}
        </>
      ) : (
        <span className={css.suit}>
          <SuitMark suit={suitOf(trump)} size={18} />
          {text.games.durakTrump}
        </span>
      )}
    </div>
  )
}
