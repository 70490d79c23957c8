/*
 * Makes the shared-media feature's `SharedMediaScreen` the page of `media/[id]`.
 */
import { SharedMediaScreen } from '@/features/shared-media/entry'

export default SharedMediaScreen
