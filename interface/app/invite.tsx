/*
 * Makes the invites feature's `OwnInviteScreen` the page of the `invite` route.
 */
import { OwnInviteScreen } from '@/features/invites/entry'

export default OwnInviteScreen
