/*
 * Shows the administration feature's `TypeScreen` as the page of `channel-type/[id]`.
 */
import { TypeScreen } from '@/features/administration/entry'

export default TypeScreen
