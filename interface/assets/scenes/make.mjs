// Draws the New Year tree, once for tall and once for wide windows, and the lights that sit on it.
// Needs Chromium. Run: node interface/assets/scenes/make.mjs
import { writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findChromium } from '../../../scripts/ensure.mjs'

/**
 * Lights are dealt in turn into this many SVG files for each layout, numbered from 0, so changing
 * it changes which files get written.
 */
const GROUPS = 3

/** Garlands are numbers of lights, from the top down; the first lights have places of their own. */
const layouts = [
  {
    name: '',
    width: 768,
    height: 1376,
    glow: 12,
    tree: { x: 567.5, top: 400, bottom: 1096, reach: 183.5 },
    first: [[544, 452], [565, 453], [581, 460], [586, 466]],
    garlands: [5, 7, 9, 11, 12, 13, 14, 17],
    sag: 26,
  },
  {
    name: '-wide',
    width: 1376,
    height: 768,
    glow: 7,
    tree: { x: 1127.5, top: 85, bottom: 594, reach: 136.5 },
    first: [[1138, 132], [1120, 150], [1109, 157], [1094, 174]],
    garlands: [5, 7, 9, 10, 11, 12, 13],
    sag: 19,
  },
]

/** Half the tree's width at a height. */
const reachAt = ({ top, bottom, reach }, y) => reach * Math.max(0, (y - top) / (bottom - top)) ** 0.8

/**
 * In the tall layout the garlands start at y 466 and there are 8, so the first has its ends at 466
 * + 630 / 8 = 544.75, where the tree reaches about 52 to either side. Its five lights run from
 * (515, 545) through (568, 571) in the middle to (620, 545).
 */
function lightsOf({ tree, first, garlands, sag }) {
  const start = first.at(-1)[1]
  const hung = garlands.flatMap((count, row) => {
    const ends = start + ((tree.bottom - start) * (row + 1)) / garlands.length
    return Array.from({ length: count }, (_, i) => {
      // Goes from -1 at the left end to 1 at the right, which makes the sag a parabola: nothing at
      // the ends, all of it in the middle. A garland needs at least two lights, as one alone would
      // divide zero by zero.
      const side = (2 * i) / (count - 1) - 1
      return [
        Math.round(tree.x + reachAt(tree, ends) * side),
        Math.round(ends + sag * (1 - side * side)),
      ]
    })
  })
  // Sorted from the top down, so that lights next to each other in the list fall into different
  // groups, and the log at the end can read the lowest y from the last one. The first lights are
  // in that order already and lie above all the hung ones.
  return [...first, ...hung.sort((a, b) => a[1] - b[1])]
}

/**
 * A gradient is measured by default against the box of the shape it fills, so one definition gives
 * every circle a glow of its own. The viewBox has the size of the tree picture, which keeps the
 * lights in place when both are scaled alike.
 */
const lightsPicture = ({ width, height, glow }, lights) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">
  <radialGradient id="bulb">
    <stop stop-color="#FFF4D6"/>
    <stop offset="0.3" stop-color="#FFCB6E" stop-opacity="0.75"/>
    <stop offset="1" stop-color="#FFB040" stop-opacity="0"/>
  </radialGradient>
  <g fill="url(#bulb)">
${lights.map(([x, y]) => `    <circle cx="${x}" cy="${y}" r="${glow}"/>`).join('\n')}
  </g>
