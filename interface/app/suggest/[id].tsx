/*
 * Puts `SuggestScreen`, which comes from the post-queue feature, at `suggest/[id]`.
 */
import { SuggestScreen } from '@/features/post-queue/entry'

export default SuggestScreen
