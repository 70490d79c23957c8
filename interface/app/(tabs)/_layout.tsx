/*
 * Gives TabShell, unchanged, as the layout around the tab screens.
 */
import { TabShell } from '@/ui/shell/TabShell'

export default TabShell
