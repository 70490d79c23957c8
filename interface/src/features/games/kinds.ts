import type { SessionGame } from '@/lib/messenger/areas/games'

/** The games of two, in the order in which they are offered. */
export const DUO_GAMES: readonly SessionGame[] = ['ttt', 'four', 'checkers', 'chess', 'durak']
