/*
 * Runs imports against a conversation held in memory and checks what is stored, counted and asked
 * for. The fake `api` writes to `stored`, `times` and `calls`, while the tests steer it through
 * `cancelled`, `photosAllowed` and `refusal`. These are made anew before each test but kept
 * between runs within one, which is how going on with an earlier import is tested. The last table
 * checks image sizes read from hand-built headers.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { imageSize } from '@/lib/media/image-size'
import type { ChatImportApi, ImportPhoto } from '@/lib/messenger/areas/chatImport'
import type { ImportRow } from './records'
import { type ImportRunOptions, PHOTO_MAX_BYTES, runImport } from './run'

const row = (key: string, photo?: string): ImportRow => ({
  key,
  at: '2020-01-01T00:00:00.000Z',
  author: 'Anna',
  mine: false,
  body: photo ? '' : key,
  ...(photo && { photo }),
})

/** What the conversation holds, by key. */
let stored: Map<string, string | ImportPhoto>
let times: Map<string, string>
/**
 * Calls to the `api` in order, with batch sizes or photo keys, to show what a run did not send.
 */
let calls: string[]
let cancelled: boolean
let photosAllowed: number
let refusal: { code?: string; message: string }
beforeEach(() => {
  stored = new Map()
  times = new Map()
  calls = []
  cancelled = false
  photosAllowed = Number.POSITIVE_INFINITY
  refusal = { code: 'VE001', message: 'VE001' }
})

const api: ChatImportApi = {
  async importKnownKeys(_, keys) {
    calls.push(`ask ${keys.length}`)
    return keys.filter(key => stored.has(key))
  },
  async importMessages(_, _source, rows) {
    calls.push(`texts ${rows.length}`)
    // As keys already held are skipped, sending a row twice shows up in the counts and not as a
    // second entry.
    const fresh = rows.filter(({ key }) => !stored.has(key))
    for (const { key, at, body } of fresh) {
      stored.set(key, body)
      times.set(key, at)
    }
    return { inserted: fresh.length, skipped: rows.length - fresh.length }
  },
  async importPhoto(_, _source, { key, at }, photo) {
    calls.push(`photo ${key}`)
    // Comes before the check for a known key, so each call uses up one place, even for a photo
    // already stored.
    if (photosAllowed-- <= 0) throw refusal
    if (stored.has(key)) return false
    stored.set(key, photo)
    times.set(key, at)
    return true
  },
}

/**
 * One usable picture and three that can't be sent: no bytes, one byte over the limit, and a header
 * that claims 62 * 256 + 128 = 16000 pixels each way.
 */
const files: Record<string, Uint8Array<ArrayBuffer>> = {
  'a.png': new Uint8Array([1]),
  'empty.jpg': new Uint8Array(),
  'large.jpg': new Uint8Array(PHOTO_MAX_BYTES + 1),
  'wide.png': new Uint8Array(
    [...'\x89PNG'].map(letter => letter.charCodeAt(0)).concat(Array(14).fill(0), [62, 128, 0, 0, 62, 128, 0]),
  ),
}

const run = (rows: ImportRow[], more: Partial<ImportRunOptions> = {}) =>
  runImport({
    api,
    conversationId: 'c',
    source: 'whatsapp',
    rows,
    readPhoto: async path => files[path] ?? null,
    photoStub: '[photo]',
    // Read anew at each check, so a test can stop a run that is under way.
    cancelled: () => cancelled,
    onProgress: () => {},
    ...more,
  })

