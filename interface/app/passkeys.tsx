/*
 * Shows the account feature's `PasskeysScreen` as the page of `passkeys`.
 */
import { PasskeysScreen } from '@/features/account/entry'

export default PasskeysScreen
