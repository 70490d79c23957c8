import { useCallback } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { useStore } from '@/lib/store'
import { chooseWallpaper, type Wallpaper, wallpaper } from '@/lib/wallpaper/wallpaper'

/** What lies behind the messages, the same everywhere. */
export function useWallpaper() {
  const { common } = useI18n().text
  const choose = useCallback(
    (next: Wallpaper) => {
      if (!chooseWallpaper(next)) notice(common.error, common.retry)
    },
    [common],
  )
  return { wallpaper: useStore(wallpaper), choose }
}
