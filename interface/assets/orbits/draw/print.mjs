/*
 * Turns layers of SVG and raw pixels into WebP files with the canvas of a Chromium browser. One
 * browser and one page serve every call: layers travel to the page as base64, `paint` stacks them,
 * and the picture comes back as base64. The browser runs until `close` is called.
 */
import { chromium } from 'playwright-core'
import { findChromium } from '../../../../scripts/ensure.mjs'
import { BALL_SIDE } from './ball.mjs'
import { CLOUDS, SKY } from './skies.mjs'

const PLANET = { width: 256, height: 256 }

/** Runs in the browser's page: lays drawings and raw pixels over each other and packs them as WebP. */
async function paint({ layers, width, height, quality }) {
  // Playwright sends this function to the page as source text, so it can use its argument and the
  // browser's globals, but no name from this module.
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')
  pen.imageSmoothingQuality = 'high'
  for (const { svg, pixels, size } of layers) {
    if (svg) {
      const image = new Image()
      const whole = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${svg}</svg>`
      image.src = URL.createObjectURL(new Blob([whole], { type: 'image/svg+xml' }))
      // Waiting here keeps the layers in order and makes sure the drawing is ready.
      await image.decode()
      pen.drawImage(image, 0, 0)
    } else {
      const bytes = Uint8ClampedArray.from(atob(pixels), letter => letter.charCodeAt(0))
      // A bitmap can be scaled and blended over what is there; `putImageData` would replace it.
      const picture = await createImageBitmap(new ImageData(bytes, size.width, size.height))
      pen.drawImage(picture, 0, 0, width, height)
    }
  }
  const blob = await canvas.convertToBlob({ type: 'image/webp', quality })
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let text = ''
  // In pieces, because too many arguments in one call would throw.
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(text)
}

export async function openPrinter() {
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  const print = async (layers, size, quality) =>
    Buffer.from(await page.evaluate(paint, { layers: layers.filter(Boolean), ...size, quality }), 'base64')
  // A missing part stays undefined, and `print` filters it out.
  const raw = (bytes, size) => bytes && { pixels: Buffer.from(bytes).toString('base64'), size }
  const drawing = svg => svg && { svg }
  const square = { width: BALL_SIDE, height: BALL_SIDE }
  return {
    planet: ({ back, pixels, over, front }) =>
      print([drawing(back), raw(pixels, square), raw(over, square), drawing(front)], PLANET, 0.9),
    // The clouds are enlarged to the sky's size, while the drawing is made at full size and stays
    // sharp.
    sky: ({ pixels, front }) => print([raw(pixels, CLOUDS), drawing(front)], SKY, 0.9),
    /** Planets large and at the sizes of lists, on light and dark; skies in a row. */
    sheet: async drawn => {
      const address = file => `data:image/webp;base64,${file.toString('base64')}`
      const row = (ground, size) =>
        `<div style="background:${ground}">${drawn.map(({ planet }) => `<span><img width="${size}" src="${address(planet)}"></span>`).join('')}</div>`
      // At least 134, so the largest planets, 130 wide, fit their column.
      const looked = Math.max(134, Math.floor(1700 / drawn.length) - 8)
      const rows = [130, 42, 20, 13, 10].flatMap(size => [row('#fff', size), row('#17212b', size)])
      const skies = `<div>${drawn.map(({ sky }) => `<span><img width="${looked}" src="${address(sky)}"></span>`).join('')}</div>`
      await page.setViewportSize({ width: (looked + 6) * drawn.length, height: 100 })
      await page.setContent(
        `<style>body{margin:0}div{display:flex}span{width:${looked + 6}px;text-align:center;padding:4px 0}</style>${rows.join('')}${skies}`)
      await page.waitForFunction(() => [...document.images].every(image => image.complete))
      return page.screenshot({ fullPage: true })
    },
    close: () => browser.close(),
  }
}
