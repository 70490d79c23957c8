import { isLocked } from '@/lib/lock/lock'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'

/** Who takes the files that are dropped on the page or pasted: the latest one. */
type Receiver = (files: File[], how: 'files' | 'besideText') => void

const receivers: Receiver[] = []

/** Whether files are held over the page. */
export const filesHover = createStore(false)

/** The answer ends it. */
export function receiveFiles(receiver: Receiver): () => void {
  receivers.push(receiver)
  return () => void receivers.splice(receivers.indexOf(receiver), 1)
}

const receiverNow = () => (isLocked() ? undefined : receivers.at(-1))

const HOVER_ENDS_MS = 250
let stopWaiting = () => {}

/** Browsers tell nobody when a drag leaves the window. */
function hover(on: boolean) {
  stopWaiting()
  filesHover.set(on)
  if (on) stopWaiting = later(HOVER_ENDS_MS, () => filesHover.set(false))
}

const hasFiles = (data: DataTransfer | null) => Boolean(data?.types.includes('Files'))

/** Folders are no files, though they come as such. */
function filesOf({ items, files }: DataTransfer): File[] {
  if (!items.length) return [...files]
  return [...items].flatMap(item => {
    const isFile = item.kind === 'file' && !item.webkitGetAsEntry?.()?.isDirectory
    return (isFile && item.getAsFile()) || []
  })
}

const isField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('textarea, input:not([type="file"])'))

/** A copied file brings its own name along as a text. */
function hasWords(data: DataTransfer, files: readonly File[]): boolean {
  const lines = data.getData('text/plain').trim().split(/\r?\n/).filter(Boolean)
  const isName = (line: string) =>
    files.some(({ name }) => line === name || line.endsWith(`/${name}`) || line.endsWith(`\\${name}`))
  return !lines.every(isName)
}

function paste(event: ClipboardEvent) {
  const data = event.clipboardData
  const files = data ? [...data.files] : []
  const receiver = receiverNow()
  if (!data || !files.length || !receiver) return
  const words = hasWords(data, files)
  if (words && isField(event.target)) return
  event.preventDefault()
  receiver(files, words ? 'besideText' : 'files')
}

// Once this is loaded: a file that nobody takes would open in the app's place.
globalThis.addEventListener?.('dragover', event => {
  if (!hasFiles(event.dataTransfer)) return
  event.preventDefault()
  const taken = receiverNow() !== undefined
  event.dataTransfer!.dropEffect = taken ? 'copy' : 'none'
  if (taken) hover(true)
})
globalThis.addEventListener?.('drop', event => {
  const data = event.dataTransfer
  if (!hasFiles(data)) return
  event.preventDefault()
  hover(false)
  const files = filesOf(data!)
  if (files.length) receiverNow()?.(files, 'files')
})
globalThis.addEventListener?.('paste', paste)
