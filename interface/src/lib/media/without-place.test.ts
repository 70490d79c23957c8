/*
 * Checks that `withoutPlace` takes the place out of films and photos while the length and the rest
 * stay as they were. Films come from ffmpeg, photos from sharp, and one broken film is built by
 * hand from bytes. Other programs read the results, so ffmpeg and ffprobe have to be installed
 * where these tests run.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { imageSize } from './image-size'
import { withoutPlace } from './without-place'

const folder = mkdtempSync(join(tmpdir(), 'velmo-place-'))
afterAll(() => rmSync(folder, { recursive: true }))

const PLACE = '+43.2567+076.9286/'
/** Of 43° 15' 24.12", as a picture has them. */
const SECONDS = Buffer.from(new Uint32Array([2412, 100]).buffer)

/** What the film's file says of itself, and a sum over all its pictures. */
function facts(path: string) {
  const about = execFileSync('ffprobe', ['-v', 'error', '-show_format', '-of', 'json', path], {
    encoding: 'utf8',
  })
  const { duration, tags } = JSON.parse(about).format
  // Both streams are decoded for the sum, so damage to the sound would change it too.
  const shown = execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-f', 'md5', '-'], { encoding: 'utf8' })
  return { duration, shown, place: /43\.2/.test(JSON.stringify(tags)) }
}

test.each([
  ['an MP4', 'a.mp4', []],
  ['an MP4 that begins with what it says', 'b.mp4', ['-movflags', 'faststart']],
  ['a QuickTime film', 'a.mov', []],
  [
    'a phone’s film',
    'b.mov',
    ['-movflags', 'use_metadata_tags', '-metadata', `com.apple.quicktime.location.ISO6709=${PLACE}`],
  ],
])('%s loses its place and nothing else', async (_, name, more) => {
  const path = join(folder, name)
  // Two seconds of a test pattern with a tone; no argument here may contain a space, since the
  // text is split at them.
  const film = '-v error -f lavfi -i testsrc=s=64x48:d=2 -f lavfi -i sine=d=2 -pix_fmt yuv420p'.split(' ')
  execFileSync('ffmpeg', [...film, '-metadata', `location=${PLACE}`, ...more, path])
  const before = facts(path)
  // The QuickTime films get this type as well: `withoutPlace` goes by the bytes, not by the type.
  const file = new File([readFileSync(path)], name, { type: 'video/mp4' })
  const copy = await withoutPlace(file)
  expect(copy).toMatchObject({ name, type: file.type, size: file.size })
  writeFileSync(path, await copy.bytes())
  // The leading true proves that the place was there to begin with. Afterwards the length and the
  // sum must match the first reading.
  expect([before.place, facts(path)]).toEqual([true, { ...before, place: false }])
})

test.each(['jpeg', 'avif'] as const)(
  'a photo in a file of the kind %s loses its place, and stays upright',
  async kind => {
    const exif = {
      IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '43/1 15/1 2412/100' },
    }
    const picture = sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    // Orientation 6 asks viewers for a quarter turn, and it is stored in the same EXIF data as the
    // place.
    const bytes = new Uint8Array(
      await picture.withExif(exif).withMetadata({ orientation: 6 }).toFormat(kind).toBuffer(),
    )
    const copy = await (await withoutPlace(new Blob([bytes]))).bytes()
    const found = await Promise.all(
      [bytes, copy].map(async each => {
        const { exif } = await sharp(each).metadata()
        // Looks for the seconds, 2412 over 100, in the raw EXIF data. The data itself must still
        // be there in the copy.
        return { length: each.length, place: exif!.includes(SECONDS) }
      }),
    )
    const { length } = bytes
    // Expects the same length twice, with the place in the original and without it in the copy.
    expect(found).toEqual([true, false].map(place => ({ length, place })))
    // Stored as 40 × 30, seen as 30 × 40: the turn has survived the blanking.
    if (kind === 'jpeg') expect(imageSize(copy)).toEqual({ width: 30, height: 40 })
  },
)

test('what doesn’t fit behind the place of a film keeps nobody from taking it out', async () => {
  const box = (type: string, ...inside: Buffer[]) => {
    // The four spaces keep room for the size, which is written over them once the whole length is
    // known. In latin1 the © takes one byte, as a type of four bytes needs; in UTF-8 it would take
    // two.
    const bytes = Buffer.concat([Buffer.from(`    ${type}`, 'latin1'), ...inside])
    bytes.writeUInt32BE(bytes.length)
    return bytes
  }
  const place = box('©xyz', Buffer.from(`\0\x12\x15\xc7${PLACE}`, 'latin1'))
  // Claims a size of 3, less than the 8 bytes that a box's size and type take up, so it can't be
  // read as a box.
  const odd = Buffer.from([0, 0, 0, 3, 1, 2, 3, 4, 5, 6])
  const film = Buffer.concat([box('ftyp'), box('moov', box('udta', place, odd))])
  const copy = Buffer.from(await (await withoutPlace(new Blob([film]))).bytes())
  // The equal length matters: bytes that moved would break the offsets by which a film finds its
  // pictures.
  expect([film.includes(PLACE), copy.includes(PLACE), copy.length]).toEqual([true, false, film.length])
})

test('any other file stays the same', async () => {
  // Among them are an empty file, one too short for a box, and a box whose size of 1 announces a
  // longer size field that doesn't follow.
  for (const text of [
    '',
    'plan',
    '\0\0\0\x01mdat',
    '%PDF-1.7 and more of it',
    '\x1a\x45\xdf\xa3 a film of another kind',
  ]) {
    const file = new Blob([text])
    // The very same object, not an equal copy.
    expect(await withoutPlace(file)).toBe(file)
  }
})
