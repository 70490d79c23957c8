import type { UiDictionary } from '@/i18n/dictionary'
import type { ChatPreview } from '@/lib/chat-import/export-reader'
import { pickImportFile, pickImportFolder } from '@/lib/chat-import/pick'
import { type ReaderAside, readAside } from '@/lib/chat-import/read-aside'
import type { ImportProgress, ImportRow } from '@/lib/chat-import/records'
import { runImport } from '@/lib/chat-import/run'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { onNetworkBack } from '@/lib/net-wake'
import { createStore } from '@/lib/store'

export type ImportStep =
  | { at: 'pick' }
  | { at: 'reading' }
  | { at: 'choose'; chats: { name: string; count: number }[] }
  | { at: 'preview'; preview: ChatPreview; me: string | null }
  /** Stopping: only the call that is on its way is still waited for. */
  | { at: 'running'; done: number; total: number; isStopping?: boolean }
  | { at: 'done'; progress: ImportProgress; stopped: boolean }
  | { at: 'error'; message: string; canResume: boolean }

/** What the screen was given last: a new name brings a new API object in the middle of a run. */
type Around = { api: MessengerApi; text: UiDictionary }

/** One person's import into one chat, from the file to the last message. */
export function createImport(conversationId: string, around: Around) {
  const step = createStore<ImportStep>({ at: 'pick' })
  let reader: ReaderAside | null = null
  let source: ChatPreview['source'] = 'telegram'
  let rows: ImportRow[] = []
  let isCancelled = false
  let isRunning = false
  let isOpen = false
  let stopWaiting = () => {}

  const go = (next: ImportStep) => {
    if (isOpen) step.set(next)
  }

  function fail(error: unknown, canResume: boolean) {
    const { failed } = flow.around.text.chatImport
    go({ at: 'error', message: errorText(error, failed) || failed, canResume })
    // As the message promises.
    if (isOpen && canResume && isNetworkError(error)) stopWaiting = onNetworkBack(() => flow.resume())
  }

  function show(preview: ChatPreview) {
    source = preview.source
    go({ at: 'preview', preview, me: preview.me })
  }

  async function pick(isFolder: boolean) {
    try {
      const picked = await (isFolder ? pickImportFolder : pickImportFile)()
      if (!picked || !isOpen) return
      reader?.close()
      reader = readAside(picked)
      go({ at: 'reading' })
      const opened = await reader.open()
      if (opened.kind === 'chat') show(opened.preview)
      else go({ at: 'choose', chats: opened.chats })
    } catch (error) {
      fail(error, false)
    }
  }

  async function choose(place: number) {
    try {
      go({ at: 'reading' })
      show(await reader!.choose(place))
    } catch (error) {
      fail(error, false)
    }
  }

  /** In pieces: all at once would hold the page up. */
  async function planRows(me: string | null): Promise<ImportRow[]> {
    const all: ImportRow[] = []
    const total = await reader!.plan(me, flow.around.text.chatImport.stub)
    while (all.length < total) for (const row of await reader!.rows(all.length)) all.push(row)
    return all
  }

  /** A report a frame is drawn; without frames the import goes on all the same. */
  let latest: ImportProgress | null = null
  function draw(progress: ImportProgress) {
    const isWaiting = latest !== null
    latest = progress
    if (isWaiting) return
    requestAnimationFrame(() => {
      const { done, total } = latest!
      latest = null
      if (step.get().at === 'running') go({ at: 'running', done, total, isStopping: isCancelled })
    })
  }

  async function run(prepare: () => Promise<ImportRow[]>, total: number) {
    stopWaiting()
    const stillMine = accountScope(flow.around.api)
    isCancelled = false
    isRunning = true
    go({ at: 'running', done: 0, total })
    try {
      rows = await prepare()
      const progress = await runImport({
        api: {
          importKnownKeys: (...asked) => flow.around.api.importKnownKeys(...asked),
          importMessages: (...asked) => flow.around.api.importMessages(...asked),
          importPhoto: (...asked) => flow.around.api.importPhoto(...asked),
        },
        conversationId,
        source,
        rows,
        readPhoto: path => reader!.photo(path),
        photoStub: flow.around.text.chatImport.photoStub,
        cancelled: () => isCancelled || !stillMine(),
        onProgress: draw,
      })
      if (isOpen) haptics.success()
      go({ at: 'done', progress, stopped: progress.cancelled === true })
    } catch (error) {
      fail(error, rows.length > 0)
    } finally {
      isRunning = false
      if (!isOpen) reader?.close()
    }
  }

  const flow = {
    step,
    around,
    pick,
    choose,
    /** Which author of the export the person is. */
    setMe(me: string) {
      const now = step.get()
      if (now.at === 'preview') go({ ...now, me })
    },
    start() {
      const now = step.get()
      if (now.at !== 'preview') return
      rows = []
      void run(() => planRows(now.me), now.preview.summary.count)
    },
    /** The same rows again: what is there already is passed over. */
    resume: () => void run(async () => rows, rows.length),
    cancel(): void {
      isCancelled = true
      const now = step.get()
      if (now.at === 'running') go({ ...now, isStopping: true })
    },
    another(): void {
      stopWaiting()
      reader?.close()
      go({ at: 'pick' })
    },
    /** While the screen is there; the answer ends a run after the call that is on its way. */
    enter() {
      isOpen = true
      return () => {
        isOpen = false
        isCancelled = true
        stopWaiting()
        if (!isRunning) reader?.close()
      }
    },
  }
  return flow
}

export type ImportFlow = ReturnType<typeof createImport>
