/*
 * Loads a file for the viewer and keeps where that stands: loading, shown or failed. A new file or
 * a retry starts the effect again, and errors become texts through `failureOf`.
 */
import { useCallback, useEffect, useState } from 'react'
import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import { errorText } from '@/lib/errors/errors'
import type { Readable } from '@/lib/store'
import { whileOpened } from '@/lib/while-opened'
import type { HandedFile } from '../handed'
import { DownloadBroken } from './fetch-whole'
import { freeShown, loadFile, type ShownFile } from './shown-file'

type State =
  | { at: 'loading'; percent?: Readable<number> }
  | { at: 'shown'; shown: ShownFile }
  | { at: 'failed'; why: string; retry?: boolean }

/** What a file shows; `fail` for what turns out only when it is drawn. */
export function useShownFile(file: HandedFile | null) {
  const { fileView } = useI18n().text
  const [state, setState] = useState<State>({ at: 'loading' })
  const [run, setRun] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each run loads anew
  useEffect(() => {
    if (!file) return
    const { shown, percent } = loadFile(file)
    setState({ at: 'loading', percent })
    // What this returns is the effect's cleanup, so it runs before the next load and on
    // unmounting. `freeShown` goes along as the way to let go of a result.
    return whileOpened(
      shown,
      freeShown,
      next => setState({ at: 'shown', shown: next }),
      error => setState({ at: 'failed', ...failureOf(error) }),
    )
  }, [file, run])

  function failureOf(error: Error) {
    if (error instanceof DownloadBroken) {
      const { received, total } = error
      // Rounded down: 999 of 1000 bytes give 99, not 100. An unknown total of 0 stays 0 instead of
      // dividing by it, and the text without a percentage is used.
      const percent = total && Math.floor((100 * received) / total)
      return { why: received && total ? fill(fileView.brokenAt, { percent }) : fileView.broken, retry: true }
    }
    if (error.message === 'too_big') return { why: fileView.tooBig }
    if (error.message === 'no_pdf') return { why: fileView.pdfBlocked }
    return { why: errorText(error, fileView.loadFailed) }
  }

  return {
    state,
    // The file stays the same, so only the changed number makes the effect run again.
    retry: () => setRun(now => now + 1),
    fail: useCallback((why: string) => setState({ at: 'failed', why }), []),
  }
}
