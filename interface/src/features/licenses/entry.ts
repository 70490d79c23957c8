import { lazyScreen } from '@/ui/kit/lazy-view'

// The open-source packages that the app stands on. The build makes the list anew each time.

export const LicensesScreen = lazyScreen(async () => (await import('./LicensesScreen')).LicensesScreen)
