// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { blurPixels } from './photo'
import type { Wallpaper } from './wallpaper'

const KEY = 'velmo.wallpaper'
const uri = 'data:image/jpeg;base64,AAAA'

// The module reads storage while it is being imported, so each test needs a fresh copy, loaded
// after the stored text has been set.
beforeEach(() => {
  localStorage.clear()
  vi.resetModules()
})

it.each<[Wallpaper['kind'], string, Partial<Wallpaper>]>([
  ['preset', 'dusk', { preset: expect.objectContaining({ id: 'dusk', dark: true }) }],
  ['photo', `photo:${uri}`, { uri }],
  ['photo', `photo-blur:${uri}`, { uri, blur: true }],
])('a %s is stored as "%s", and is there at the next start', async (kind, text, rest) => {
  localStorage.setItem(KEY, text)
  const { wallpaper, chooseWallpaper } = await import('./wallpaper')
  const kept = wallpaper.get()
  expect(kept).toEqual({ kind, ...rest })
  expect(chooseWallpaper({ kind: 'default' })).toBe(true)
  // The default is stored as no entry at all, so choosing it has to remove the key.
  expect(localStorage.getItem(KEY)).toBeNull()
  chooseWallpaper(kept)
  expect(localStorage.getItem(KEY)).toBe(text)
})

it('shows the theme for a text it does not know, and keeps it when a photo finds no room', async () => {
  localStorage.setItem(KEY, 'lava')
  const { wallpaper, chooseWallpaper } = await import('./wallpaper')
  expect(wallpaper.get()).toEqual({ kind: 'default' })
  // Stands for a full storage: the choice must report false and leave the shown wallpaper
  // untouched.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(chooseWallpaper({ kind: 'photo', uri })).toBe(false)
  expect(wallpaper.get()).toEqual({ kind: 'default' })
})

// With radius 1 the third red is (0 + 0 + 210) / 3 = 70, and the last is (210 + 0 + 0) / 3 = 70
// because the edge pixel counts twice. Green and blue are uniform and stay the same, and alpha is
// not touched.
it('blurs to the mean of the pixels around, with the edges held', () => {
  const row = [0, 0, 0, 210, 0].flatMap(red => [red, 50, 0, 128])
  const pixels = { data: new Uint8ClampedArray(row), width: 5, height: 1 }
  blurPixels(pixels, 1, 1)
  expect([...pixels.data]).toEqual([0, 0, 70, 70, 70].flatMap(red => [red, 50, 0, 128]))
})
