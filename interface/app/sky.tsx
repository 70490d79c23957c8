/*
 * Makes the sky feature's `SkyScreen` the page of the `sky` route.
 */
import { SkyScreen } from '@/features/sky/entry'

export default SkyScreen
