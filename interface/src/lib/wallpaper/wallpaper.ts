import { onStoredElsewhere, storage } from '@/lib/storage/storage'
import { createStore, type Readable } from '@/lib/store'

export type WallpaperPreset = {
  id: string
  /** From top to bottom. */
  colors: readonly [string, string]
  dark: boolean
}

export type Wallpaper =
  /** The theme's own picture. */
  | { kind: 'default' }
  | { kind: 'preset'; preset: WallpaperPreset }
  /** `uri` holds the whole picture; with `blur` it is the blurred one. */
  | { kind: 'photo'; uri: string; blur?: boolean }

export const WALLPAPERS: readonly WallpaperPreset[] = [
  { id: 'sky', colors: ['#DCEBFF', '#F4F7FD'], dark: false },
  { id: 'mint', colors: ['#D8F5EC', '#F2FBF8'], dark: false },
  { id: 'sand', colors: ['#FBEEDC', '#FDF8F1'], dark: false },
  { id: 'rose', colors: ['#F8E4EC', '#FDF4F8'], dark: false },
  { id: 'dusk', colors: ['#2A3457', '#141A2E'], dark: true },
  { id: 'ink', colors: ['#1B2432', '#0B0F17'], dark: true },
]

const KEY = 'velmo.wallpaper'
const PHOTO = 'photo:'
const BLURRED = 'photo-blur:'

function readWallpaper(text: string | null): Wallpaper {
  if (text?.startsWith(BLURRED)) return { kind: 'photo', uri: text.slice(BLURRED.length), blur: true }
  if (text?.startsWith(PHOTO)) return { kind: 'photo', uri: text.slice(PHOTO.length) }
  const preset = WALLPAPERS.find(({ id }) => id === text)
  return preset ? { kind: 'preset', preset } : { kind: 'default' }
}

function textOf(wallpaper: Wallpaper): string {
  if (wallpaper.kind === 'preset') return wallpaper.preset.id
  return wallpaper.kind === 'photo' ? `${wallpaper.blur ? BLURRED : PHOTO}${wallpaper.uri}` : ''
}

const chosen = createStore(readWallpaper(storage.get(KEY)))
onStoredElsewhere(KEY, () => chosen.set(readWallpaper(storage.get(KEY))))

/** What lies behind the messages of every chat. */
export const wallpaper: Readable<Wallpaper> = chosen

/** False: a large photo found no room, and the wallpaper stays as it was. */
export function chooseWallpaper(next: Wallpaper): boolean {
  const text = textOf(next)
  if (text && !storage.set(KEY, text)) return false
  if (!text) storage.remove(KEY)
  chosen.set(next)
  return true
}

/** A preset is the device's look, but a photo was one person's. */
export function dropOwnPhoto() {
  if (chosen.get().kind === 'photo') chooseWallpaper({ kind: 'default' })
}
