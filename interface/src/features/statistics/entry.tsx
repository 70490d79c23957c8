import { lazyScreen } from '@/ui/kit/lazy-view'

/** The route `stats/[id]`: who reads a channel. */
export const StatisticsScreen = lazyScreen(async () => (await import('./StatisticsScreen')).StatisticsScreen)
