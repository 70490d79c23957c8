/*
 * Puts the moderation feature's `ModerationScreen` at the short route `mod`.
 */
import { ModerationScreen } from '@/features/moderation/entry'

export default ModerationScreen
