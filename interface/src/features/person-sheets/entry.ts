import { lazySheet } from '@/ui/kit/lazy-view'
import { askToBlock, blockings } from './blocking'

// What one keeps about a person for oneself, and how one reports them, their messages or a chat. The sheets save and
// tell failures by themselves; whoever shows one only opens and closes it.

export type { Reported } from './ReportSheet'
export { askToBlock, blockings }

export const NoteSheet = lazySheet(async () => (await import('./NoteSheet')).NoteSheet)

/** The person's own name for somebody. */
export const RenameSheet = lazySheet(async () => (await import('./RenameSheet')).RenameSheet)

/** Asks for the reason, then reports. */
export const ReportSheet = lazySheet(
  async () => (await import('./ReportSheet')).ReportSheet,
  ({ reported, onClose }) => reported && onClose,
)
