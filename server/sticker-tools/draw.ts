// Draws still stickers as their editor shows them.
import { fileURLToPath } from 'node:url'
import { createCanvas, GlobalFonts, loadImage, type SKRSContext2D } from '@napi-rs/canvas'
import sharp from 'sharp'
import { LETTER_LINE, letterRim } from '../../interface/src/lib/stickers/letters'
import { refused } from '../refusal'
import type { Letters, Stroke, View, Wishes } from './params'

export const SIDE = 512
export const MOST_PIXELS = 50_000_000
const CUT_SIDE = 1024

const font = new URL('../../interface/assets/fonts/Onest_800ExtraBold.woff2', import.meta.url)
GlobalFonts.registerFromPath(fileURLToPath(font), 'Velmo')
const FONTS = 'Velmo, "Apple Color Emoji", "Segoe UI Emoji", "Noto Color Emoji", sans-serif'

const open = (bytes: Buffer) => sharp(bytes, { limitInputPixels: MOST_PIXELS })

/** The upright picture; refused when it can't be read. */
async function upright(bytes: Buffer) {
  try {
    // `rotate` without an angle turns the picture as its EXIF data says, so width and height are
    // those of the upright picture.
    const { data, info } = await open(bytes)
      .rotate()
      .png({ compressionLevel: 1 })
      .toBuffer({ resolveWithObject: true })
    return { data, width: info.width, height: info.height }
  } catch {
    throw refused('bad_media', 422)
  }
}

/** How much two neighbours may differ, in all three colours together, and still be the same ground. */
const ALIKE = 16

/** Takes away what hangs together with the picture's edge and changes only slowly: right for plain grounds. */
export async function cutOut(bytes: Buffer) {
  const whole = await upright(bytes)
  // A picture of 4000 × 3000 becomes 1024 × 768, while a smaller one keeps its size. The added
  // alpha makes it four bytes a pixel, which the arithmetic below relies on.
  const { data, info } = await sharp(whole.data)
    .resize(CUT_SIDE, CUT_SIDE, { fit: 'inside', withoutEnlargement: true })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const gone = new Uint8Array(width * height)
  const queue: number[] = []
  const take = (at: number) => {
    // Marked when queued, not when visited, so each pixel enters the queue once at most.
    if (gone[at]) return
    gone[at] = 1
    queue.push(at)
  }
  for (let x = 0; x < width; x++) for (const y of [0, height - 1]) take(y * width + x)
  for (let y = 0; y < height; y++) for (const x of [0, width - 1]) take(y * width + x)
  // Neighbours are compared with each other, not with the edge, so a slow gradient goes as a
  // whole. A step of 5 in each colour makes 15 and is crossed; a step of 6 makes 18 and stops.
  const differ = (a: number, b: number) =>
    [0, 1, 2].reduce((sum, part) => sum + Math.abs(data[4 * a + part]! - data[4 * b + part]!), 0)
  for (let at = queue.pop(); at !== undefined; at = queue.pop()) {
    const x = at % width
    // In the first and last column -1 stands for the missing neighbour, or the walk would go on in
    // the next row. Above and below, the range check is enough.
    const around = [x > 0 ? at - 1 : -1, x < width - 1 ? at + 1 : -1, at - width, at + width]
    for (const next of around) if (next >= 0 && next < gone.length && differ(at, next) < ALIKE) take(next)
  }
  let left = 0
  for (let at = 0; at < gone.length; at++) {
    if (gone[at]) data[4 * at + 3] = 0
    else left++
  }
  // Less than 2% left means nearly everything went, more than 97% that hardly anything did;
  // neither is a cut-out.
  if (left < 0.02 * gone.length || left > 0.97 * gone.length) throw refused('nothing_found', 422)
  const raw = { width, height, channels: 4 } as const
  return { image: await sharp(data, { raw }).png().toBuffer(), width, height }
}

/** Where a picture of that size stands in the sticker, in its pixels. */
export function boxOf(width: number, height: number, { scale, x, y }: View) {
  // At scale 1 the longer side fills the sticker: 1000 × 500 becomes 512 × 256, at left 0 and top
  // 128. `x` and `y` shift the middle by parts of the sticker's side.
  const fit = (SIDE * scale) / Math.max(width, height)
  const box = { width: width * fit, height: height * fit }
  return { ...box, left: (0.5 + x) * SIDE - box.width / 2, top: (0.5 + y) * SIDE - box.height / 2 }
}

type Box = ReturnType<typeof boxOf>

function erase(pen: SKRSContext2D, strokes: Stroke[], box: Box) {
  pen.save()
  pen.globalCompositeOperation = 'destination-out'
  pen.lineCap = pen.lineJoin = 'round'
  for (const { size, points } of strokes) {
    // Points are parts of the picture's box and the width is a part of its shorter side, so
    // strokes keep their place when the picture is moved or scaled.
    const shown = points.map(([x, y]) => [box.left + x * box.width, box.top + y * box.height] as const)
    pen.lineWidth = size * Math.min(box.width, box.height)
    pen.beginPath()
    pen.moveTo(...shown[0]!)
    // A single point gets a line to itself, which the round cap turns into a dot.
    for (const point of shown.length > 1 ? shown.slice(1) : shown) pen.lineTo(...point)
    pen.stroke()
  }
  pen.restore()
}

