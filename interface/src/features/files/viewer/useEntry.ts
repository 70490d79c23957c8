/*
 * Keeps the one archive entry that is open over the list. `open` first asks `closedBy` and shows a
 * notice if there is a reason against it; otherwise it unpacks the entry into state. Closing only
 * clears the state, and the effect's cleanup does the rest.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { stripBidi } from '@/lib/text/safety'
import { useCloseOnBack } from '@/router/back'
import { focusLatestStop } from '@/ui/kit/TabStop'
import { useAttempt } from '@/ui/kit/useAttempt'
import { closedBy, freeShown, openEntry, type ShownArchive, type ShownFile } from './shown-file'
import type { ZipIndexEntry } from './zip-entries'

type Entry = { name: string; shown: Exclude<ShownFile, ShownArchive> }

/** An entry of an archive, over its list. */
export function useEntry() {
  const texts = useI18n().text.fileView
  const { attempt } = useAttempt()
  const [entry, setEntry] = useState<Entry | null>(null)
  useEffect(() => {
    if (!entry) return
    // Runs with the old entry when it is closed, replaced or unmounted, so each blob address is
    // given back.
    return () => {
      freeShown(entry.shown)
      focusLatestStop()
    }
  }, [entry])
  const close = () => setEntry(null)
  useCloseOnBack(entry !== null, close)

  function open({ data }: ShownArchive, listed: ZipIndexEntry) {
    const name = stripBidi(listed.name)
    const closed = closedBy(listed)
    if (closed === 'encrypted') return notice(texts.encrypted, texts.encryptedCopy)
    if (closed) return notice(name, texts[closed])
    const show = () => {
      // If `openEntry` throws, the state stays as it was and `attempt` gets the error.
      setEntry({ name, shown: openEntry(data, listed) })
      // Page keys scroll the entry only once nothing beneath it has the focus.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    }
    void attempt(show, { title: name, otherwise: texts.loadFailed })
  }
  return { entry, open, close }
}
