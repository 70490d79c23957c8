/*
 * Puts the administration feature's `SettingsScreen` at `manage/[id]`, apart from `settings`.
 */
import { SettingsScreen } from '@/features/administration/entry'

export default SettingsScreen
