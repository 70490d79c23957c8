/*
 * Tests the search cache, the list of recent GIFs, reaction ids, the reading of film headers, and
 * the limits for cutting and keeping films. Before each test the module registry is reset, the
 * clock is faked and fetch is replaced by one that records addresses. The tests for search and
 * recent GIFs import their modules inside the test, after that reset, so that no cached page is
 * carried over from another test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mp4Info, sniffGifSource } from './film-facts'
import { savableFromChat } from './mine'
import { gifReactionId, gifReactionUri, isGifReaction } from './reaction'
import { needsClip, type ProbedGif } from './source'

const hit = (id: string) => ({ id, width: 4, height: 3, preview: 'p', mp4: 'm' })

let fetched: string[] = []
beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
  fetched = []
  vi.stubGlobal('fetch', async (address: string) => {
    fetched.push(address)
    // Only the first can come through readGif: the second has no width and the third no film.
    const items = [hit('one'), { ...hit('flat'), width: 0 }, { ...hit('still'), mp4: undefined }]
    return Response.json({ items, next: 24 })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a search is remembered for ten minutes, the last sixty of them', async () => {
  const { searchGifs } = await import('./search')
  // Spaces and capitals are removed before the key is built, so this search and the later "cat"
  // share one entry.
  const page = await searchGifs('  Cat ', 0, 'en')
  expect(page).toMatchObject({ items: [{ id: 'one', title: '', still: null, mp4Bytes: 0 }], next: 24 })
  expect(fetched).toEqual(['/sticker-tools/gifs?q=cat&offset=0&lang=en'])
  // Nine minutes are still within the ten; the two added below make eleven, and the page is
  // fetched again.
  vi.advanceTimersByTime(540_000)
  await searchGifs('cat', 0, 'en')
  expect(fetched).toHaveLength(1)
  vi.advanceTimersByTime(120_000)
  await searchGifs('cat', 0, 'en')
  expect(fetched).toHaveLength(2)
  // Fetching "cat" again kept its old place at the front of the map. The sixtieth dog makes 61
  // entries and pushes it out, while "dog 0" stays. That gives 2 + 60 = 62 requests, and a 63rd
  // for "cat".
  for (let n = 0; n < 60; n++) await searchGifs(`dog ${n}`, 0, 'en')
  await searchGifs('dog 0', 0, 'en')
  expect(fetched).toHaveLength(62)
  await searchGifs('cat', 0, 'en')
  expect(fetched).toHaveLength(63)
})

test('the GIFs sent lately come first, each once, at most thirty', async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
  })
  const { recentGifs, rememberGif } = await import('./recent')
  const gif = (n: number) => ({ ...hit(`g${n}`), title: '', mp4Bytes: 0, still: null })
  // Of g0 to g31 the thirty latest stay, g31 down to g2. Sending g5 again moves it to the front
  // without pushing another out.
  for (let n = 0; n < 32; n++) rememberGif(gif(n))
  rememberGif(gif(5))
  const ids = recentGifs().map(({ id }) => id)
  expect([ids.length, ids[0], ids[1], ids.at(-1)]).toEqual([30, 'g5', 'g31', 'g2'])
})

test('a GIF becomes a reaction only when others can load it by its id', () => {
  // Without a gifHost, gifBase resolves toolsUrl against this origin, which the expected addresses
  // below begin with.
  vi.stubGlobal('location', { origin: 'https://here' })
  expect(gifReactionId('abc')).toBe('gif/616263')
  // Thirty letters become sixty hexadecimal digits after the four signs of "gif/"; one letter more
  // is refused.
  expect(gifReactionId('a'.repeat(30))).toHaveLength(64)
  expect(['a'.repeat(31), '', 'a b', '--', '../x'].map(gifReactionId)).toEqual(Array(5).fill(null))
  expect(gifReactionUri('gif/41')).toBe('https://here/media/A/200w_d.webp')
  expect(gifReactionUri('gif/41', true)).toBe('https://here/media/A/200w_s.gif')
  // The first has the right form but decodes to "--", which is no letter or digit. The others have
  // an odd number of digits, none at all, or another prefix.
  expect(['gif/2d2d', 'gif/616', 'gif/', 'u/61'].map(id => gifReactionUri(id))).toEqual(Array(4).fill(null))
  // Only the form is tested here, so an id can count as a GIF reaction and still have no address.
  // Capital digits don't match.
  expect([isGifReaction('gif/2d2d'), isGifReaction('gif/6162A0')]).toEqual([true, false])
})

/** Boxes of a film: the words at their places, numbers as 32 bits. */
function filmOf(boxes: [name: string, fields: Record<number, number>, size: number][]) {
  // Field places count from the box's name, as in durationAt and sizeAt, hence the 4 added to
  // each. The four bytes before the name stay zero, since mp4Info searches for names and doesn't
  // read box sizes.
  const parts = boxes.map(([name, fields, size]) => {
    const bytes = new Uint8Array(size)
    const view = new DataView(bytes.buffer)
    for (const [n, letter] of Array.from(name).entries()) bytes[4 + n] = letter.charCodeAt(0)
    for (const [at, value] of Object.entries(fields)) view.setUint32(4 + Number(at), value)
    return [...bytes]
  })
  return new Uint8Array(parts.flat())
}

