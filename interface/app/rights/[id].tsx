/*
 * Shows the administration feature's `RightsScreen` as the page of `rights/[id]`.
 */
import { RightsScreen } from '@/features/administration/entry'

export default RightsScreen
