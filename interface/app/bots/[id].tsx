/*
 * Opens the bots feature's `BotScreen` for the `id` in the route.
 */
import { BotScreen } from '@/features/bots/entry'

export default BotScreen
