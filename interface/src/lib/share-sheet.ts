import { isDesktopApp } from './desktop/desktop'

/** Whether the system offers to send something to another app. */
export const hasShareSheet = () => !isDesktopApp() && typeof globalThis.navigator?.share === 'function'
