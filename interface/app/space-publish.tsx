/*
 * Puts the space feature's `PublishScreen` at the route `space-publish`.
 */
import { PublishScreen } from '@/features/space/entry'

export default PublishScreen
