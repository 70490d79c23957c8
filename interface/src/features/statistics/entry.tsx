import { lazyView } from '@/ui/kit/lazy-view'

/** The route `stats/[id]`: who reads a channel. */
export const StatisticsScreen = lazyView(async () => (await import('./StatisticsScreen')).StatisticsScreen)
