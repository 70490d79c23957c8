/*
 * Puts `ScheduledScreen`, which comes from the post-queue feature, at `scheduled/[id]`.
 */
import { ScheduledScreen } from '@/features/post-queue/entry'

export default ScheduledScreen
