/*
 * Makes the administration feature's `HandleScreen` the page of `handle/[id]`.
 */
import { HandleScreen } from '@/features/administration/entry'

export default HandleScreen
