/*
 * Shows the administration feature's `BansScreen` at `bans/[id]`, passing it no props.
 */
import { BansScreen } from '@/features/administration/entry'

export default BansScreen
