/*
 * Sends requests to a test server and checks what the sticker tools answer: single pixels, the
 * length and size of moving pictures, and the code and status of refusals. `ask` puts the
 * parameters into a header and the source into the body, `film` makes small films with ffmpeg, and
 * `pixels` opens a returned picture. Server, people and the folder for films are shared by the
 * tests. Limits are shared too, so the test that lowers one raises it again for the next.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Somebody, startTestServer, type TestServer } from '../testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
const folder = mkdtempSync(join(tmpdir(), 'velmo-tools-'))
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
})
afterAll(async () => {
  rmSync(folder, { recursive: true })
  await server.close()
})

/**
 * The server refuses wishes that lack a field, so tests spread this whole set and replace what
 * they need.
 */
const untouched = {
  view: { scale: 1, x: 0, y: 0 },
  outline: false,
  texts: [] as object[],
  cutout: null as string | null,
  start: 0,
  erase: [] as object[],
}
/**
 * The letters and the emoji can't stand in a header as they are; the base64url of the JSON carries
 * them.
 */
const word = { text: 'Ёж 😀', x: 0.5, y: 0.5, size: 0.2, color: '#FF0000', stroke: '#000000' }

async function ask(name: string, body: Buffer | null, params?: object, who: Somebody | null = ann) {
  const answer = await fetch(`${server.url}/sticker-tools/${name}`, {
    method: 'POST',
    headers: {
      ...(who && { authorization: `Bearer ${who.token}` }),
      ...(params && { 'x-sticker-params': Buffer.from(JSON.stringify(params)).toString('base64url') }),
    },
    body: body && new Uint8Array(body),
  })
  // A good answer has no `code`, so it gets `ok` here.
  const { code = 'ok', ...rest } = await answer.json()
  return { status: answer.status, code, ...rest }
}

const create = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 3, background } })
/** A red square in the middle of a blue ground. */
const photo = async () =>
  create(1200, 800, '#3060a0')
    .composite([{ input: await create(400, 400, '#d03020').png().toBuffer() }])
    .jpeg()
    .toBuffer()

async function pixels(image: string) {
  const { data, info } = await sharp(Buffer.from(image, 'base64'))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  expect([info.width, info.height]).toEqual([512, 512])
  // Four bytes a pixel, row by row: (0, 1) starts at byte 2048.
  return (x: number, y: number) => [...data.subarray(4 * (y * 512 + x), 4 * (y * 512 + x) + 4)]
}

/** Its red grows from picture to picture: 10 a second. */
function film(name: string, seconds: number, sound = true): Buffer {
  const picture = `color=black:s=320x240:r=10,geq=r='10*T':g=0:b=0,format=yuv444p`
  const tone = sound ? ['-f', 'lavfi', '-i', 'sine'] : []
  const path = join(folder, name)
  const args = ['-v', 'error', '-f', 'lavfi', '-i', picture, ...tone, '-t', String(seconds), '-y', path]
  execFileSync('ffmpeg', args)
  return readFileSync(path)
}

test('a picture loses its ground, moves, gets holes, a rim and letters where the editor had them', async () => {
  const cut = await ask('cutout', await photo())
  // The longer side comes down from 1200 to 1024, and 800 x 1024 / 1200 is 682.67.
  expect([cut.width, cut.height]).toEqual([1024, 683])
  const params = {
    ...untouched,
    view: { scale: 1, x: 0.1, y: 0 },
    cutout: cut.id,
    // Through the square's middle, from its left edge to its right.
    erase: [
      {
        size: 0.1,
        points: [
          [0.3, 0.5],
          [0.7, 0.5],
        ],
      },
    ],
    texts: [{ ...word, text: 'Ш', y: 0.9, color: '#00FF00' }],
  }
  const at = await pixels((await ask('make', null, params)).image)
  expect(at(4, 4)[3]).toBe(0)
  // The square is a third of the width: 512 / 3 is about 171, half of it 85. The view moves it by
  // 0.1 x 512, about 51, so it lies between 222 and 392.
  const [left, right] = [256 + 51 - 85, 256 + 51 + 85]
  expect([at(left + 4, 200)[3], at(left - 4, 200)[3], at(right - 4, 200)[3], at(right + 4, 200)[3]]).toEqual([
    255, 0, 255, 0,
  ])
  // The stroke is 0.1 of the shorter side of 341, about 34 thick around row 256, so 20 above and
  // below the square is whole.
  expect([at(300, 256)[3], at(300, 256 - 20)[3], at(300, 256 + 20)[3]]).toEqual([0, 255, 255])
  expect(at(256, 488)[1]).toBeGreaterThan(200)
  const rim = await pixels((await ask('make', null, { ...params, outline: true })).image)
  // This pixel was empty without the rim. Even the smallest of its four channels is above 245 now,
  // so it is white and opaque.
  expect(Math.min(...rim(left - 4, 200))).toBeGreaterThan(245)
})

