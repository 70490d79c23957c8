/*
 * Makes the new-chat feature's `GroupForm` a page, at `new-group`.
 */
import { GroupForm } from '@/features/new-chat/entry'

export default GroupForm
