/*
 * Puts `ImportTargetScreen` at `import`, the route that has no id yet.
 */
import { ImportTargetScreen } from '@/features/chat-import/entry'

export default ImportTargetScreen
