/*
 * Shows AboutView without props, so the id isn't handed over.
 */
import { AboutView } from '@/features/people/entry'

export default () => <AboutView />
