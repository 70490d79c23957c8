/*
 * Makes the settings feature's `PushedSettings` the page of the `settings` route.
 */
import { PushedSettings } from '@/features/settings/entry'

export default PushedSettings
