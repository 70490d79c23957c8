/*
 * Passes the home of spaces on as the route's screen.
 */
import { SpaceHome } from '@/features/space/entry'

export default SpaceHome
