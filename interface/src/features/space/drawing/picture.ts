/*
 * Builds a drawing as a plain SVG element through the DOM, with the same box, paths and colours as
 * the canvas.
 */
import { BOX_WIDTH, boxHeight, DEFAULT_RATIO, type DrawingStroke, strokeColor, strokePath } from './strokes'

const SVG = 'http://www.w3.org/2000/svg'

function element(name: string, attributes: Record<string, string | number>) {
  // Without the namespace the browser would make unknown HTML elements and draw nothing.
  const made = document.createElementNS(SVG, name)
  for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, String(value))
  return made
}

/** As wide as its place. */
export function drawingSvg(strokes: readonly DrawingStroke[] = [], ratio = DEFAULT_RATIO): Element {
  // The default ratio of 4 / 3 gives a box of 1000 by 750.
  const svg = element('svg', {
    viewBox: `0 0 ${BOX_WIDTH} ${boxHeight(ratio)}`,
    fill: 'none',
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    style: `display: block; width: 100%; aspect-ratio: ${ratio}`,
  })
  svg.append(
    ...strokes.map(({ p, c, w }) =>
      element('path', { d: strokePath(p), stroke: strokeColor(c), 'stroke-width': w }),
    ),
  )
  return svg
}
