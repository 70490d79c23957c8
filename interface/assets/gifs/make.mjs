// Draws the GIFs of `list.mjs` into `files`. Needs Chromium and ffmpeg.
// node interface/assets/gifs/make.mjs [ID…]
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { findChromium } from '../../../scripts/ensure.mjs'
import { gifs } from './list.mjs'

/**
 * 16 frames at 12 a second make a loop of about 1.33 seconds.
 */
const FRAMES = 16
const RATE = 12

/** Runs in the browser's page. */
async function paint({ gif: { width, height, motion, pattern, light, deep }, sticker, frames }) {
  const figure = new Image()
  figure.src = `data:image/webp;base64,${sticker}`
  await figure.decode()
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')
  const TURN = 2 * Math.PI
  const [middle, centre] = [width / 2, height / 2]
  const pale = share => `rgba(255,255,255,${share})`
  // The same spots in each frame, and each loop ends where it began.
  const spots = Array.from({ length: 18 }, (_, n) => ({
    n,
    x: ((n * 0.7549) % 1) * width,
    y: ((n * 0.5698 + 0.1) % 1) * height,
  }))
  // Keeps the height between -30 and `height` + 30, so that a spot leaves and enters out of sight.
  // With height 360, a spot at 100 stands at 280 when `time` is 0.5.
  const falling = (y, time, speed = 1) => ((y + speed * time * height + 30) % (height + 60)) - 30
  const disc = (x, y, r) => {
    pen.beginPath()
    pen.arc(x, y, r, 0, TURN)
    pen.fill()
  }
  const heart = (x, y, r) => {
    pen.beginPath()
    pen.moveTo(x, y + r)
    pen.bezierCurveTo(x - 2 * r, y - 0.4 * r, x - r, y - 1.5 * r, x, y - 0.5 * r)
    pen.bezierCurveTo(x + r, y - 1.5 * r, x + 2 * r, y - 0.4 * r, x, y + r)
    pen.fill()
  }
  const grounds = {
    rays(time) {
      pen.fillStyle = pale(0.2)
      for (let n = 0; n < 12; n++) {
        // Twelve rays stand a twelfth of a turn apart, each half as wide as that. Over a loop they
        // move by one such step, so each takes the place of the next.
        const from = (n + time) * (TURN / 12)
        pen.beginPath()
        pen.moveTo(middle, centre)
        pen.arc(middle, centre, width + height, from, from + TURN / 24)
        pen.fill()
      }
    },
    dots(time) {
      pen.fillStyle = pale(0.25)
      for (let x = -1; x < width / 60 + 1; x++)
        for (let y = -1; y < height / 60 + 1; y++) disc((x + time) * 60, (y + time + (x % 2) / 2) * 60, 12)
    },
    stripes(time) {
      pen.fillStyle = pale(0.18)
      // Stripes lean right by the full height on their way down, so they begin far enough left to
      // fill the lower corner. A loop shifts them by 70, the distance between two.
      for (let x = -height / 70 - 2; x < width / 70 + 1; x++) {
        const left = (Math.round(x) + time) * 70
        pen.beginPath()
        pen.moveTo(left, 0)
        pen.lineTo(left + 35, 0)
        pen.lineTo(left + 35 + height, height)
        pen.lineTo(left + height, height)
        pen.fill()
      }
    },
    hearts(time) {
      pen.fillStyle = pale(0.4)
      for (const { x, y, n } of spots) heart(x, height - falling(y, time), 8 + (n % 4) * 3)
    },
    confetti(time) {
      // A mirrored second set, 40 lower, makes 36 pieces of the 18 spots.
      for (const { x, y, n } of spots.concat(spots.map(({ x, y, n }) => ({ x: width - x, y: y + 40, n })))) {
        pen.save()
        pen.translate(x, falling(y, time))
        pen.rotate(n + time * TURN)
        pen.fillStyle = ['#ff5d8f', '#4fc3f7', '#7ed957', '#ffffff', '#7a5cff'][n % 5]
        pen.fillRect(-7, -4, 14, 8)
        pen.restore()
      }
    },
    stars(time) {
      for (const { x, y, n } of spots) {
        pen.fillStyle = pale(0.35 + 0.35 * Math.sin(n + time * TURN))
        disc(x, y, 2 + (n % 3) * 1.5)
      }
    },
    spots(time) {
      for (const { x, y, n } of spots) {
        // The added `66` is the alpha in hex, 102 of 255, or 0.4.
        pen.fillStyle = ['#ff7ad1', '#4fc3f7', '#ffd23f'][n % 3] + '66'
        disc(x, y, 18 + 14 * Math.sin(n + time * TURN))
      }
    },
    drops(time) {
      pen.fillStyle = pale(0.45)
      for (const { x, y } of spots) {
        pen.beginPath()
        pen.ellipse(x, falling(y, time), 3, 12, 0, 0, TURN)
        pen.fill()
      }
    },
    snow(time) {
      pen.fillStyle = pale(0.85)
      for (const { x, y, n } of spots) disc(x + 10 * Math.sin(n + time * TURN), falling(y, time), 3 + (n % 3) * 2)
    },
    waves(time) {
      for (let row = 0; row < 3; row++) {
        pen.fillStyle = pale(0.22)
        pen.beginPath()
        pen.moveTo(0, height)
        const top = height * (0.62 + 0.12 * row)
        // Odd rows run against the even ones; each shifts by one whole wave a loop.
        for (let x = 0; x <= width; x += 8)
          pen.lineTo(x, top + 12 * Math.sin((x / 120 + row / 3 + (row % 2 ? -time : time)) * TURN))
        pen.lineTo(width, height)
        pen.fill()
      }
    },
    clouds(time) {
      pen.fillStyle = pale(0.6)
      for (const { x, y } of spots.slice(0, 5)) {
        // Clouds drift left from `width` + 70 to -70, and come back to their start after the loop.
        const left = width + 70 - ((x + time * (width + 140)) % (width + 140))
        for (const [dx, dy, r] of [[0, 0, 22], [26, -8, 26], [54, 0, 20]]) disc(left + dx, y + dy, r)
      }
    },
  }
  const wave = time => Math.sin(time * TURN)
  // Each gives only what it changes. `x` and `y` are shares of the canvas, `turn` is in radians,
  // `size` and `tall` are factors. At `time` 1 each must look as it does at 0, or the loop jumps.
  const motions = {
    jump: time => ({ y: -0.09 * Math.abs(wave(time)), tall: 1 + 0.05 * Math.abs(wave(time)) }),
    sway: time => ({ turn: 0.13 * wave(time), x: 0.03 * wave(time) }),
    shake: time => ({ x: 0.02 * wave(4 * time), turn: 0.03 * wave(4 * time + 0.2) }),
    pulse: time => ({ size: 1 + 0.09 * wave(time) ** 2 }),
    nod: time => ({ y: 0.03 * wave(2 * time), turn: 0.05 * wave(time) }),
    // From 0.88 at the start to 1.08 halfway and back: half a wave, squared.
    zoom: time => ({ size: 0.88 + 0.2 * wave(time / 2) ** 2 }),
    float: time => ({ y: 0.05 * wave(time), turn: 0.05 * wave(time + 0.25) }),
    slide: time => ({ x: 0.12 * wave(time), turn: 0.05 * wave(time + 0.25), y: -0.03 * Math.abs(wave(2 * time)) }),
    spin: time => ({ turn: time * TURN }),
  }
  const pictures = []
  for (let frame = 0; frame < frames; frame++) {
    // Runs from 0 to 15/16. 1 is never drawn, as it would show the first frame twice.
    const time = frame / frames
    const ground = pen.createLinearGradient(0, 0, width, height)
    ground.addColorStop(0, light)
    ground.addColorStop(1, deep)
    pen.fillStyle = ground
    pen.fillRect(0, 0, width, height)
    grounds[pattern](time)
    const { x = 0, y = 0, turn = 0, size = 1, tall = 1 } = motions[motion](time)
    // On 480 by 360 the sticker is 0.82 * 360 = 295.2 pixels square.
    const side = 0.82 * Math.min(width, height)
    pen.save()
    // The origin moves to the sticker's middle first, so that it turns and grows about its own
    // centre; `restore` then clears this for the next ground.
    pen.translate(middle + x * width, centre + y * height)
    pen.rotate(turn)
    pen.scale(size, size * tall)
    pen.drawImage(figure, -side / 2, -side / 2, side, side)
    pen.restore()
    const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
    let text = ''
    // Goes in pieces of 8192 bytes, since spreading a whole picture into one call could exceed the
    // limit on arguments.
    for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
    pictures.push(btoa(text))
  }
  return pictures
}

