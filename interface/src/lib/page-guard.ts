import { isDesktopApp } from './desktop/desktop'

/** The browser asks before it closes the page or loads it anew; the answer lets it go. */
export function askBeforeClosing(): () => void {
  // A window of ours would refuse to close, without a question.
  if (isDesktopApp()) return () => {}
  const hold = (event: Event) => event.preventDefault()
  addEventListener('beforeunload', hold)
  return () => removeEventListener('beforeunload', hold)
}
