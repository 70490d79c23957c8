/*
 * Puts the games feature's `GamesScreen` at `g`, where no game is named.
 */
import { GamesScreen } from '@/features/games/entry'

export default GamesScreen
