/*
 * Saves the file on show, from the bytes already downloaded if there are some, otherwise through a
 * link. The name is checked for danger before the work starts.
 */
import { useI18n } from '@/i18n/i18n'
import { liveFileUrl } from '@/lib/backend/files'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { useAttempt } from '@/ui/kit/useAttempt'
import type { HandedFile } from '../handed'
import { checkLink, openFile, saveBlob } from '../saving'
import { unlessDangerous } from '../warning'
import { downloadedBytes } from './downloads'

/** The desktop shell saves by itself, from the address. */
async function saveShownFile({ url, name, mime }: HandedFile) {
  const bytes = isDesktopApp() ? undefined : downloadedBytes(url)
  if (bytes) return saveBlob(new Blob([bytes], { type: mime || 'application/octet-stream' }), name)
  // If no fresh address can be had, the present one is tried, and `checkLink` runs before it is
  // opened.
  const link = (await liveFileUrl(url).catch(() => null)) ?? url
  await checkLink(link)
  openFile(link, name)
}

export function useSave(file: HandedFile | null) {
  const { text } = useI18n()
  const { attempt } = useAttempt()
  const failure = { title: text.chat.fileOpenFailed, otherwise: text.common.retry, mark: 'save' }
  return () => {
    if (!file) return
    const work = () =>
      saveShownFile(file).catch(error => {
        // A cancelled save counts as done; other errors go on to `attempt`.
        if (!/cancel/i.test(String(error))) throw error
      })
    unlessDangerous(file.name, text, () => void attempt(work, failure))
  }
}
