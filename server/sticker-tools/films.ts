// Films and GIFs: into moving stickers and short clips.
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { refused } from '../refusal'
import { boxOf, drawLetters, MOST_PIXELS, SIDE } from './draw'
import type { Wishes } from './params'

const run = promisify(execFile)
/**
 * The limit holds for one run of a program, not for the whole job: a sticker can take one
 * measurement and up to four encodings.
 */
const PATIENCE_MS = 60_000
const STICKER_SECONDS = 5
const STICKER_BYTES = 2 * 1024 * 1024
const CLIP_BYTES = 8 * 1024 * 1024
const CLIP_SIDE = 640
const SHORTEST = 0.3

/** What opens each kind. Others would follow addresses that stand in the file. */
const READERS: Record<string, string> = {
  'video/mp4': 'mov',
  'video/quicktime': 'mov',
  'video/webm': 'matroska',
  'image/gif': 'gif',
}

/**
 * Own keys only, so a word such as `constructor` is no film. `withFilm` looks up the reader
 * unchecked, so its callers ask this first.
 */
export const isFilm = (mime: string) => Object.hasOwn(READERS, mime)

/**
 * The sides are those that one sees, after pixel shape and turning. `seconds` is 0 when the length
 * isn't known.
 */
type Film = { width: number; height: number; seconds: number; sound: boolean }

async function call(program: string, folder: string, args: string[]) {
  const options = { cwd: folder, timeout: PATIENCE_MS, killSignal: 'SIGKILL', maxBuffer: 4_000_000 } as const
  return (await run(program, ['-v', 'error', ...args], options)).stdout
}

