/*
 * Shows the settings feature's `DataSettings` as a page, at `settings-data`.
 */
import { DataSettings } from '@/features/settings/entry'

export default DataSettings
