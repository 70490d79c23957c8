/** A `ref` for what can be closed from inside: the focus that would go with it goes on to what stands next. */
export const passFocus = (box: HTMLElement | null) => () => {
  if (!box?.contains(document.activeElement)) return
  const stops = [...document.querySelectorAll<HTMLElement>('button, input, [tabindex]')]
  const behind = stops.slice(stops.findLastIndex(stop => box.contains(stop)) + 1)
  behind.find(({ tabIndex }) => tabIndex >= 0)?.focus({ preventScroll: true })
}
