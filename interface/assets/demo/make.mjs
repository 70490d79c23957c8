// Draws the demo's pictures and its video, with Chromium and ffmpeg; it takes a while.
// Run: node interface/assets/demo/make.mjs [names…] [--rays=40]
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { findChromium } from '../../../scripts/ensure.mjs'

/**
 * Each name stands both for a scene, `scenes/<name>.glsl`, and for the file it ends in,
 * `<name>.jpg`.
 */
const pictures = {
  medeu: { width: 900, height: 675 },
  bazaar: { width: 900, height: 900 },
  tea: { width: 900, height: 900 },
  desk: { width: 720, height: 900 },
  arbat: { width: 900, height: 600 },
}
/**
 * 6 seconds at 25 frames a second make 150 frames, each 480 pixels square.
 */
const video = { size: 480, seconds: 6, rate: 25 }

const here = name => new URL(name, import.meta.url)
const part = name => readFileSync(here(`scenes/${name}.glsl`), 'utf8')

/** Runs in the page before the others: a canvas that a fragment shader fills. */
function prepare() {
  // Playwright sends a function to the page as text, without this module's scope, so the helpers
  // have to hang on `window` for the later functions to find them.
  window.canvasFor = (source, width, height) => {
    const canvas = new OffscreenCanvas(width, height)
    const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true })
    const program = gl.createProgram()
    // Vertices 0, 1 and 2 land on (-1, -1), (3, -1) and (-1, 3): one triangle that covers the
    // whole canvas without any vertex buffer.
    const corners = `#version 300 es
      void main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0, 1); }`
    for (const [type, text] of [[gl.VERTEX_SHADER, corners], [gl.FRAGMENT_SHADER, source]]) {
      const shader = gl.createShader(type)
      gl.shaderSource(shader, text)
      gl.compileShader(shader)
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader))
      gl.attachShader(program, shader)
    }
    gl.linkProgram(program)
    gl.useProgram(program)
    const place = name => gl.getUniformLocation(program, name)
    gl.uniform2f(place('size'), width, height)
    return { canvas, gl, place }
  }
  window.fileOf = async (canvas, type) => {
    const blob = await canvas.convertToBlob({ type, quality: 0.95 })
    return new Promise(done => {
      const reader = new FileReader()
      // What returns from the page must survive serialisation, so the picture travels as base64,
      // without the `data:` prefix before the comma.
      reader.onload = () => done(reader.result.split(',')[1])
      reader.readAsDataURL(blob)
    })
  }
}

/** Adds up the light of many rays a pixel, in tiles, since the browser takes one long draw for a hang. */
async function followLight({ source, width, height, rays }) {
  const { gl, place } = canvasFor(source, width, height)
  // WebGL 2 draws into 32-bit float textures, and blends in them, only once these extensions are
  // on.
  gl.getExtension('EXT_color_buffer_float')
  gl.getExtension('EXT_float_blend')
  const sum = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, sum)
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA32F, width, height)
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer())
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, sum, 0)
  gl.viewport(0, 0, width, height)
  gl.enable(gl.BLEND)
  // Each ray is added to what the texture holds, so after 40 rays a pixel has the sum of 40; the
  // division by `rays` comes later.
  gl.blendFunc(gl.ONE, gl.ONE)
  gl.enable(gl.SCISSOR_TEST)
  const pixel = new Float32Array(4)
  const TILE = 300
  for (let ray = 0; ray < rays; ray++) {
    gl.uniform1i(place('turn'), ray)
    for (let y = 0; y < height; y += TILE) {
      for (let x = 0; x < width; x += TILE) {
        gl.scissor(x, y, TILE, TILE)
        gl.drawArrays(gl.TRIANGLES, 0, 3)
        // Reading one pixel back makes the page wait until the tile is drawn, so that draws don't
        // pile up into one long job.
        gl.readPixels(x, y, 1, 1, gl.RGBA, gl.FLOAT, pixel)
      }
    }
  }
  const light = new Float32Array(width * height * 4)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.FLOAT, light)

  // As film takes it: bright things keep their colour, corners are a little darker.
  const film = x => Math.min(1, (x * (2.51 * x + 0.03)) / (x * (2.43 * x + 0.59) + 0.14))
  const image = new ImageData(width, height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // WebGL counts rows from the bottom and `ImageData` from the top: at height 675, row 0 of
      // the image is row 674 of the light.
      const from = 4 * ((height - 1 - y) * width + x)
      const to = 4 * (y * width + x)
      // Exposure falls from 0.62 in the middle to 0.62 - 0.55 * 0.5 = 0.345 in the corners.
      const open = 0.62 - 0.55 * ((x / width - 0.5) ** 2 + (y / height - 0.5) ** 2)
      // The mean of the rays goes through exposure and `film`, which stops at 1, then through
      // gamma 2.2 to 0–255.
      for (let c = 0; c < 3; c++) image.data[to + c] = 255 * film((light[from + c] / rays) * open) ** (1 / 2.2)
      image.data[to + 3] = 255
    }
  }
  const paper = new OffscreenCanvas(width, height)
  paper.getContext('2d').putImageData(image, 0, 0)
  return fileOf(paper, 'image/png')
}

