/*
 * Gives the `wallpaper` route the settings feature's `WallpaperScreen` as its page.
 */
import { WallpaperScreen } from '@/features/settings/entry'

export default WallpaperScreen
