/*
 * Opens the space feature's `SheetScreen` for the `id` in the route.
 */
import { SheetScreen } from '@/features/space/entry'

export default SheetScreen
