/*
 * Gives the `restore` route the account feature's `RestoreScreen` as its page.
 */
import { RestoreScreen } from '@/features/account/entry'

export default RestoreScreen
