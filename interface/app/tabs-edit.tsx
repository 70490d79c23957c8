/*
 * Makes the settings feature's `TabsScreen` the page of the `tabs-edit` route.
 */
import { TabsScreen } from '@/features/settings/entry'

export default TabsScreen
