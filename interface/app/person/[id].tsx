/*
 * Renders `PersonView` without props, as the page of `person/[id]`.
 */
import { PersonView } from '@/features/people/entry'

export default () => <PersonView />
