import { archiveFromFile, archiveFromFolder, type ImportArchive } from './archive'
import type { ImportSource } from './records'

export const canPickFolder = true

const sourceOf = (file: File): ImportSource => ({
  size: file.size,
  read: async (offset, length) => new Uint8Array(await file.slice(offset, offset + length).arrayBuffer()),
})

/** Nothing when the person closed the chooser. */
function chooseFiles(prepare: (input: HTMLInputElement) => void): Promise<File[]> {
  if (typeof document === 'undefined') return Promise.resolve([])
  const input = document.createElement('input')
  input.type = 'file'
  input.hidden = true
  prepare(input)
  return new Promise(resolve => {
    const settle = () => {
      input.remove()
      resolve([...(input.files ?? [])])
    }
    input.addEventListener('change', settle, { once: true })
    input.addEventListener('cancel', settle, { once: true })
    document.body.append(input)
    input.click()
  })
}

export async function pickImportFile(): Promise<ImportArchive | null> {
  const [file] = await chooseFiles(input => {
    input.accept = '.zip,.json,.txt,application/zip,application/json,text/plain'
  })
  return file ? archiveFromFile(file.name, sourceOf(file)) : null
}

export async function pickImportFolder(): Promise<ImportArchive | null> {
  const files = await chooseFiles(input => {
    input.toggleAttribute('webkitdirectory', true)
    input.toggleAttribute('directory', true)
  })
  if (!files[0]) return null
  const name = files[0].webkitRelativePath.split('/')[0] || 'folder'
  return archiveFromFolder(
    name,
    files.map(file => ({ path: file.webkitRelativePath || file.name, source: sourceOf(file) })),
  )
}
