/*
 * Waits for the full texts, then starts watching the desktop downloads for good: no way to stop is
 * returned.
 */
import { currentText } from '@/i18n/i18n'
import { loadAllTexts } from '@/i18n/start'
import { watchDesktopDownloads } from '@/lib/desktop-downloads'
import { untilLoaded } from '@/lib/late-code'

/** Tells in toasts how the desktop app's downloads go. */
export async function tellDownloads() {
  await untilLoaded(loadAllTexts)
  watchDesktopDownloads(() => {
    // Read at each call, so toasts follow the current language.
    const { chat } = currentText()
    return {
      downloading: chat.fileDownloading,
      downloaded: chat.fileDownloaded,
      failed: chat.fileDownloadFailed,
      reveal: chat.fileReveal,
    }
  })
}
