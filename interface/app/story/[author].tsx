/*
 * Opens the stories feature's `StoryScreen` for the `author` in the route.
 */
import { StoryScreen } from '@/features/stories/entry'

export default StoryScreen
