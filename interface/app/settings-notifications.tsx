/*
 * Shows the settings feature's `NotificationSettings` as a page, at `settings-notifications`.
 */
import { NotificationSettings } from '@/features/settings/entry'

export default NotificationSettings
