import { useEffect, useEffectEvent } from 'react'
import { useI18n } from '@/i18n/i18n'
import { watchDesktopDownloads } from '@/lib/desktop-downloads'

/** Tells in toasts how the desktop app's downloads go. */
export function DownloadToasts() {
  const { chat } = useI18n().text
  const texts = useEffectEvent(() => ({
    downloading: chat.fileDownloading,
    downloaded: chat.fileDownloaded,
    failed: chat.fileDownloadFailed,
    reveal: chat.fileReveal,
  }))
  useEffect(() => watchDesktopDownloads(() => texts()), [])
  return null
}
