/*
 * Shows the administration feature's `MembersScreen` as the page of `members/[id]`.
 */
import { MembersScreen } from '@/features/administration/entry'

export default MembersScreen
