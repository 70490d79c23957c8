/*
 * Shows the feed tab with the shared pane slots passed in.
 */
import { FeedTab } from '@/features/feed/entry'
import { paneSlots } from '../pane-slots'

export default () => <FeedTab {...paneSlots} />
