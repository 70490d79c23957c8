// Turns drawings into pictures of 512 × 512: fits them in, lays the white rim around them and packs them as WebP.
import { readFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findChromium } from '../../../../scripts/ensure.mjs'

export const SIDE = 512
const letters = new URL('../../fonts/Onest_800ExtraBold.woff2', import.meta.url)

/** Runs in the browser's page. `frames` are drawings about the same origin; all get the same place and scale. */
async function paint({ frames, side, quality, font }) {
  // Counted in pixels of the finished picture, not in units of the drawing, so the rim stays
  // equally wide at any scale.
  const RIM = 13
  const WORLD = 1400
  // An SVG shown as an image cannot fetch outside files, so the font must travel inside it; it is
  // left out when no frame has text.
  const style = frames.some(frame => frame.includes('<text'))
    ? `<style>@font-face{font-family:Onest;font-weight:800;src:url(data:font/woff2;base64,${font})}text{font-family:Onest;font-weight:800}</style>`
    : ''
  const picture = async (content, [x, y, width], size) => {
    const image = new Image()
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="${x} ${y} ${width} ${width}">${style}${content}</svg>`
    image.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
    await image.decode()
    URL.revokeObjectURL(image.src)
    return image
  }
  const canvasOf = size => {
    const canvas = new OffscreenCanvas(size, size)
    return [canvas, canvas.getContext('2d', { willReadFrequently: true })]
  }

  const SMALL = 350
  const [, look] = canvasOf(SMALL)
  // Frames pile up on one canvas without clearing, so the box measured below encloses the whole
  // movement. Ink further than 700 units from the origin falls outside this view and is not
  // measured.
  for (const frame of frames) look.drawImage(await picture(frame, [-WORLD / 2, -WORLD / 2, WORLD], SMALL), 0, 0)
  const seen = look.getImageData(0, 0, SMALL, SMALL).data
  let [left, top, right, bottom] = [SMALL, SMALL, 0, 0]
  for (let at = 0; at < SMALL * SMALL; at++) {
    if (seen[4 * at + 3] < 20) continue
    const [x, y] = [at % SMALL, Math.floor(at / SMALL)]
    ;[left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x + 1), Math.max(bottom, y + 1)]
  }
  const unit = WORLD / SMALL
  // 512 - 26 - 6 leaves 480 pixels. Ink 600 units long then gets a scale of 0.8 and a view 640
  // units wide; ink of 300 units would get 1.6 but stops at 1.12.
  const room = side - 2 * RIM - 6
  // Small drawings grow a little, but the ink stays about as wide as on the others.
  const scale = Math.min(room / (unit * Math.max(right - left, bottom - top)), 1.12)
  const width = side / scale
  const view = [((left + right) * unit) / 2 - WORLD / 2 - width / 2, ((top + bottom) * unit) / 2 - WORLD / 2 - width / 2, width]

  /** White wherever something lies within the rim's width, and in all holes. */
  const rimmed = image => {
    const [canvas, pen] = canvasOf(side)
    for (let i = 0; i < 40; i++)
      pen.drawImage(image, RIM * Math.cos((Math.PI * i) / 20), RIM * Math.sin((Math.PI * i) / 20))
    const area = pen.getImageData(0, 0, side, side)
    const { data } = area
    const outside = new Uint8Array(side * side)
    // A fill from the four corners through pixels that are at most half opaque. What it never
    // reaches is shape or enclosed hole.
    const queue = [0, side - 1, side * (side - 1), side * side - 1]
    while (queue.length) {
      const at = queue.pop()
      if (at < 0 || at >= outside.length || outside[at] || data[4 * at + 3] > 127) continue
      outside[at] = 1
      // Without these two tests a step sideways would wrap into the next row; steps above or below
      // the picture are dropped by the range check.
      if (at % side) queue.push(at - 1)
      if ((at + 1) % side) queue.push(at + 1)
      queue.push(at - side, at + side)
    }
    for (let at = 0; at < outside.length; at++) {
      // Pixels outside or right beside the outside keep their alpha, so the edge stays smooth;
      // those further in turn opaque white, which closes holes.
      const edge = outside[at] || outside[at - 1] || outside[at + 1] || outside[at - side] || outside[at + side]
      data.set([255, 255, 255, edge ? data[4 * at + 3] : 255], 4 * at)
    }
    // This overwrites pixels instead of blending, so the drawing itself must go on afterwards.
    pen.putImageData(area, 0, 0)
    pen.drawImage(image, 0, 0)
    return canvas
  }

  const files = []
  for (const frame of frames) {
    const blob = await rimmed(await picture(frame, view, side)).convertToBlob({ type: 'image/webp', quality })
    const bytes = new Uint8Array(await blob.arrayBuffer())
    let text = ''
    // Pieces of 8192 bytes, because spreading a whole file into one call can exceed the engine's
    // argument limit.
    for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
    files.push(btoa(text))
  }
  return files
}

/**
 * A RIFF chunk. The length excludes the padding that makes the chunk even: 5 bytes of body are
 * stored as length 5 and take up 14 bytes in all.
 */
const chunk = (name, ...parts) => {
  const body = Buffer.concat(parts)
  const size = Buffer.alloc(4)
  size.writeUInt32LE(body.length)
  return Buffer.concat([Buffer.from(name), size, body, Buffer.alloc(body.length % 2)])
}
const number = (value, bytes) => {
  const buffer = Buffer.alloc(bytes)
  buffer.writeUIntLE(value, 0, bytes)
  return buffer
}

/** The picture's data without the file around it and without what belongs to the whole file. */
function imageChunks(file) {
  const kept = []
  // Starts after the 12 bytes of RIFF, length and WEBP. Counting the padding byte keeps `at` on
  // the next chunk's name.
  for (let at = 12; at < file.length; ) {
    const end = at + 8 + file.readUInt32LE(at + 4)
    if (['ALPH', 'VP8 ', 'VP8L'].includes(file.toString('latin1', at, at + 4))) kept.push(file.subarray(at, end + (end % 2)))
    at = end + (end % 2)
  }
  return kept
}

/** One moving WebP of several still ones; each frame replaces the one before. */
function moving(files, milliseconds) {
  // 0x10 announces alpha, 0x02 animation.
  const ALPHA_AND_MOTION = 0x12
  // No blending with the frame before, and clearing after display; otherwise old poses would show
  // through transparent parts.
  const REPLACE = 0b11
  // WebP stores width and height less one, so 512 is written as 511.
  const size = number(SIDE - 1, 3)
  const frames = files.map(file =>
    chunk('ANMF', number(0, 6), size, size, number(milliseconds, 3), number(REPLACE, 1), ...imageChunks(file)))
  return chunk('RIFF', Buffer.from('WEBP'), chunk('VP8X', number(ALPHA_AND_MOTION, 4), size, size), chunk('ANIM', number(0, 6)), ...frames)
}

export async function openPrinter() {
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  const font = readFileSync(letters, 'base64')
  // `paint` is sent to the page as source text and cannot see this module, so size and font go
  // along as arguments; the bytes come back as base64.
  const paintAll = async (frames, quality) =>
    (await page.evaluate(paint, { frames, side: SIDE, quality, font })).map(file => Buffer.from(file, 'base64'))
  return {
    still: async drawing => (await paintAll([drawing], 0.86))[0],
    moving: async (drawings, milliseconds) => moving(await paintAll(drawings, 0.6), milliseconds),
    /** A sheet to look at: all pictures on light and dark at the sizes that people see. */
    sheet: async (files, { size = 150, columns = 8, grounds = ['#ffffff', '#17212b'] } = {}) => {
      const images = files.map(file => `<img src="data:image/webp;base64,${file.toString('base64')}">`).join('')
      const ground = color => `<div style="background:${color};display:grid;grid-template-columns:repeat(${columns},${size}px);gap:8px;padding:8px">${images}</div>`
      await page.setViewportSize({ width: columns * (size + 8) + 8, height: 100 })
      await page.setContent(`<style>body{margin:0}img{width:100%;display:block}</style>${grounds.map(ground).join('')}`)
      await page.waitForFunction(() => [...document.images].every(image => image.complete))
      return page.screenshot({ fullPage: true })
    },
    close: () => browser.close(),
  }
}
