/*
 * Shows the space feature's `SpaceList` as a page, at `space-list`.
 */
import { SpaceList } from '@/features/space/entry'

export default SpaceList
