/*
 * Checks the zip reader against archives that fflate builds in memory and the tests then alter
 * byte by byte. One `archive`, with a folder, a deflated text and a stored one, serves most tests,
 * so `changed` patches a copy of it. The patches go into the central directory, since the reader
 * takes names, sizes and flags from there.
 */
import { strFromU8, strToU8, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { readZipEntry, readZipIndex } from './zip-entries'

const long = 'long '.repeat(50_000)
const archive = zipSync({
  'a/': new Uint8Array(),
  'a/b/readme.md': strToU8(long),
  'план.txt': [strToU8('plan'), { level: 0 }],
})
const END = archive.length - 22

function changed(change: (view: DataView) => void) {
  const copy = archive.slice()
  change(new DataView(copy.buffer))
  return copy
}

it('lists an archive in its own order and reads any entry of it', () => {
  const index = readZipIndex(archive)
  expect(index.map(({ name, size, dir, encrypted }) => [name, size, dir, encrypted])).toEqual([
    ['a/', 0, true, false],
    ['a/b/readme.md', 250_000, false, false],
    ['план.txt', 4, false, false],
  ])
  expect(strFromU8(readZipEntry(archive, 'a/b/readme.md')!)).toBe(long)
  expect(strFromU8(readZipEntry(archive, 'план.txt')!)).toBe('plan')
  expect(readZipEntry(archive, 'plan.txt')).toBeNull()
})

it('reads names as UTF-8 where they are valid, also without a word about it', () => {
  const silent = zipSync({ 'cafe.txt': strToU8('x'), 'план.txt': strToU8('plan') })
  const view = new DataView(silent.buffer)
  const first = view.getUint32(silent.length - 22 + 16, true)
  // Records follow each other: 46 fixed bytes, then the name, here the 8 of `cafe.txt`.
  const second = first + 46 + view.getUint16(first + 28, true)
  view.setUint16(second + 8, 0, true)
  // 0xe9 before a dot is not valid UTF-8, so this name must fall back to one character a byte.
  silent[first + 46 + 3] = 0xe9
  expect(readZipIndex(silent).map(({ name }) => name)).toEqual(['caf\xe9.txt', 'план.txt'])
  expect(strFromU8(readZipEntry(silent, 'план.txt')!)).toBe('plan')
})

it('finds the end of an archive before the longest comment, and no further', () => {
  const commented = (length: number) => {
    // The bytes after the archive stay zero. With 65,535 of them the end record lies at the last
    // offset searched; one more puts it out of reach.
    const whole = new Uint8Array(archive.length + length)
    whole.set(archive)
    return whole
  }
  expect(readZipIndex(commented(65_535))).toHaveLength(3)
  expect(() => readZipIndex(commented(65_536))).toThrow('not_zip')
  expect(() => readZipIndex(archive.subarray(0, 21))).toThrow('not_zip')
})

it('tells entries of one name apart', () => {
  const twins = zipSync({ 'a.txt': strToU8('first'), 'b.txt': strToU8('the second') })
  // Read as Latin-1, a character's index is its byte offset. The last match is the directory's
  // name, not the local header's.
  twins[strFromU8(twins, true).lastIndexOf('b.txt')] = strToU8('a')[0]!
  const texts = readZipIndex(twins).map(({ name, size }) => strFromU8(readZipEntry(twins, name, size)!))
  expect(texts).toEqual(['first', 'the second'])
})

it('unpacks no more of an entry than it said to hold', () => {
  const directory = new DataView(archive.buffer).getUint32(END + 16, true)
  const second = directory + 46 + 2
  // Claims 100 bytes for a text of 250,000.
  const bomb = changed(view => view.setUint32(second + 24, 100, true))
  expect(readZipIndex(bomb)[1]).toMatchObject({ name: 'a/b/readme.md', size: 100 })
  expect(() => readZipEntry(bomb, 'a/b/readme.md')).toThrow('not_zip')
  const locked = changed(view => view.setUint16(second + 8, 1, true))
  expect(readZipIndex(locked)[1]!.encrypted).toBe(true)
})
