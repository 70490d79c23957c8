/*
 * Lends the browser feature's `BrowserScreen` to the `browser` route, unchanged.
 */
import { BrowserScreen } from '@/features/browser/entry'

export default BrowserScreen
