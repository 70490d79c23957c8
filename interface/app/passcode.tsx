/*
 * Gives the `passcode` route the lock feature's `PasscodeScreen` as its page.
 */
import { PasscodeScreen } from '@/features/lock/entry'

export default PasscodeScreen
