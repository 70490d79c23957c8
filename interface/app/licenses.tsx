/*
 * Gives the `licenses` route the licenses feature's `LicensesScreen` as its page.
 */
import { LicensesScreen } from '@/features/licenses/entry'

export default LicensesScreen
