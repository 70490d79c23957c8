import type { SessionGame } from '@/lib/messenger/areas/games'

/** How high the picture of each game is in a chat, known before the game is: a card never moves its neighbours. */
export const PICTURE_HEIGHT: Record<SessionGame, number> = {
  ttt: 119,
  four: 142,
  checkers: 132,
  chess: 132,
  durak: 72,
}

/** A card's lines, its button and the gaps. */
const AROUND_PICTURE = 118

export const SESSION_CARD = 236
export const SCORE_CARD = { width: 220, height: 116 }

export const sessionCardHeight = (kind: SessionGame) => PICTURE_HEIGHT[kind] + AROUND_PICTURE