</svg>
`

/** Runs in the page. */
function draw({ width, height, tree, lights, snow, seed }) {
  // The same seed gives the same numbers in the same order. Each call moves the state on, so an
  // added or moved call changes whatever is drawn by chance after it.
  let state = seed
  const random = () => {
    // Math.imul keeps the low 32 bits, which a plain product of this size could round off. The
    // shift makes the state unsigned, so the result lies from 0 up to, but not including, 1.
    state = (Math.imul(1664525, state) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  const between = (low, high) => low + (high - low) * random()
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')
  const size = tree.reach / 183.5
  // The same curve as reachAt, written again because the page gets only the source of this
  // function and can't see the module's names.
  const halfAt = y => tree.reach * Math.max(0, (y - tree.top) / (tree.bottom - tree.top)) ** 0.8
  const fill = (color, path) => {
    pen.fillStyle = color
    pen.beginPath()
    path()
    pen.fill()
  }
  const glow = (x, y, radius, color) => {
    const light = pen.createRadialGradient(x, y, 0, x, y, radius)
    light.addColorStop(0, color)
    light.addColorStop(1, 'transparent')
    pen.fillStyle = light
    pen.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }

  const sky = pen.createLinearGradient(0, 0, 0, snow)
  for (const [stop, color] of [[0, '#0A1522'], [0.5, '#14263C'], [1, '#35506F']]) sky.addColorStop(stop, color)
  pen.fillStyle = sky
  pen.fillRect(0, 0, width, height)
  for (let i = 0; i < 160; i++) {
    pen.globalAlpha = between(0.2, 0.9)
    // The end angle of 7 is more than a full turn, about 6.28, so the arc closes to a disc.
    fill('#DCE8F7', () => pen.arc(between(0, width), between(0, 0.7 * snow), between(0.5, 1.5), 0, 7))
  }
  // Without this the woods would be as faint as the last star.
  pen.globalAlpha = 1

  // Woods in three depths, the nearest darkest.
  const woods = [['#2C4461', 0.22, 60], ['#20354E', 0.17, 42], ['#14263B', 0.12, 30]]
  woods.forEach(([color, share, step], depth) => {
    const foot = snow + 6 + depth * 6
    for (let x = -step; x < width + step; x += step * between(0.35, 0.9)) {
      const tall = height * share * between(0.45, 1)
      const wide = tall * between(0.16, 0.22)
      fill(color, () => {
        pen.moveTo(x, foot - tall)
        // Down the right side in seven tiers, each reaching out and then cutting back by 0.45 of a
        // tier's width. The next loop climbs the left side in reverse, so the outline closes
        // without crossing itself.
        for (let row = 1; row <= 7; row++) {
          const y = foot - tall + (tall * row) / 7
          pen.lineTo(x + (wide * row) / 7, y)
          pen.lineTo(x + (wide * (row - 0.45)) / 7, y)
        }
        for (let row = 7; row >= 1; row--) {
          const y = foot - tall + (tall * row) / 7
          pen.lineTo(x - (wide * (row - 0.45)) / 7, y)
          pen.lineTo(x - (wide * row) / 7, y)
        }
      })
    }
  })

  // Snow in soft waves; both ends of a wave are level, so that mirrored copies meet.
  for (let wave = 0; wave < 5; wave++) {
    const y = snow + ((height - snow) * wave) / 5
    const shade = pen.createLinearGradient(0, y - 10, 0, y + (height - snow) / 2)
    shade.addColorStop(0, `hsl(212 38% ${62 - wave * 3}%)`)
    shade.addColorStop(1, `hsl(214 40% ${44 - wave * 2}%)`)
    fill(shade, () => {
      pen.moveTo(0, height)
      // Both widths are multiples of 8 (768 = 96 × 8, 1376 = 172 × 8), so the last point falls
      // exactly on the right edge.
      for (let x = 0; x <= width; x += 8)
        pen.lineTo(x, y + 9 * Math.cos((x / width) * Math.PI * (2 + wave)) + 3 * Math.cos((x / width) * Math.PI * 7))
      pen.lineTo(width, height)
    })
  }

  const { x: middle, top, bottom, reach } = tree
  pen.save()
  // Move first, then squash: the other way round, the shift down would shrink to 0.16 of itself as
  // well.
  pen.translate(middle, bottom + 52 * size)
  pen.scale(1, 0.16)
  glow(0, 0, reach * 1.5, 'rgba(12,24,42,0.75)')
  glow(0, 0, reach * 1.9, 'rgba(255,190,110,0.25)')
  pen.restore()
  fill('#2B1D17', () => pen.rect(middle - 11 * size, bottom - 20 * size, 22 * size, 72 * size))

  // Boughs from the ground up, in every row those at the back first, so that each lies over the one below.
  pen.lineCap = 'round'
  const rows = 30
  for (let row = rows; row >= 0; row--) {
    const root = top + ((bottom - top) * row) / rows
    // Measured a little below the root, with some length added, so that the top row, where the
    // tree has no width, still gets boughs of about 11.5 pixels in the tall picture.
    const length = halfAt(root + 10 * size) * 1.06 + 5 * size
    const boughs = Array.from({ length: 9 + Math.round(row * 1.3) }, () => between(-Math.PI, Math.PI))
    boughs.sort((a, b) => Math.sin(a) - Math.sin(b))
    for (const turn of boughs) {
      // From 0 at the back to 1 at the front. Boughs in front hang lower, grow lighter towards the
      // tip and carry denser snow.
      const near = (Math.sin(turn) + 1) / 2
      const out = length * between(0.82, 1.08)
      const tipX = middle + out * Math.cos(turn)
      const tipY = root + out * (0.2 + 0.2 * near) + 8 * size
      const steps = Math.max(5, Math.round(out / (4.2 * size)))
      for (let i = 1; i <= steps; i++) {
        const way = i / steps
        const x = middle + (tipX - middle) * way
        // The power above 1 lets a bough leave the trunk level and bend down more and more towards
        // its tip.
        const y = root + (tipY - root) * way ** 1.5
        const needle = (11 - 5 * way) * size * between(0.8, 1.25)
        const light = 11 + 15 * near * way + between(-3, 5)
        pen.lineWidth = 1.6 * size
        pen.strokeStyle = `hsl(${between(150, 172)} 38% ${light}%)`
        pen.beginPath()
        for (let needles = 0; needles < 5; needles++) {
          const side = between(-0.8, 0.8)
          pen.moveTo(x, y)
          pen.lineTo(x + (0.7 * Math.cos(turn) + side) * needle, y + needle * (1 - 0.45 * Math.abs(side)))
        }
        pen.stroke()
        // No snow on the inner part of a bough, which keeps the tree dark near the trunk.
        if (way < 0.3) continue
        pen.fillStyle = `hsl(210 50% ${between(68, 92)}% / ${0.25 + 0.45 * near})`
        for (let flakes = 0; flakes < 3; flakes++) {
          pen.beginPath()
          const [flakeX, flakeY] = [x + between(-5, 5) * size, y + between(-2.5, 2.5) * size]
          pen.ellipse(flakeX, flakeY, between(0.8, 2.8) * size, between(0.6, 1.4) * size, 0, 0, 7)
          pen.fill()
        }
      }
    }
  }

  for (const [x, y] of lights) {
    glow(x, y, 17 * size, 'rgba(255,176,74,0.5)')
    fill('#FFE9B8', () => pen.arc(x, y, 2.8 * size, 0, 7))
  }
  const baubles = ['#E0454F', '#F0B54A', '#5AA9E6']
  for (let i = 0; i < 34; i++) {
    const y = between(top + 90 * size, bottom + 6 * size)
    const x = middle + halfAt(y) * between(-0.86, 0.86)
    const radius = between(4.5, 7) * size
    fill(baubles[i % 3], () => pen.arc(x, y, radius, 0, 7))
    fill('rgba(255,255,255,0.65)', () => pen.arc(x - radius * 0.35, y - radius * 0.35, radius * 0.28, 0, 7))
  }
  glow(middle, top - 6 * size, 70 * size, 'rgba(255,214,130,0.75)')
  fill('#FFE7A6', () => {
    for (let i = 0; i < 10; i++) {
      // Ten corners, 36 degrees apart, alternate between 22 and 9 from the middle, starting
      // straight up: a star with five points.
      const radius = (i % 2 ? 9 : 22) * size
      const angle = (i * Math.PI) / 5 - Math.PI / 2
      pen.lineTo(middle + radius * Math.cos(angle), top - 6 * size + radius * Math.sin(angle))
    }
  })
  return canvas.toDataURL('image/jpeg', 0.82)
}

const write = (name, content) => writeFileSync(new URL(name, import.meta.url), content)

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const layout of layouts) {
  const lights = lightsOf(layout)
  const { name, width, height, tree } = layout
  const snow = tree.bottom + (height - tree.bottom) * 0.06
  const picture = await page.evaluate(draw, { width, height, tree, lights, snow, seed: 20261103 })
  // A data URL has its header before the comma and the base64 bytes after it.
  write(`newyear-tree${name}.jpg`, Buffer.from(picture.split(',')[1], 'base64'))
  for (let group = 0; group < GROUPS; group++) {
    const own = lights.filter((_, i) => i % GROUPS === group)
    write(`newyear-lights${name}-${group}.svg`, lightsPicture(layout, own))
  }
  const xs = lights.map(([x]) => x)
  console.log(`${lights.length} lights, x ${Math.min(...xs)} to ${Math.max(...xs)}, y ${lights[0][1]} to ${lights.at(-1)[1]}`)
}
await browser.close()
