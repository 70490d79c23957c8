import { type RefObject, useEffect, useEffectEvent } from 'react'

type Point = { x: number; y: number }

const PIXELS_PER_E = 260

/** Where an event happened, from the centre of its element. */
export function fromCentre(
  { clientX, clientY }: { clientX: number; clientY: number },
  element: Element,
): Point {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x: clientX - x - width / 2, y: clientY - y - height / 2 }
}

/** Turns of the wheel and pinches on a trackpad zoom by a factor; what goes sideways scrolls. */
export function useWheelZoom(
  element: RefObject<HTMLElement | null>,
  onZoom: (factor: number, at: Point) => void,
) {
  const turn = useEffectEvent((event: WheelEvent) => {
    const { ctrlKey, deltaX, deltaY } = event
    if (!ctrlKey && Math.abs(deltaX) >= Math.abs(deltaY)) return
    event.preventDefault()
    onZoom(Math.exp(-deltaY / PIXELS_PER_E), fromCentre(event, element.current!))
  })
  useEffect(() => {
    const node = element.current
    // A passive listener would leave the wheel to the browser, which zooms the whole page. Before the strips within,
    // which a wheel moves sideways.
    const options = { passive: false, capture: true }
    const listen = (event: WheelEvent) => turn(event)
    node?.addEventListener('wheel', listen, options)
    return () => node?.removeEventListener('wheel', listen, options)
  }, [element])
}