test('a film tells its length and its size as it is shown', () => {
  // 7200 units at 600 a second are 12 seconds.
  const header = filmOf([['mvhd', { 16: 600, 20: 7200 }, 60]])
  // Sizes are fixed-point numbers with 16 bits after the point, hence the factor 65,536. A first
  // matrix entry of 0 with a second of 65,536 is a quarter turn, which swaps width and height.
  const track = (turn: number, width: number, height: number) =>
    filmOf([['tkhd', { 44: turn ? 0 : 65_536, 48: turn, 80: width * 65_536, 84: height * 65_536 }, 100]])
  const film = (...parts: Uint8Array[]) => new Uint8Array(parts.flatMap(part => [...part]))
  // The first track has no size and is passed over, so the second one counts: 1920 by 1080, shown
  // turned as 1080 by 1920.
  expect(mp4Info(film(header, track(0, 0, 0), track(65_536, 1920, 1080)))).toEqual({
    durationMs: 12_000,
    width: 1080,
    height: 1920,
  })
  expect(mp4Info(header)).toBeNull()
  // The header is cut off before its timescale and length end, so durationAt gives nothing and the
  // whole answer is null.
  expect(mp4Info(film(track(0, 4, 3), header.slice(0, 20)))).toBeNull()
})

test.each([
  ['GIF89a', 'gif'],
  ['\x1a\x45\xdf\xa3....', 'webm'],
  ['....ftypisom', 'mp4'],
  ['....ftypqt  ', 'mov'],
  ['....ftypheic', null],
  ['<svg xmlns="', null],
])('%j is %s', (head, kind) => {
  expect(sniffGifSource(Uint8Array.from(head, letter => letter.charCodeAt(0)))).toBe(kind)
})

const MB = 2 ** 20
// Each row overrides facts of a 12-second MP4 of 6 MB. A window of 15 seconds passes for the whole
// film at 15.1 seconds, but not at 15.4.
test.each([
  [{}, undefined, false],
  [{}, [0, 12], false],
  [{}, [2, 10], true],
  [{ durationMs: 15_400 }, undefined, false],
  [{ durationMs: 15_400 }, [0, 15], true],
  [{ durationMs: 15_100 }, [0, 15], false],
  [{ durationMs: 0 }, undefined, true],
  [{ kind: 'webm' }, undefined, true],
  [{ size: 9 * MB }, undefined, true],
] as const)('a film %j, of which %j is wanted, needs cutting: %s', (facts, cut, needs) => {
  const film = { kind: 'mp4', size: 6 * MB, durationMs: 12_000, ...facts } as ProbedGif
  expect(needsClip(film, cut && { start: cut[0], length: cut[1] })).toBe(needs)
})

test('only short and small films of a chat can be kept, and GIFs of any length', () => {
  // The size limit of 8 MB holds for GIFs too, their length doesn't matter. Other films may last
  // 15,500 ms at most, and one of unknown length is refused.
  const films = [
    { size: 9 * MB, gif: true },
    { size: 7 * MB, durationMs: 60_000, gif: true },
    { size: 7 * MB, durationMs: 15_500, gif: false },
    { size: 7 * MB, durationMs: 16_000, gif: false },
    { size: 7 * MB, gif: false },
  ]
  expect(films.map(savableFromChat)).toEqual([false, true, true, false, false])
})
