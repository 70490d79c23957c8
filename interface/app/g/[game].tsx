/*
 * Opens the games feature's `GameScreen` for the `game` in the route.
 */
import { GameScreen } from '@/features/games/entry'

export default GameScreen
