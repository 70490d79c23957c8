/*
 * Gives the `sounds` route the settings feature's `SoundsScreen` as its page.
 */
import { SoundsScreen } from '@/features/settings/entry'

export default SoundsScreen
