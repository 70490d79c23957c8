/*
 * Opens the space feature's `NoteScreen` for the `id` in the route.
 */
import { NoteScreen } from '@/features/space/entry'

export default NoteScreen
