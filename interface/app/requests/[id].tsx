/*
 * Puts the invites feature's `RequestsScreen` at `requests/[id]`, passing no props.
 */
import { RequestsScreen } from '@/features/invites/entry'

export default RequestsScreen
