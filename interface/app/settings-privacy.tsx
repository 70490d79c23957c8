/*
 * Shows the settings feature's `PrivacySettings` as a page, at `settings-privacy`.
 */
import { PrivacySettings } from '@/features/settings/entry'

export default PrivacySettings