const wanted = process.argv.slice(2)
const files = fileURLToPath(new URL('files/', import.meta.url))
const work = mkdtempSync(join(tmpdir(), 'gifs-'))
const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] })
mkdirSync(files, { recursive: true })
try {
  const page = await browser.newPage()
  for (const gif of gifs) {
    // Without ids on the command line, the whole list is drawn.
    if (wanted.length && !wanted.includes(gif.id)) continue
    const sticker = readFileSync(new URL(`../stickers/${gif.sticker}.webp`, import.meta.url), 'base64')
    // `paint` runs in the page and can't see this module's constants, so `FRAMES` goes along as an
    // argument.
    const pictures = await page.evaluate(paint, { gif, sticker, frames: FRAMES })
    // Each GIF overwrites the frames of the one before; the count is the same, so none are left
    // over.
    pictures.forEach((picture, n) => writeFileSync(join(work, `${n}.png`), picture, 'base64'))
    const pack = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])
    const frames = ['-framerate', String(RATE), '-i', join(work, '%d.png')]
    // 200 wide, with the height following the shape, rounded to an even number.
    const small = 'scale=200:-2:flags=lanczos'
    const film = '-c:v libx264 -crf 27 -preset veryslow -pix_fmt yuv420p -movflags +faststart -an'.split(' ')
    // Twice: players hold on for a moment at the end.
    pack('-stream_loop', '1', ...frames, ...film, `${files}${gif.id}.mp4`)
    // `-loop 0` repeats without end, so one pass of the frames is enough here.
    pack(...frames, '-vf', small, '-c:v', 'libwebp_anim', '-q:v', '50', '-compression_level', '6', '-loop', '0', `${files}${gif.id}.webp`)
    // Takes the first frame alone, so the `.gif` is a still picture, with a palette of 64 colours
    // made from that frame.
    pack('-i', join(work, '0.png'), '-vf', `${small},split[a][b];[a]palettegen=64[p];[b][p]paletteuse`, `${files}${gif.id}.gif`)
  }
} finally {
  await browser.close()
  rmSync(work, { recursive: true })
}
