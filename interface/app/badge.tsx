/*
 * Makes the profile feature's `StatusScreen` the page of the `badge` route.
 */
import { StatusScreen } from '@/features/profile/entry'

export default StatusScreen