/** Lays steam over a picture, at one moment or for all frames of a video. */
async function addSteam({ source, picture, size, times, closer }) {
  const { canvas, gl, place } = canvasFor(source, size, size)
  const file = await (await fetch(`data:image/png;base64,${picture}`)).blob()
  // Flipped, because a texture's first row is its bottom one.
  const image = await createImageBitmap(file, { imageOrientation: 'flipY' })
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image)
  // The 900-pixel picture shrinks to 480 in the video; mipmaps keep that from flickering.
  gl.generateMipmap(gl.TEXTURE_2D)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR)
  // The same 6 as `video.seconds`; change them together.
  gl.uniform1f(place('loop'), 6)
  gl.uniform1f(place('closer'), closer)
  const files = []
  for (const time of times) {
    gl.uniform1f(place('time'), time)
    gl.drawArrays(gl.TRIANGLES, 0, 3)
    files.push(await fileOf(canvas, 'image/png'))
  }
  return files
}

/**
 * Takes images on stdin and returns stdout. The large `maxBuffer` is for pictures that come back
 * through the pipe, well over Node's default limit.
 */
const ffmpeg = (input, ...args) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'image2pipe', '-i', '-', ...args], { input, maxBuffer: 1e9 })

const bytes = text => Buffer.from(text, 'base64')
const args = process.argv.slice(2)
/**
 * `--rays=200` gives 200; without the option, `usual` holds.
 */
const option = (name, usual) => Number(args.find(arg => arg.startsWith(`--${name}=`))?.split('=')[1] ?? usual)
const chosen = args.filter(arg => !arg.startsWith('--'))

const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'],
})
const page = await browser.newPage()
// Has to come before the drawing calls, and the page must not navigate afterwards, or the helpers
// are gone.
await page.evaluate(prepare)
for (const [name, { width, height }] of Object.entries(pictures)) {
  if (chosen.length && !chosen.includes(name)) continue
  // The three parts are joined into one shader, so their order matters: GLSL wants things declared
  // before use.
  const source = part('light') + part(name) + part('trace')
  const grainy = bytes(await page.evaluate(followLight, { source, width, height, rays: option('rays', 40) }))
  // Few rays leave grain, which this filter smooths; the result stays a PNG, so that steam is laid
  // over a lossless picture.
  let picture = ffmpeg(grainy, '-vf', 'nlmeans=s=3:p=5:r=11', '-c:v', 'png', '-f', 'image2pipe', '-')
  if (name === 'tea') {
    const steam = { source: part('light') + part('steam'), picture: picture.toString('base64') }
    // Times run from 0 to 5.96; 6 is left out, as the video begins again there.
    const times = Array.from({ length: video.seconds * video.rate }, (_, i) => i / video.rate)
    const frames = await page.evaluate(addSteam, { ...steam, size: video.size, times, closer: 0.12 })
    const coding = ['-c:v', 'libx264', '-preset', 'veryslow', '-crf', '27', '-pix_fmt', 'yuv420p', '-movflags', '+faststart']
    ffmpeg(Buffer.concat(frames.map(bytes)), '-r', video.rate, ...coding, here('tea.mp4').pathname)
    // The still is drawn separately, at full width and at second 2, and replaces the picture
    // without steam.
    const [still] = await page.evaluate(addSteam, { ...steam, size: width, times: [2], closer: 0 })
    picture = bytes(still)
  }
  writeFileSync(here(`${name}.jpg`), ffmpeg(picture, '-q:v', '5', '-f', 'mjpeg', '-'))
  console.log(name)
}
await browser.close()
