import type { UiDictionary } from '@/i18n/dictionary'
import type { Seat } from '@/lib/games/records'
import type { GameSession } from '@/lib/messenger/areas/games'

/** How a player is called on this person's screen. */
export const playerName = ({ names, mySeat }: GameSession, seat: Seat, { games }: UiDictionary): string =>
  seat === mySeat ? games.you : names[seat] || games.rival

export const winnerSeat = ({ result }: GameSession): Seat => (result === 'a' ? 0 : 1)
