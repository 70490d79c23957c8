/*
 * Shows the invites feature's `InvitesScreen` at `invites/[id]`, passing no props.
 */
import { InvitesScreen } from '@/features/invites/entry'

export default InvitesScreen
