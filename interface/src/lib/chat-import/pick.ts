export const canPickFolder = true

/** What was picked, as it can be handed to a worker. */
export type PickedExport = {
  name: string
  isFolder: boolean
  files: { path: string; file: File }[]
}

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

export async function pickImportFile(): Promise<PickedExport | null> {
  const [file] = await chooseFiles(input => {
    input.accept = '.zip,.json,.txt,application/zip,application/json,text/plain'
  })
  return file ? { name: file.name, isFolder: false, files: [{ path: file.name, file }] } : null
}

export async function pickImportFolder(): Promise<PickedExport | null> {
  const files = await chooseFiles(input => {
    input.toggleAttribute('webkitdirectory', true)
    input.toggleAttribute('directory', true)
  })
  if (!files[0]) return null
  return {
    name: files[0].webkitRelativePath.split('/')[0] || 'folder',
    isFolder: true,
    // A file forgets its path on the way to a worker.
    files: files.map(file => ({ path: file.webkitRelativePath || file.name, file })),
  }
}
