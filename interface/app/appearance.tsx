/*
 * Passes the appearance screen on unchanged as the route's screen.
 */
import { AppearanceScreen } from '@/features/settings/entry'

export default AppearanceScreen
