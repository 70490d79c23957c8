/*
 * Draws playing cards and names them. A card is a short text: its first character is the rank, and
 * suitOf answers the suit letter that picks the path, the colour and the spoken sign. Sizes all
 * derive from the width passed in, so a card scales as a whole.
 */
import { type CSSProperties, memo } from 'react'
import { useI18n } from '@/i18n/i18n'
import { suitOf } from '@/lib/games/durak'
import type { Card } from '@/lib/games/records'
import css from './pieces.module.css'

/**
 * Outlines by suit letter, drawn on a grid of 24 by 24; SuitMark's viewBox must match it.
 */
const suits: Record<string, string> = {
  h: 'M12 21.5C4.5 15.5 2 11.5 2 7.8A5.3 5.3 0 0 1 12 5.6 5.3 5.3 0 0 1 22 7.8c0 3.7-2.5 7.7-10 13.7Z',
  d: 'M12 1.5 20.5 12 12 22.5 3.5 12Z',
  s: 'M12 1.5c4.5 6 9 9 9 13.3a4.7 4.7 0 0 1-7.8 3.5L15 22.5H9l1.8-4.2A4.7 4.7 0 0 1 3 14.8C3 10.5 7.5 7.5 12 1.5Z',
  c: 'M12 1.5a4.8 4.8 0 0 1 4.1 7.3 4.8 4.8 0 1 1-2.9 8.8l1.8 4.9H9l1.8-4.9a4.8 4.8 0 1 1-2.9-8.8A4.8 4.8 0 0 1 12 1.5Z',
}
const RED_SUITS = ['h', 'd']
const RUSSIAN: Record<string, string> = { J: 'В', Q: 'Д', K: 'К', A: 'Т' }

const colorOf = (suit: string) => (RED_SUITS.includes(suit) ? '#E5384F' : '#1E2A3B')

/**
 * Takes the suit's own red or dark unless a colour is given.
 */
export const SuitMark = ({ suit, size, color }: { suit: string; size: number; color?: string }) => (
  <svg className={css.drawing} width={size} height={size} viewBox="0 0 24 24" aria-hidden>
    <path d={suits[suit]} fill={color ?? colorOf(suit)} />
  </svg>
)

/**
 * T stands for ten, which keeps the rank one character long. With Russian cards Q reads Д, while
 * digits are missing from that table and stay as they are.
 */
function rankLabel(card: Card, russian: boolean): string {
  const rank = card[0]!
  if (rank === 'T') return '10'
  return (russian && RUSSIAN[rank]) || rank
}

/** As it is read out: "10♥". */
export const cardLabel = (card: Card, russian: boolean) =>
  rankLabel(card, russian) + { h: '♥', d: '♦', s: '♠', c: '♣' }[suitOf(card)]

/** Whether cards carry Russian letters. */
export const useRussianCards = () => useI18n().language === 'ru'

type FaceProps = { card: Card; width: number; russian: boolean; dim?: boolean }

/**
 * Height per width: a card 50 wide is 71 high.
 */
export const CARD_HEIGHT = 1.42

/**
 * Hands the width to the stylesheet as a custom property. The cast is needed because CSSProperties
 * doesn't know that name.
 */
const sized = (width: number) =>
  ({ '--card': `${width}px`, height: Math.round(CARD_HEIGHT * width) }) as CSSProperties

/**
 * At a width of 50 the corner mark is 11 wide and the large one 23.
 */
export const CardFace = memo(function CardFace({ card, width, russian, dim }: FaceProps) {
  const suit = suitOf(card)
  return (
    <span className={`${css.card} ${dim ? css.dim : ''}`} style={{ ...sized(width), color: colorOf(suit) }}>
      <span className={css.rank}>{rankLabel(card, russian)}</span>
      <SuitMark suit={suit} size={0.22 * width} />
      <span className={css.suit}>
        <SuitMark suit={suit} size={0.46 * width} />
      </span>
    </span>
  )
})

export const CardBack = memo(function CardBack({ width }: { width: number }) {
  return (
    <span className={`${css.card} ${css.back}`} style={sized(width)}>
      <svg viewBox="0 0 40 40" aria-hidden>
        <circle cx="20" cy="20" r="9" />
        <path d="M4 26C14 32 30 24 36 11" />
        <circle className={css.dot} cx="36" cy="11" r="2.5" />
      </svg>
    </span>
  )
})
