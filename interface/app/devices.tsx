/*
 * Makes the settings feature's `DevicesScreen` the page of the `devices` route.
 */
import { DevicesScreen } from '@/features/settings/entry'

export default DevicesScreen
