const CONTROLS = 'a[href], button, input, textarea, select, [tabindex]'

const isStop = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.closest('[inert]') && element.getClientRects().length > 0

/** A `ref` for what can be closed from inside: the focus that would go with it goes on to what stands next. */
export const passFocus = (box: HTMLElement | null) => () => {
  if (!box?.contains(document.activeElement)) return
  const isBehind = (element: HTMLElement) =>
    !box.contains(element) && box.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING
  const next = [...document.querySelectorAll<HTMLElement>(CONTROLS)].find(
    each => isBehind(each) && isStop(each),
  )
  next?.focus({ preventScroll: true })
}
