/*
 * Passes the calls tab on unchanged as the route's screen.
 */
import { CallsTab } from '@/features/call/entry'

export default CallsTab
