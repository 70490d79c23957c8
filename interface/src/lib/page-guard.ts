import { isDesktopApp } from './desktop/desktop'

/** The browser asks before it leaves or closes the page, where `when` agrees; the answer lets it go. */
export function askBeforeClosing(when = () => true): () => void {
  // A window of ours would refuse to close, without a question.
  if (isDesktopApp()) return () => {}
  const hold = (event: Event) => when() && event.preventDefault()
  addEventListener('beforeunload', hold)
  return () => removeEventListener('beforeunload', hold)
}
