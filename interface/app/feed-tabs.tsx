/*
 * Shows the settings feature's `FeedTabsScreen` as the page of `feed-tabs`.
 */
import { FeedTabsScreen } from '@/features/settings/entry'

export default FeedTabsScreen