/** As the page breaks them, in a row twice as wide as the sticker. */
function linesOf(text: string, pen: SKRSContext2D): string[] {
  // Spaces at the end don't count, so they never push a word to the next line.
  const fits = (line: string) => pen.measureText(line.trimEnd()).width <= 2 * SIDE
  return text.split('\n').flatMap(paragraph => {
    const lines = ['']
    const add = (piece: string) => {
      // An empty line takes any piece, even one too wide, so no blank line comes before it.
      if (lines.at(-1) && !fits(lines.at(-1) + piece)) lines.push(piece)
      else lines[lines.length - 1] += piece
    }
    // Each piece keeps the hyphens or spaces after it: `well-known fact` gives `well-`, `known `
    // and `fact`. A piece wider than a line is split into whole graphemes, so a joined emoji isn't
    // torn.
    for (const word of paragraph.match(/[^\s-]*(?:-+|\s+|$)/g) ?? []) {
      if (fits(word)) add(word)
      else for (const letter of new Intl.Segmenter().segment(word)) add(letter.segment)
    }
    return lines.map(line => line.trimEnd())
  })
}

function write(pen: SKRSContext2D, texts: Letters[]) {
  pen.textAlign = 'center'
  for (const { text, x, y, size, color, stroke } of texts) {
    const height = size * SIDE
    pen.font = `800 ${height}px ${FONTS}`
    // Needs the font set above, since lines are broken by measured width.
    const lines = linesOf(text, pen)
    // Half of `up - down` puts the middle of the font's box, not its baseline, at the wanted
    // height. That holds for the first line; the others follow below.
    const { fontBoundingBoxAscent: up, fontBoundingBoxDescent: down } = pen.measureText('x')
    const draw = (fill: string, right: number, below: number) => {
      pen.fillStyle = fill
      for (const [row, line] of lines.entries())
        pen.fillText(
          line,
          x * SIDE + right,
          y * SIDE - 2 + row * LETTER_LINE * height + (up - down) / 2 + below,
        )
    }
    // The rim is the same text drawn at small offsets, and the coloured letters must come last to
    // lie on top.
    for (const [right, below] of letterRim(height)) draw(stroke, right, below)
    draw(color, 0, 0)
  }
}

/** Letters alone, to lie over a film. */
export function drawLetters(texts: Letters[]): Buffer {
  const canvas = createCanvas(SIDE, SIDE)
  write(canvas.getContext('2d'), texts)
  return canvas.toBuffer('image/png')
}

/** White around whatever is there. In two steps: a threshold would otherwise come before the blur. */
async function outlined(picture: Buffer): Promise<Buffer> {
  // Blurring the alpha spreads it past the shape, the threshold makes that a hard, wider shape,
  // and the last blur softens its rim. The result becomes the alpha of a white square under the
  // picture.
  const wide = await sharp(picture).extractChannel(3).blur(7).png().toBuffer()
  const sharpEdge = await sharp(wide).threshold(10).png().toBuffer()
  const edge = await sharp(sharpEdge).blur(0.8).extractChannel(0).raw().toBuffer()
  const white = Buffer.alloc(SIDE * SIDE * 4, 255)
  for (const [at, alpha] of edge.entries()) white[4 * at + 3] = alpha
  return sharp(white, { raw: { width: SIDE, height: SIDE, channels: 4 } })
    .composite([{ input: picture }])
    .png()
    .toBuffer()
}

/** A sticker from a picture or a cut-out, as WebP. */
export async function drawSticker(bytes: Buffer, { view, outline, texts, erase: strokes }: Wishes) {
  const whole = await upright(bytes)
  const box = boxOf(whole.width, whole.height, view)
  // A very long, thin picture would round to 0 on its short side, which can't be resized to.
  const near = [box.width, box.height].map(side => Math.max(1, Math.round(side))) as [number, number]
  const canvas = createCanvas(SIDE, SIDE)
  const pen = canvas.getContext('2d')
  const sized = await sharp(whole.data)
    .resize(...near, { fit: 'fill' })
    .png({ compressionLevel: 1 })
    .toBuffer()
  pen.drawImage(await loadImage(sized), box.left, box.top, box.width, box.height)
  // Erased before the outline, so that the white follows the holes too. Letters come last: they
  // get no outline and no stroke erases them.
  erase(pen, strokes, box)
  let sticker = canvas.toBuffer('image/png')
  if (outline) sticker = await outlined(sticker)
  if (texts.length)
    sticker = await sharp(sticker)
      .composite([{ input: drawLetters(texts) }])
      .png()
      .toBuffer()
  const { channels } = await sharp(sticker).stats()
  // The highest alpha is 0 when everything was erased or moved out of view and no letters show.
  if (!channels[3]?.max) throw refused('empty', 422)
  return sharp(sticker).webp({ quality: 90 }).toBuffer()
}