/** Works on the film in a folder of its own, which goes afterwards. */
async function withFilm<T>(
  bytes: Buffer,
  mime: string,
  work: (film: Film, source: string[], folder: string) => Promise<T>,
): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'velmo-film-'))
  try {
    await writeFile(join(folder, 'source'), bytes)
    // Options stand before the `-i` that they are for. The mime type sets the reader, so ffmpeg
    // doesn't pick one from the bytes.
    const source = ['-protocol_whitelist', 'file', '-f', READERS[mime]!, '-i', 'source']
    const film = await measure(source, folder)
    // Without `await` the folder would go while the work still runs, and its errors would pass the
    // `catch` by.
    return await work(film, source, folder)
  } catch (error) {
    // A rejection of `execFile` carries the command as `cmd`: the program failed or ran out of
    // time. Refusals and other errors go on unchanged.
    if (typeof (error as { cmd?: unknown }).cmd !== 'string') throw error
    throw refused('bad_media', 422)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

type Stream = {
  codec_type: string
  width: number
  height: number
  sample_aspect_ratio?: string
  side_data_list?: { rotation?: number }[]
}

async function measure(source: string[], folder: string): Promise<Film> {
  const told = await call('ffprobe', folder, [...source, '-show_streams', '-show_format', '-of', 'json'])
  const { streams = [], format = {} } = JSON.parse(told)
  const picture: Stream | undefined = streams.find((each: Stream) => each.codec_type === 'video')
  // A negated `<=`, so that missing sides, whose product is NaN, are refused too.
  if (!picture || !(picture.width * picture.height <= MOST_PIXELS)) throw refused('bad_media', 422)
  // Pixels needn't be square: 720 x 576 with 16:15 is shown 768 wide. A ratio such as 0:1 gives 0
  // and counts as square.
  const [across = 1, down = 1] = (picture.sample_aspect_ratio ?? '1:1').split(':').map(Number)
  const wide = picture.width * (across / down || 1)
  // 90, -90 and 270 degrees swap the sides, 180 doesn't. ffmpeg turns the picture itself when it
  // decodes, so the sides must agree with that.
  const turned = picture.side_data_list?.some(({ rotation = 0 }) => Math.abs(rotation) % 180 === 90)
  return {
    width: turned ? picture.height : wide,
    height: turned ? wide : picture.height,
    seconds: Number(format.duration) || 0,
    sound: streams.some(({ codec_type }: Stream) => codec_type === 'audio'),
  }
}

/** From the finest to what fits even a storm of confetti; `coarse`: pixels that become one. */
const GRADES = [
  { rate: 15, quality: 60, coarse: 1 },
  { rate: 12, quality: 30, coarse: 1 },
  { rate: 10, quality: 10, coarse: 2 },
  { rate: 8, quality: 5, coarse: 4 },
]

/** The first seconds as a moving WebP. */
export const moveSticker = (bytes: Buffer, mime: string, { view, texts, start }: Wishes) =>
  withFilm(bytes, mime, async ({ width, height }, source, folder) => {
    const box = boxOf(width, height, view)
    // The film lies wholly outside the sticker; just touching an edge counts as outside.
    const away = box.left >= SIDE || box.top >= SIDE || box.left + box.width <= 0 || box.top + box.height <= 0
    if (away && !texts.length) throw refused('empty', 422)
    await writeFile(join(folder, 'letters.png'), drawLetters(texts))
    // A box of 400 x 300 at 4 shrinks to 100 x 75 and is then enlarged again, which leaves less
    // detail to store. At least 1, because ffmpeg reads 0 as the side of the input.
    const sizeBy = (part: number) =>
      [box.width, box.height].map(side => Math.max(1, Math.round(side / part))).join(':')
    const at = `${Math.round(box.left)}:${Math.round(box.top)}`
    for (const { rate, quality, coarse } of GRADES) {
      // The ground has no end of its own, so `shortest=1` stops it with the film. The letters are
      // one still picture, which the last overlay repeats.
      const ground = `color=black@0:s=${SIDE}x${SIDE}:r=${rate},format=rgba`
      const graph = [
        `[0:v]fps=${rate},scale=${sizeBy(coarse)},scale=${sizeBy(1)},setsar=1,format=rgba[film]`,
        `${ground}[ground]`,
        `[ground][film]overlay=${at}:format=rgb:shortest=1[shown]`,
        '[shown][1:v]overlay=0:0:format=rgb',
      ].join(';')
      const looks = [
        '-c:v',
        'libwebp_anim',
        '-pix_fmt',
        'yuva420p',
        '-quality',
        String(quality),
        '-loop',
        '0',
      ]
      const piece = ['-t', String(STICKER_SECONDS)]
      await call('ffmpeg', folder, [
        ...['-nostdin', '-y', '-ss', String(start), ...piece, ...source, '-i', 'letters.png'],
        ...[
          '-filter_complex',
          graph,
          ...piece,
          '-an',
          ...looks,
          '-compression_level',
          '1',
          '-loop',
          '0',
          'sticker.webp',
        ],
      ])
      const sticker = await readFile(join(folder, 'sticker.webp'))
      if (sticker.length <= STICKER_BYTES) return sticker
    }
    throw refused('too_big', 413)
  })

/** A piece as an MP4 that every browser plays, with its first picture. */
export const cutClip = (bytes: Buffer, mime: string, piece: { start: number; length: number }) =>
  withFilm(bytes, mime, async (film, source, folder) => {
    // 3 seconds of film, from second 1 with 10 asked, give 2; from second 3 they give 0, which is
    // refused. An unknown length leaves the wish as it is.
    const length = film.seconds ? Math.min(piece.length, film.seconds - piece.start) : piece.length
    if (length < SHORTEST) throw refused('too_short', 422)
    // Never enlarges: 1920 x 1080 becomes 640 x 360, and 320 x 240 stays.
    const shrink = Math.min(1, CLIP_SIDE / Math.max(film.width, film.height))
    // Both sides come out even, since yuv420p stores colour for blocks of two by two pixels.
    const [width, height] = [film.width, film.height].map(side =>
      Math.max(2, 2 * Math.round((side * shrink) / 2)),
    )
    // With the sound it fills seven eighths of the room at most.
    const bits = Math.floor((7 * CLIP_BYTES) / Math.max(1, length)) - 96_000
    // 15 seconds would allow about 3.8 million bits a second, so there the cap of 3 million
    // decides.
    const rate = String(Math.min(3_000_000, bits))
    // `-ss` before the input seeks in the source, `-t` after it limits the output. The `?` in
    // `0:a:0?` lets a film without sound through.
    await call('ffmpeg', folder, [
      ...['-nostdin', '-y', '-ss', String(piece.start), ...source, '-t', String(length)],
      ...['-map', '0:v:0', '-map', '0:a:0?', '-sn', '-dn', '-map_metadata', '-1'],
      ...['-vf', `scale=${width}:${height},setsar=1,format=yuv420p`],
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '25', '-maxrate', rate, '-bufsize', rate],
      ...['-c:a', 'aac', '-b:a', '96k', '-ac', '2', '-movflags', '+faststart', 'clip.mp4'],
    ])
    await call('ffmpeg', folder, [
      '-nostdin',
      '-y',
      '-i',
      'clip.mp4',
      '-frames:v',
      '1',
      '-q:v',
      '4',
      'still.jpg',
    ])
    const [video, poster] = await Promise.all(
      ['clip.mp4', 'still.jpg'].map(name => readFile(join(folder, name))),
    )
    if (video!.length > CLIP_BYTES) throw refused('too_big', 413)
    return { video: video!, poster: poster!, width, height, ms: Math.round(1000 * length), sound: film.sound }
  })
