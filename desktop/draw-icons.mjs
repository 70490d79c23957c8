/*
 * Builds SVG text from a few shared shapes, has a Chromium page turn it into pixels, and packs the
 * results into ICO, ICNS and PNG files under the icons folder and beside it. The script runs from
 * top to bottom: the browser, its page and the font must be ready before the first call of draw.
 * That call returns both a PNG and the raw pixels, because the ICO container needs either one
 * depending on the size, while the ICNS container takes PNG data alone. The last picture is saved
 * as SVG text without passing through the browser.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import sharp from 'sharp'
import { findChromium } from '../scripts/ensure.mjs'

// node desktop/draw-icons.mjs: draws every icon of the application from the brand mark.
const folder = new URL('icons/', import.meta.url)
const font = createRequire(import.meta.url).resolve('@fontsource/onest/files/onest-latin-800-normal.woff2')

/**
 * Drawings use coordinates from 0 to 512 whatever their final size, since the viewBox scales them
 * to the pixels asked for.
 */
const box = (size, content) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 512 512">${content}</svg>`

/** A drawing of 100 units about the middle of the box. */
const emblem = (content, scale = 3.584) =>
  `<g transform="translate(256 256) scale(${scale}) translate(-50 -50)" fill="none">${content}</g>`

/**
 * The width is in the emblem's 100 units: 4.5 at scale 3.584 is about 16 of the box's 512 units,
 * so about one pixel in a 32 pixel picture.
 */
const orbit = (colour, width) =>
  `<ellipse cx="50" cy="50" rx="38" ry="14" transform="rotate(-20 50 50)" stroke="${colour}" stroke-width="${width}"/>`

const planet = (colour, width) =>
  `<circle cx="50" cy="50" r="27" stroke="${colour}" stroke-width="${width}"/>`

const tile = `<defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1">
  <stop stop-color="#2B4EFF"/><stop offset="1" stop-color="#16C79A"/></linearGradient></defs>
  <rect width="512" height="512" rx="115" fill="url(#g)"/>`

const details = `<g stroke="#fff" stroke-width="2.4" opacity="0.85">
  <path d="M50 23A13.5 27 0 0 1 50 77"/><path d="M23 50A27 7 0 0 0 77 50"/></g>
  <circle cx="82" cy="46.9" r="5.4" fill="#FFB443" stroke="#fff" stroke-width="2"/>`

/** Below 32 pixels the fine lines run together, so the mark keeps its two circles alone, larger and thicker. */
const mark = size =>
  size < 32
    ? tile + emblem(orbit('#FFB443', 8) + planet('#fff', 8), 5.2)
    : tile + emblem(orbit('#FFB443', 4.5) + planet('#fff', 4.5) + details)

/**
 * In coordinates of the box, not of the emblem, and appended after the mark so that it covers the
 * lower right corner.
 */
const unreadDot = '<circle cx="392" cy="392" r="112" fill="#FF3B30" stroke="#fff" stroke-width="24"/>'

/** The system colours it for a light or a dark menu bar. */
const template = emblem(orbit('#000', 6) + planet('#000', 7), 6)

/**
 * The y is the text's baseline, so the smaller type of a two-character label such as 9+ needs a
 * higher one (356, not 388) to look centred.
 */
const overlay = label => `<circle cx="256" cy="256" r="256" fill="#FF3B30"/>
  <text x="256" y="${label.length > 1 ? 356 : 388}" fill="#fff" font-family="Onest" font-weight="800"
    font-size="${label.length > 1 ? 290 : 380}" text-anchor="middle">${label}</text>`

/** Small pictures of an ICO file are bitmaps: some programs read no other kind at these sizes. */
function bitmap(size, pixels) {
  // Fields that are not written stay zero, which here also means uncompressed pixels.
  const header = Buffer.alloc(40)
  header.writeUInt32LE(40, 0)
  header.writeInt32LE(size, 4)
  // The height counts the colour rows and the mask rows together, so a 16 pixel picture states 32.
  header.writeInt32LE(size * 2, 8)
  header.writeUInt16LE(1, 12)
  header.writeUInt16LE(32, 14)
  const rows = []
  // A bitmap with a positive height stores its bottom row first.
  for (let y = size - 1; y >= 0; y -= 1) {
    for (let x = 0; x < size; x += 1) {
      const [red, green, blue, alpha] = pixels.slice((y * size + x) * 4)
      // The canvas gives red, green, blue, alpha; the bitmap wants blue first.
      rows.push(blue, green, red, alpha)
    }
  }
  // One bit for each pixel, with rows padded to four bytes: at 48 pixels a row takes 8 bytes and
  // the mask 384. It stays zero, leaving transparency to the alpha channel.
  const mask = Buffer.alloc(Math.ceil(size / 32) * 4 * size)
  return Buffer.concat([header, Buffer.from(rows), mask])
}

