/*
 * Passes the people screen on unchanged as the route's screen.
 */
import { PeopleScreen } from '@/features/people/entry'

export default PeopleScreen
