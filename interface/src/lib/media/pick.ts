type Wish = {
  /** As an input takes it: "image/*,video/*". */
  accept?: string
  multiple?: boolean
  /** Opens the camera, on devices whose browser has one to open. */
  capture?: 'user' | 'environment'
}

/** Kept, since browsers forget an input that nobody holds while its dialog is open. */
let open: { input: HTMLInputElement; end(): void } | null = null

/** The browser's own dialog for files. Null: nothing was picked. */
export function pickFiles({ accept = '', multiple = false, capture }: Wish = {}): Promise<File[] | null> {
  open?.end()
  return new Promise(done => {
    const input = document.createElement('input')
    const end = () => {
      if (open?.input === input) open = null
      done(input.files?.length ? [...input.files] : null)
    }
    Object.assign(input, { type: 'file', accept, multiple })
    if (capture) input.setAttribute('capture', capture)
    input.addEventListener('change', end)
    input.addEventListener('cancel', end)
    open = { input, end }
    input.click()
  })
}

export const pickMedia = () => pickFiles({ accept: 'image/*,video/*', multiple: true })

/** False: the file was deleted, moved or changed since. */
export const isReadable = (file: Blob) =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    )
