/*
 * Gives the opposite seat, and the result when a seat wins.
 */
import type { GameResult, Seat } from './records'

export const other = (seat: Seat): Seat => (seat === 0 ? 1 : 0)

export const winnerOf = (seat: Seat): GameResult => (seat === 0 ? 'a' : 'b')