test('A run that was broken off goes on where it ended', async () => {
  // Photos stand at 10, 300, 590, 880 and 1170.
  const rows = Array.from({ length: 1450 }, (_, n) => row(`k${n}`, n % 290 === 10 ? 'a.png' : undefined))
  const reports: number[] = []
  const first = await run(rows, {
    onProgress({ done }) {
      reports.push(done)
      // Steps end at 10, 11, 211, 300, 301, 501, 590, 591 and 791. The last is the first report
      // above 600, and a run stops just between steps: 791 are done with 3 photos, and 659 with 2
      // photos remain.
      cancelled = done > 600
    },
  })
  expect(first).toMatchObject({ done: 791, inserted: 791, photos: 3, existed: 0, cancelled: true })
  expect(reports.slice(0, 4)).toEqual([0, 10, 11, 211])
  cancelled = false
  expect(await run(rows)).toMatchObject({
    done: 1450,
    inserted: 659,
    existed: 791,
    photos: 2,
    cancelled: false,
  })
  // A map keeps the order of insertion, so this also proves that the second run appended the rest
  // in the chat's order.
  expect([...stored.keys()]).toEqual(rows.map(({ key }) => key))

  calls = []
  expect(await run(rows)).toMatchObject({ done: 1450, inserted: 0, existed: 1450 })
  expect(calls).toEqual(['ask 1000', 'ask 450'])
})

/** A chat with the same words each hour, as a device three hours from UTC plans it. */
const hourly = (hours: number, ahead: boolean): ImportRow[] =>
  Array.from({ length: hours }, (_, hour) => {
    // Ahead of UTC the former key is three hours earlier, otherwise three hours later. `knownBy`
    // puts the earlier one first, as the planner does.
    const [key, former] = [`at ${hour}`, `at ${ahead ? hour - 3 : hour + 3}`]
    return { ...row(key), body: `${hour}`, knownBy: ahead ? [former, key] : [key, former] }
  })

test.each([true, false])(
  'What lies under former keys isn’t taken in twice, and all else is (%s)',
  async ahead => {
    // Stores all under the former keys, which overlap the new ones. With `ahead` they are -3 to 6:
    // hour 0 uses up -3 and leaves 0 to hour 3. Were the later key tried first, hour 0 would take
    // 0, and hours 7 to 9 would find nothing left.
    for (const { knownBy, key, body } of hourly(10, ahead))
      stored.set(knownBy!.find(each => each !== key)!, body)
    expect(await run(hourly(10, ahead))).toMatchObject({ inserted: 0, existed: 10 })
    stored.clear()
    expect(await run(hourly(10, ahead))).toMatchObject({ inserted: 10, existed: 0 })
    // The ten stored hours use up their keys, so hour 10 can't pass for hour 7, whose key is its
    // former one.
    expect(await run(hourly(20, ahead))).toMatchObject({ inserted: 10, existed: 10 })
    expect([...stored.values()]).toEqual(hourly(20, ahead).map(({ body }) => body))
  },
)

test('Photos that have no room are left for the next run, and texts go on', async () => {
  const rows = ['1', '2', '3', '4', '5'].flatMap(n => [row(`p${n}`, 'a.png'), row(`t${n}`)])
  photosAllowed = 3
  const readPhoto = vi.fn(async (path: string) => files[path]!)
  expect(await run(rows, { readPhoto })).toMatchObject({ done: 10, inserted: 8, photos: 3, photosLeft: 2 })
  // Three photos are taken and the fourth is refused. The fifth isn't even read, since the run
  // knows by then that there is no room.
  expect(readPhoto).toHaveBeenCalledTimes(4)
  photosAllowed = 0
  refusal = { message: 'VE007' }
  expect(await run(rows)).toMatchObject({ photosLeft: 2, serverFull: true })
  photosAllowed = 5
  calls = []
  expect(await run(rows)).toMatchObject({ inserted: 2, existed: 8, photos: 2, photosLeft: 0 })
  expect(calls).toEqual(['ask 10', 'photo p4', 'photo p5'])
  // All are of one minute.
  const inOrder = rows.map(({ key }) => times.get(key)!.replace('0Z', '0000Z'))
  // Microseconds are given out over all rows before the known ones are dropped. So p4, stored in a
  // later run, still gets 6 and sorts between t3 and t4. The first row has milliseconds alone and
  // is padded above to compare as text.
  expect(inOrder).toEqual(inOrder.toSorted())
  expect(new Set(inOrder).size).toBe(10)
})

