/*
 * Makes the post-queue feature's `QueueScreen` the page of `post-queue/[id]`.
 */
import { QueueScreen } from '@/features/post-queue/entry'

export default QueueScreen
