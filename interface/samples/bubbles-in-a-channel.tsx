/*
 * Draws the shared samples with feed switched on.
 */
import { Samples } from './bubbles'

export const title = 'The same as posts of a channel'

export default () => <Samples feed />
