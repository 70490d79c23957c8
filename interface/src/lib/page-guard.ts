const holds = new Set<() => boolean>()

/** Whether a reload would take something away that nothing else keeps. */
export const isPageHeld = () => [...holds].some(when => when())

/** No reload comes by itself meanwhile; the answer lets the page go. */
export function holdPage(when = () => true): () => void {
  const hold = () => when()
  holds.add(hold)
  return () => void holds.delete(hold)
}

/** The browser or the desktop shell asks before it leaves or closes the page, where `when` agrees; the answer lets it go. */
export function askBeforeClosing(when = () => true): () => void {
  const letGo = holdPage(when)
  const hold = (event: Event) => when() && event.preventDefault()
  addEventListener('beforeunload', hold)
  return () => {
    letGo()
    removeEventListener('beforeunload', hold)
  }
}
