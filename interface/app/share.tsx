/*
 * Gives the `share` route the share feature's `ShareScreen` as its page.
 */
import { ShareScreen } from '@/features/share/entry'

export default ShareScreen
