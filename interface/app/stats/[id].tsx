/*
 * Makes the statistics feature's `StatisticsScreen` the page of `stats/[id]`.
 */
import { StatisticsScreen } from '@/features/statistics/entry'

export default StatisticsScreen
