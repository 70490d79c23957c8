/*
 * Passes the settings tab on unchanged as the route's screen.
 */
import { SettingsTab } from '@/features/settings/entry'

export default SettingsTab
