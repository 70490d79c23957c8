/** Seat 0 started the game and moves first. */
export type Seat = 0 | 1

/** "a": seat 0 has won; null: the game goes on. */
export type GameResult = 'a' | 'b' | 'draw' | null

export type TttState = {
  /** Nine cells, row by row from the top left. */
  cells: (Seat | null)[]
  turn: Seat
  last?: number
}

export type FourState = {
  /** Six rows of seven, from the top left. */
  cells: (Seat | null)[]
  turn: Seat
  last?: number
}

export type CheckersState = {
  /** 64 characters, row by row as white sees the board: "w", "W" (king), "b", "B" or ".". */
  board: string
  turn: Seat
  /** Moves of kings in a row without a capture. */
  quiet: number
  /** The squares of the last move, from its start on. */
  last?: number[]
}

export type ChessState = {
  fen: string
  turn: Seat
  last?: [from: string, to: string]
  check?: boolean
}

/** Rank ("6789TJQKA") and suit ("scdh"): "Th" is the ten of hearts. */
export type Card = string

export type DurakPair = { a: Card; d: Card | null }

type DurakPhase = 'attack' | 'defend' | 'take'

/** The whole deal; only who deals and judges holds it. */
export type DurakState = {
  /** Drawn from the front; the last card is the trump that lies open. */
  deck: Card[]
  trump: Card
  hands: [Card[], Card[]]
  table: DurakPair[]
  attacker: Seat
  phase: DurakPhase
  discard: number
  result: GameResult
  /** How the bout that has just closed ended. */
  said: 'take' | 'done' | null
}

/** What both players may see. */
export type DurakPublic = Omit<DurakState, 'deck' | 'hands'> & {
  deckCount: number
  handCounts: [number, number]
}

export type DurakAction =
  | { type: 'attack'; card: Card }
  | { type: 'defend'; index: number; card: Card }
  | { type: 'take' }
  | { type: 'done' }
