/*
 * Gives the `mini-app` route the mini-app feature's `MiniAppScreen` as its page.
 */
import { MiniAppScreen } from '@/features/mini-app/entry'

export default MiniAppScreen
