const LINE_PX = 16

const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll'

/** The sideways strip that a vertical wheel over `target` should move, if no list comes first. */
function stripAround(target: EventTarget | null): HTMLElement | null {
  let element = target instanceof Element ? target : null
  for (; element && element !== document.body; element = element.parentElement) {
    const tall = element.scrollHeight > element.clientHeight + 1
    const wide = element.scrollWidth > element.clientWidth + 1
    if (!tall && !wide) continue
    const { overflowX, overflowY } = getComputedStyle(element)
    if (tall && scrolls(overflowY)) return null
    if (wide && scrolls(overflowX)) return element as HTMLElement
  }
  return null
}

function pixels({ deltaY, deltaMode }: WheelEvent) {
  if (deltaMode === WheelEvent.DOM_DELTA_LINE) return deltaY * LINE_PX
  if (deltaMode === WheelEvent.DOM_DELTA_PAGE) return deltaY * window.innerHeight
  return deltaY
}

function turn(event: WheelEvent) {
  if (event.ctrlKey || event.shiftKey || event.defaultPrevented) return
  if (Math.abs(event.deltaX) >= Math.abs(event.deltaY)) return
  const strip = stripAround(event.target)
  if (!strip) return
  const before = strip.scrollLeft
  strip.scrollLeft += getComputedStyle(strip).direction === 'rtl' ? -pixels(event) : pixels(event)
  if (strip.scrollLeft !== before) event.preventDefault()
}

/**
 * Lets a plain mouse wheel move sideways strips. A listener that can cancel the wheel makes scrolling wait
 * for scripts, so it sits on the strip under the pointer and never on the page.
 */
export function turnWheelSideways() {
  const options = { capture: true, passive: false }
  let strip: HTMLElement | null = null
  document.addEventListener(
    'pointerover',
    ({ target }) => {
      const next = stripAround(target)
      if (next === strip) return
      strip?.removeEventListener('wheel', turn, options)
      strip = next
      strip?.addEventListener('wheel', turn, options)
    },
    { passive: true },
  )
}
