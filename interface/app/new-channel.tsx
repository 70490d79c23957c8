/*
 * Makes the new-chat feature's `ChannelForm` a page, at `new-channel`.
 */
import { ChannelForm } from '@/features/new-chat/entry'

export default ChannelForm
