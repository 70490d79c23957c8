/*
 * Pins down the colour helpers and the names under which tokens reach the style sheets. The
 * expected values are spelled out, so a changed token or list order shows up here.
 */
import { expect, test } from 'vitest'
import { paletteProperties, tokenProperties } from './properties'
import { colorForId, nameTone, palettes, validNameColor, withAlpha } from './tokens'

// The character codes of both texts add up to 294, and 294 % 8 = 6 picks the seventh colour; an
// empty id picks the first.
test('an id always gets the same avatar colour', () => {
  expect(colorForId('abc')).toBe('#2AA5E0')
  expect(colorForId('cab')).toBe('#2AA5E0')
  expect(colorForId('')).toBe('#1B6EF3')
})

// Short hex digits are doubled, a colour with its own opacity keeps it, and five digits are no
// colour.
test.each([
  ['#3B85FF', 0.16, 'rgba(59,133,255,0.16)'],
  [' #abc ', 0.5, 'rgba(170,187,204,0.5)'],
  [' rgba(1,2,3,0.4) ', 0.5, 'rgba(1,2,3,0.4)'],
  ['#12345', 0.5, '#12345'],
])('%s at %s is %s', (color, alpha, result) => {
  expect(withAlpha(color, alpha)).toBe(result)
})

// Index 9 is the first one past the end.
test('a name colour is one of nine, and nothing else counts', () => {
  expect([0, 8, 9, -1, 2.5, '3', null].map(validNameColor)).toEqual([0, 8, null, null, null, null, null])
  expect(nameTone(6, 'light')).toBe('#1F64D6')
  expect(nameTone(6, 'dark')).toBe('#7AAEFF')
  expect(nameTone(6, 'dark', true)).toBe('#B8D3FF')
  expect([nameTone(9, 'light'), nameTone(null, 'light')]).toEqual([undefined, undefined])
})

test('style sheets find every token under its name', () => {
  expect(tokenProperties()).toMatchObject({
    '--space-huge': '44px',
    '--radius-full': '999px',
    '--type-body-strong': '16px/22px Onest_600SemiBold, system-ui, sans-serif',
    '--type-overline-spacing': '1.2px',
  })
  expect(paletteProperties(palettes.dark)).toMatchObject({
    '--text-muted': '#94A3BB',
    '--brand-gradient-2': '#2B78F0',
    '--blobs-3': '#FFB443',
    '--shadow-2': '0px 4px 12px rgba(0,0,0,0.4)',
    '--clean': 'false',
  })
})