function ico(pictures) {
  // Six bytes of header and sixteen for each entry: with seven pictures the first data begins at
  // byte 118.
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let offset = head.length
  const parts = pictures.map(({ size, png, pixels }, index) => {
    const data = size < 256 ? bitmap(size, pixels) : png
    const at = 6 + 16 * index
    // One byte cannot hold 256, so it is written as 0, which the format reads as 256.
    head.writeUInt8(size % 256, at)
    head.writeUInt8(size % 256, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(data.length, at + 8)
    // Counted from the start of the file, so the data must be joined below in the same order as
    // the entries.
    head.writeUInt32LE(offset, at + 12)
    offset += data.length
    return data
  })
  return Buffer.concat([head, ...parts])
}

/** The names that macOS gives to the pictures of a file, by their size. */
const MAC_SIZES = { ic11: 32, ic12: 64, ic07: 128, ic13: 256, ic08: 256, ic14: 512, ic09: 512, ic10: 1024 }

/**
 * The whole file is itself a part that holds the others, each with a four-letter name and a
 * length.
 */
function icns(pictures) {
  const part = (name, data) => {
    const head = Buffer.from(`${name}    `)
    // Replaces the four spaces. The length is big-endian and includes these eight bytes: 100 bytes
    // of data give 108.
    head.writeUInt32BE(data.length + 8, 4)
    return Buffer.concat([head, data])
  }
  return part('icns', Buffer.concat(pictures.map(({ name, png }) => part(name, png))))
}

const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--no-sandbox'],
})
const page = await browser.newPage()
/**
 * Embedded in each drawing, because an SVG loaded as an image cannot fetch files of its own.
 */
const face = (await readFile(font)).toString('base64')

async function draw(size, content) {
  const style = `<style>@font-face{font-family:Onest;font-weight:800;src:url(data:font/woff2;base64,${face})}</style>`
  // The function runs inside the page and sees nothing of this module, so its input goes in as an
  // argument and only plain data comes back.
  const { png, pixels } = await page.evaluate(
    async ({ svg, size }) => {
      const image = new Image()
      image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
      const context = canvas.getContext('2d')
      // The first drawing may come before the font inside the picture.
      context.drawImage(image, 0, 0)
      await new Promise(done => setTimeout(done, 50))
      // Without this the second drawing would lie over the first and thicken its half-transparent
      // edges.
      context.clearRect(0, 0, size, size)
      context.drawImage(image, 0, 0)
      return {
        png: canvas.toDataURL('image/png').split(',')[1],
        pixels: [...context.getImageData(0, 0, size, size).data],
      }
    },
    { svg: box(size, style + content), size },
  )
  return { size, png: Buffer.from(png, 'base64'), pixels }
}

const save = (name, data) => writeFile(new URL(name, folder), data)
const savePng = async (name, size, content) => save(name, (await draw(size, content)).png)
/**
 * The content is a function of the size, since the mark has a simpler form for small pictures.
 */
async function saveIco(name, sizes, content) {
  const pictures = []
  for (const size of sizes) pictures.push(await draw(size, content(size)))
  await save(name, ico(pictures))
}

async function saveIcns(name, content) {
  const pictures = []
  // This inner name is the picture's type and hides the file's name, which is meant again after
  // the loop.
  for (const [name, size] of Object.entries(MAC_SIZES)) {
    const { png } = await draw(size, content(size))
    // The browser hardly compresses them.
    pictures.push({ name, png: await sharp(png).png({ compressionLevel: 9 }).toBuffer() })
  }
  await save(name, icns(pictures))
}

await mkdir(new URL('tray/', folder), { recursive: true })
const traySizes = [16, 20, 24, 32, 40, 48]
await saveIco('icon.ico', [16, 24, 32, 48, 64, 128, 256], mark)
// macOS wants a margin about the tile. Only the installer needs this one.
await saveIcns(
  '../release/icon.icns',
  size => `<g transform="translate(50 50) scale(${824 / 1024})">${mark(size)}</g>`,
)
await saveIco('tray/tray.ico', traySizes, mark)
await saveIco('tray/tray-unread.ico', traySizes, size => mark(size) + unreadDot)
await savePng('tray/trayTemplate.png', 16, template)
await savePng('tray/trayTemplate@2x.png', 32, template)
for (const count of [1, 2, 3, 4, 5, 6, 7, 8, 9])
  await savePng(`tray/overlay-${count}.png`, 32, overlay(`${count}`))
await savePng('tray/overlay-9plus.png', 32, overlay('9+'))
await save('../../interface/assets/icon.svg', box(512, mark(512)))
// A browser left open would keep the script from ending.
await browser.close()
console.log('Drawn into', fileURLToPath(folder))
