import { openDialog } from '@/lib/dialogs'

/** A call may go on while the app is locked, and whoever isn't heard must know it then. */
export const tellInCall = (title: string, copy: string) =>
  openDialog({ title, copy, choices: [], ofCall: true })
