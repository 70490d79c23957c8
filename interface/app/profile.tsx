/*
 * Gives the `profile` route the profile feature's `ProfileScreen` as its page.
 */
import { ProfileScreen } from '@/features/profile/entry'

export default ProfileScreen
