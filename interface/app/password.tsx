/*
 * Makes the account feature's `PasswordScreen` the page of the `password` route.
 */
import { PasswordScreen } from '@/features/account/entry'

export default PasswordScreen
