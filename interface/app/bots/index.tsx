/*
 * Puts the bots feature's `BotsScreen` at `bots`, the route without an id.
 */
import { BotsScreen } from '@/features/bots/entry'

export default BotsScreen