test('films and GIFs move for five seconds, under the letters, and stay small enough', async () => {
  for (const name of ['a.mp4', 'a.gif']) {
    const { image, animated } = await ask('make', film(name, 7, false), { ...untouched, texts: [word] })
    expect(animated).toBe(true)
    const bytes = Buffer.from(image, 'base64')
    const { pages, delay = [], pageHeight } = await sharp(bytes, { animated: true }).metadata()
    expect([pageHeight, pages! > 5]).toEqual([512, true])
    // The delays are milliseconds; 0 digits allow less than half a second off.
    expect(delay.reduce((sum, each) => sum + each, 0) / 1000).toBeCloseTo(5, 0)
    const at = await pixels(image)
    // 320 x 240 drawn 512 wide is 384 high and fills rows 64 to 448, so row 20 is empty and row
    // 200 isn't.
    expect([at(256, 20)[3], at(256, 200)[3]]).toEqual([0, 255])
  }
  const noise = join(folder, 'noise.mp4')
  // Random pixels hardly compress, so this film presses on the size limit far more than a plain
  // one.
  const source = 'nullsrc=s=512x512:r=25,geq=random(1)*255:128:128'
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-t', '5', '-crf', '28', noise])
  const made = await ask('make', readFileSync(noise), untouched)
  expect(Buffer.from(made.image, 'base64').length).toBeLessThanOrEqual(2 * 1024 * 1024)
})

test('a clip is the piece that was chosen', async () => {
  const clip = await ask('clip', film('long.mp4', 22), { start: 10, length: 10 })
  expect(clip).toMatchObject({ width: 320, height: 240, ms: 10_000, sound: true })
  const { dominant } = await sharp(Buffer.from(clip.poster, 'base64')).stats()
  // At second 10 the red is 10 x 10 = 100. Compression and the coarse steps of `dominant` need the
  // tolerance.
  expect(Math.abs(dominant.r - 100)).toBeLessThan(12)
  expect(await ask('clip', film('mute.mp4', 3, false), { start: 1, length: 10 })).toMatchObject({
    ms: 2000,
    sound: false,
  })
  expect(await ask('clip', film('mute.mp4', 3, false), { start: 3, length: 10 })).toMatchObject({
    code: 'too_short',
  })
})

test('what can’t be done is refused by name', async () => {
  const picture = await photo()
  const { id } = await ask('cutout', picture)
  const playlist = Buffer.from('#EXTM3U\n#EXTINF:1,\nfile:///etc/passwd\n')
  const far = { ...untouched, view: { scale: 0.2, x: 2, y: 2 } }
  // The requests start while the list is built, not in the loop, so they overlap. `MOST_JOBS` is
  // 10: with many more cases some could be told `busy`.
  const cases: [code: string, status: number, answer: ReturnType<typeof ask>][] = [
    ['PGRST301', 401, ask('make', picture, untouched, null)],
    ['cutout_expired', 410, ask('make', null, { ...untouched, cutout: id }, bob)],
    ['nothing_found', 422, ask('cutout', await create(300, 300, '#888').png().toBuffer())],
    ['empty', 422, ask('make', picture, far)],
    ['bad_media', 422, ask('make', playlist, untouched)],
    ['bad_media', 422, ask('make', picture.subarray(0, 300), untouched)],
    ['bad_media', 422, ask('clip', film('a.mp4', 1).subarray(0, 900), { start: 0, length: 1 })],
    ['bad_request', 400, ask('make', picture, { ...untouched, view: { scale: 9, x: 0, y: 0 } })],
    ['bad_request', 400, ask('make', picture, { ...untouched, texts: [{ ...word, color: 'url(#a)' }] })],
    ['too_big', 413, ask('make', Buffer.concat([picture, Buffer.alloc(12 * 1024 * 1024)]), untouched)],
  ]
  for (const [code, status, answer] of cases) expect(await answer).toMatchObject({ code, status })
  // Ann's earlier jobs count already, so with the limit at 1 her next one is too many.
  await server.limit('sticker_jobs', 1)
  expect(await ask('cutout', picture)).toMatchObject({ code: 'too_many', status: 429 })
  await server.limit('sticker_jobs', 200)
})

test('thirty long strokes go through', async () => {
  // 18,000 points are over 250 KB of JSON, far above the 16 KB that Node allows for headers by
  // default.
  const points = Array.from({ length: 600 }, (_, at) => [Number((at / 600).toFixed(4)), 0.1234])
  const erase = Array.from({ length: 30 }, () => ({ size: 0.05, points }))
  expect((await ask('make', await photo(), { ...untouched, erase })).code).toBe('ok')
})
