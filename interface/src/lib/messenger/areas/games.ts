import type {
  Card,
  CheckersState,
  ChessState,
  DurakAction,
  DurakPublic,
  FourState,
  GameResult,
  Seat,
  TttState,
} from '@/lib/games/records'

/** What both players see of each game. */
export type GameStates = {
  ttt: TttState
  four: FourState
  checkers: CheckersState
  chess: ChessState
  durak: DurakPublic
}

export type SessionGame = keyof GameStates

/** The games whose moves the player's own page applies. */
export type BoardState = GameStates[Exclude<SessionGame, 'durak'>]

type Session<Kind extends SessionGame> = {
  id: string
  conversationId: string
  kind: Kind
  /** Seat 0 first. The second player and name are null while nobody has joined. */
  players: [string, string | null]
  names: [string, string | null]
  state: GameStates[Kind]
  turn: Seat | null
  status: 'waiting' | 'active' | 'finished'
  result: GameResult
  endedBy: 'rules' | 'resign' | null
  /** Rises with every change: of two records the higher one counts. */
  version: number
  /** Null: I only watch. */
  mySeat: Seat | null
}

/** A game in a chat; its `kind` tells the form of its `state`. */
export type GameSession = { [Kind in SessionGame]: Session<Kind> }[SessionGame]

type DurakTurn = {
  hand: Card[]
  version: number
  state: DurakPublic
  turn: Seat | null
  status: GameSession['status']
  result: GameResult
}

export interface GamesApi {
  /** Answers the game's id. Durak takes no state: it is dealt elsewhere. */
  startGame: (conversationId: string, kind: SessionGame, state?: BoardState) => Promise<string>
  getGame: (gameId: string) => Promise<GameSession | null>
  joinGame: (gameId: string, kind: SessionGame) => Promise<void>
  /** Refused when `version` is not the newest. */
  moveGame: (gameId: string, version: number, state: BoardState, result: GameResult) => Promise<void>
  resignGame: (gameId: string) => Promise<void>
  durakAct: (gameId: string, version: number, action: DurakAction) => Promise<DurakTurn>
  /** My cards; version -1 when I hold none. */
  durakHand: (gameId: string) => Promise<{ cards: Card[]; version: number }>
  /** Records may overtake each other: keep the one with the highest version. */
  watchGame: (gameId: string, listener: (game: GameSession) => void) => () => void
}
