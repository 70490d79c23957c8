/*
 * Shows the settings feature's `ReactionsScreen` as the page of `reactions`.
 */
import { ReactionsScreen } from '@/features/settings/entry'

export default ReactionsScreen
