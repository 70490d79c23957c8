/*
 * Checks that readFile gives the same cells for one table in five encodings, whose bytes are built
 * here, and that a damaged byte spoils only its own place.
 */
import { expect, it } from 'vitest'
import { readFile } from './read-file'

const TABLE = 'Имя;Цена\r\nЁлка №1;1 250,50'

/** Cyrillic letters lie in one row there, but for a few. */
const in1251 = (text: string) =>
  Uint8Array.from(text, sign => {
    const code = sign.charCodeAt(0)
    // Letters from А to я keep their distance from 0x410: И is 0x418 and becomes 0xC8.
    return { Ё: 0xa8, '№': 0xb9 }[sign] ?? (code < 0x80 ? code : code - 0x410 + 0xc0)
  })

function in16(text: string, littleEndian: boolean) {
  const view = new DataView(new ArrayBuffer(text.length * 2))
  for (let at = 0; at < text.length; at++) view.setUint16(at * 2, text.charCodeAt(at), littleEndian)
  return new Uint8Array(view.buffer)
}

const in8 = (text: string) => new TextEncoder().encode(text)
const cellsOf = (bytes: Uint8Array) => readFile(bytes, 'prices.csv')[0]!.cells

it.each([
  ['UTF-8', in8(TABLE)],
  ['UTF-8 with a mark', in8(`\uFEFF${TABLE}`)],
  ['UTF-16', in16(`\uFEFF${TABLE}`, true)],
  ['UTF-16 the other way', in16(`\uFEFF${TABLE}`, false)],
  ['Windows-1251', in1251(TABLE)],
])('a table in %s is read as it was written', (_, bytes) =>
  expect(cellsOf(bytes)).toEqual({ A1: 'Имя', B1: 'Цена', A2: 'Ёлка №1', B2: '1 250,50' }),
)

it('a broken byte among good letters breaks no other', () => {
  // 0xD0 opens a two-byte letter, but a semicolon follows, so one replacement sign appears and the
  // separator survives.
  expect(cellsOf(Uint8Array.of(...in8('Имя;'), 0xd0, ...in8(';Цена')))).toEqual({
    A1: 'Имя',
    B1: '\uFFFD',
    C1: 'Цена',
  })
  // Here the sign itself is valid UTF-8.
  expect(cellsOf(in8('\uFFFD'))).toEqual({ A1: '\uFFFD' })
})
