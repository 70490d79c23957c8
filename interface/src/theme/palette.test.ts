/*
 * Runs buildPalette over a table of looks and compares the colours that matter for each. The rows
 * cover the untouched themes, black nights, accents, clean themes and scenes. In the rows with a
 * clean theme or a scene, the requested scheme is the opposite of the expected one, which shows
 * that the theme decides.
 */
import { describe, expect, test } from 'vitest'
import { type Appearance, DEFAULT_APPEARANCE } from './appearance'
import { buildPalette } from './palette'
import { type Palette, palettes, type Scheme } from './tokens'

/**
 * Each row holds a name, the requested scheme, what differs from the default look, and the
 * expected colours. Derived colours are written out: the soft sky brand is 12% of #0870B8 on
 * white, so its red is 8 × 0.12 + 255 × 0.88 = 225.36, which rounds to E1.
 */
const cases: [string, Scheme, Partial<Appearance>, Partial<Palette>][] = [
  ['the plain theme by day', 'light', {}, palettes.light],
  ['the plain theme at night', 'dark', {}, palettes.dark],
  [
    'a black night',
    'dark',
    { night: 'black' },
    {
      bg: '#000000',
      surface: '#0E0F12',
      brand: '#3B85FF',
      brandGradient: ['#31C8F7', '#3B85FF'],
      bubbleTheirs: '#1E2025',
    },
  ],
  [
    'an accent by day',
    'light',
    { accent: 'sky' },
    {
      bg: '#F1F5FB',
      brand: '#0870B8',
      brandSoft: '#E1EEF6',
      brandGradient: ['#35C2F2', '#0870B8'],
      bubbleMine: '#0A6FC4',
      blobs: ['#1B8FE8', '#48D1F5', '#A7E3FF'],
    },
  ],
  [
    'white with an accent, asked for at night',
    'dark',
    { theme: 'white', accent: 'rose', night: 'black' },
    {
      scheme: 'light',
      clean: true,
      bg: '#FFFFFF',
      brand: '#C2255C',
      brandSoft: '#F8E5EB',
      bubbleMine: '#C2255C',
      brandGradient: ['#C2255C', '#C2255C'],
    },
  ],
  [
    'black stays plain in a black night',
    'light',
    { theme: 'black', night: 'black' },
    {
      scheme: 'dark',
      clean: true,
      surface: '#000000',
      surfaceAlt: '#161618',
      brand: '#3B85FF',
      brandSoft: 'rgba(59,133,255,0.16)',
      bubbleMine: '#2B4EFF',
    },
  ],
  [
    'a scene in daylight',
    'dark',
    { theme: 'sakura' },
    { scheme: 'light', scene: 'sakura', bg: '#FFFFFF', surfaceAlt: '#F8EEF2', brand: '#C23C78' },
  ],
  [
    'a scene at night',
    'light',
    { theme: 'ocean' },
    { scheme: 'dark', scene: 'ocean', bg: '#030A12', bubbleMine: '#0B7A74' },
  ],
  [
    'the stars keep the black surfaces',
    'light',
    { theme: 'stars' },
    { scheme: 'dark', scene: 'stars', bg: '#000000', surface: '#0E0F12', bubbleMine: '#3A2FA8' },
  ],
]

describe('palettes', () => {
  test.each(cases)('%s', (_, scheme, look, colors) => {
    // toMatchObject checks only the fields a row names, so a field missing from the row may hold
    // anything.
    expect(buildPalette(scheme, { ...DEFAULT_APPEARANCE, ...look })).toMatchObject(colors)
  })
})
