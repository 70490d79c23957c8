/*
 * Gives the `blocked` route the settings feature's `BlockedScreen` as its page.
 */
import { BlockedScreen } from '@/features/settings/entry'

export default BlockedScreen
