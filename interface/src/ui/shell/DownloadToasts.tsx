/*
 * Subscribes to the desktop downloads while mounted and renders nothing itself.
 */
import { useEffect, useEffectEvent } from 'react'
import { useStartI18n } from '@/i18n/start'
import { watchDesktopDownloads } from '@/lib/desktop-downloads'

/** Tells in toasts how the desktop app's downloads go. */
export function DownloadToasts() {
  const { chat } = useStartI18n().text
  const texts = useEffectEvent(() => ({
    downloading: chat.fileDownloading,
    downloaded: chat.fileDownloaded,
    failed: chat.fileDownloadFailed,
    reveal: chat.fileReveal,
  }))
  // Subscribes once; the effect event reads the latest texts at each call, so a change of language
  // needs no new subscription.
  useEffect(() => watchDesktopDownloads(() => texts()), [])
  return null
}
