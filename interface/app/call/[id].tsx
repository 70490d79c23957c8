/*
 * Makes the call feature's `CallScreen` the page of `call/[id]`.
 */
import { CallScreen } from '@/features/call/entry'

export default CallScreen
