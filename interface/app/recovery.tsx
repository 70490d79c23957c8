/*
 * Makes the account feature's `RecoveryScreen` the page of the `recovery` route.
 */
import { RecoveryScreen } from '@/features/account/entry'

export default RecoveryScreen