test('A photo that can’t be had leaves a note; a file out of reach ends the run', async () => {
  const rows = [
    { ...row('none', 'none.jpg'), body: 'Look' },
    row('empty', 'empty.jpg'),
    row('large', 'large.jpg'),
    row('wide', 'wide.png'),
  ]
  await run(rows)
  expect([...stored.values()]).toEqual(['[photo]\nLook', '[photo]', '[photo]', '[photo]'])
  // A rejected read, unlike null, isn't turned into a note. The row stays unstored, so another run
  // can still bring the photo.
  const readPhoto = () => Promise.reject(new Error('import_no_file'))
  await expect(run([row('later', 'a.png')], { readPhoto })).rejects.toThrow('import_no_file')
  expect(stored.has('later')).toBe(false)
})

/**
 * Zeros up to `length`, with `start` at the front and each of `places` written at its offset.
 */
const bytesOf = (start: string, length: number, ...places: [at: number, ...bytes: number[]][]) => {
  const bytes = new Uint8Array(length)
  bytes.set([...start].map(letter => letter.charCodeAt(0)))
  for (const [at, ...values] of places) bytes.set(values, at)
  return bytes
}
const webp = (kind: string, ...places: [at: number, ...bytes: number[]][]) =>
  bytesOf(`RIFF\0\0\0\0WEBP${kind}`, 40, ...places)

// The sizes are 640 by 480, stored high byte first (2, 0x80 is 2 * 256 + 128) or low byte first,
// depending on the format. Null is expected where no size can be told.
test.each<[string, Uint8Array, [number, number] | null]>([
  ['PNG', bytesOf('\x89PNG', 30, [18, 2, 0x80, 0, 0, 1, 0xe0]), [640, 480]],
  ['PNG without width', bytesOf('\x89PNG', 30, [22, 1, 0xe0]), null],
  ['GIF', bytesOf('GIF89a', 12, [6, 0x80, 2, 0xe0, 1]), [640, 480]],
  [
    'GIF with a larger first picture',
    bytesOf(
      'GIF89a',
      40,
      [6, 1, 0, 1, 0, 0x80],
      [19, 0x21, 0xf9, 4],
      [27, 0x2c, 0, 0, 0, 0, 0x80, 2, 0xe0, 1],
    ),
    [640, 480],
  ],
  ['BMP', bytesOf('BM', 30, [18, 0x80, 2, 0, 0, 0x20, 0xfe, 0xff, 0xff]), [640, 480]],
  [
    'AVIF',
    bytesOf(
      '\0\0\0\x18ftypavif',
      60,
      [35, 20, 0x69, 0x73, 0x70, 0x65, 0, 0, 0, 0, 0, 0, 2, 0x80, 0, 0, 1, 0xe0],
    ),
    [640, 480],
  ],
  ['extended WebP', webp('VP8X', [24, 0x7f, 2, 0, 0xdf, 1, 0]), [640, 480]],
  ['lossy WebP', webp('VP8 ', [26, 0x80, 0x42, 0xe0, 0x41]), [640, 480]],
  ['lossless WebP', webp('VP8L', [21, 0x7f, 0xc2, 0x77, 0]), [640, 480]],
  ['JPEG', bytesOf('\xff\xd8\xff\xe0\0\x04\0\0\xff\xff\xc2\0\x11\x08\x01\xe0\x02\x80', 30), [640, 480]],
  ['JPEG cut short', bytesOf('\xff\xd8\xff\xe0\x40\0', 30), null],
  ['HEIC', bytesOf('\0\0\0\x18ftypheic', 40), null],
])('%s', (_, bytes, size) => {
  expect(imageSize(bytes)).toEqual(size && { width: size[0], height: size[1] })
})
