import { useCallback } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { useStore } from '@/lib/store'
import { chooseWallpaper, type Wallpaper, wallpaper } from '@/lib/wallpaper/wallpaper'

/** What lies behind the messages, the same everywhere. `choose` answers whether it was kept, and tells why not. */
export function useWallpaper() {
  const { space } = useI18n().text
  const choose = useCallback(
    (next: Wallpaper): boolean => {
      const kept = chooseWallpaper(next)
      if (!kept) notice(space.saveFailed, space.saveFailedCopy)
      return kept
    },
    [space],
  )
  return { wallpaper: useStore(wallpaper), choose }
}
