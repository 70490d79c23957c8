// What every sticker is drawn with: one ink, one line width, and light from the upper left.
// All functions return SVG. The white rim comes later, in `print.mjs`.

export const INK = '#3b2a3f'
export const LINE = 9

const channels = color => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
export const mix = (a, b, share) =>
  `#${channels(a).map((from, i) => Math.round(from + (channels(b)[i] - from) * share).toString(16).padStart(2, '0')).join('')}`
export const dark = (color, share = 0.2) => mix(color, '#5b2350', share)
export const pale = (color, share = 0.45) => mix(color, '#ffffff', share)

// ---- Outlines, as the `d` of a path.

export const oval = (x, y, rx, ry = rx) => `M${x - rx} ${y}A${rx} ${ry} 0 1 1 ${x + rx} ${y}A${rx} ${ry} 0 1 1 ${x - rx} ${y}Z`
export const box = (x, y, width, height, r = 8) =>
  `M${x + r} ${y}h${width - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${height - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}h${2 * r - width}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - height}a${r} ${r} 0 0 1 ${r} ${-r}Z`
const poly = (...points) => `M${points.map(point => point.join(' ')).join('L')}Z`
export const starOf = (x, y, r, inner = 0.5, count = 5, turn = 0) =>
  poly(...Array.from({ length: 2 * count }, (_, i) => {
    const angle = (Math.PI * i) / count - Math.PI / 2 + (turn * Math.PI) / 180
    const far = i % 2 ? r * inner : r
    return [Math.round(10 * (x + far * Math.cos(angle))) / 10, Math.round(10 * (y + far * Math.sin(angle))) / 10]
  }))

/** A round heap with bumps: snow, foam, a splash. */
export const bumpy = (x, y, rx, ry, count = 12) => {
  const points = Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * i) / count
    return [Math.round(x + rx * Math.cos(angle)), Math.round(y + ry * Math.sin(angle))]
  })
  const bump = ([x1, y1], [x2, y2]) => {
    const r = Math.round(0.58 * Math.hypot(x2 - x1, y2 - y1))
    return `A${r} ${r} 0 0 1 ${x2} ${y2}`
  }
  return `M${points[0].join(' ')}${points.map((point, i) => bump(point, points[(i + 1) % count])).join('')}Z`
}

// ---- Paint.

const round = 'stroke-linejoin="round" stroke-linecap="round"'
let clips = 0
let weight = 1

/** Whatever is drawn inside an outline and cut off at it. */
export const within = (d, ...parts) => {
  clips += 1
  return `<clipPath id="c${clips}"><path d="${d}"/></clipPath><g clip-path="url(#c${clips})">${parts.join('')}</g>`
}
export const fill = (d, color, opacity = 1) => `<path d="${d}" fill="${color}"${opacity < 1 ? ` opacity="${opacity}"` : ''}/>`
export const line = (d, width = LINE, color = INK) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${width * weight}" ${round}/>`

/** A solid thing: colour, a shade where the light doesn't reach, what is painted on it, and the ink around. */
export const solid = (d, color, { ink = LINE, depth = 10, shade = dark(color), on = '' } = {}) =>
  `${fill(d, shade)}${within(d, `<g transform="translate(${-depth} ${-depth})">${fill(d, color)}</g>`, on)}${ink ? line(d, ink) : ''}`

/** An arm, a tail or a rope: a thick line with ink around it. */
export const limb = (d, width, color) =>
  `${line(d, width + 2 * LINE)}${line(d, width, dark(color, 0.12))}<g transform="translate(-2 -3)">${line(d, width - 7, color)}</g>`

export const put = (x, y, parts, { turn = 0, size = 1, flip = false } = {}) =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${flip ? -size : size} ${size})">${[parts].flat(9).join('')}</g>`
export const gleam = (x, y, rx, ry, turn = -24, opacity = 0.5) =>
  `<ellipse rx="${rx}" ry="${ry}" transform="translate(${x} ${y}) rotate(${turn})" fill="#fff" opacity="${opacity}"/>`

/** What `draw` returns, larger or smaller, with ink as wide as everywhere else. */
export function scaled(size, draw) {
  const before = weight
  weight /= size
  const drawn = [draw()].flat(9).join('')
  weight = before
  return put(0, 0, drawn, { size })
}

/** Words under a picture, in the app's heaviest letters. */
export const caption = (text, y, size = 62, color = INK) => text.split('\n').map((row, i) =>
  `<text x="0" y="${y + i * size * 1.02}" font-size="${size}" text-anchor="middle" fill="${color}" stroke="#fff" stroke-width="10" stroke-linejoin="round" paint-order="stroke">${row}</text>`).join('')
