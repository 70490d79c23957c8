export type DialogChoice = { label: string; danger?: boolean; onPress?: () => void }

export type DialogRequest = {
  title: string
  copy: string
  choices: readonly DialogChoice[]
  /** Runs when the dialog closes without one of its choices. */
  onClose?: () => void
  /** Another dialog has taken its place: it is never answered. */
  onReplaced?: () => void
  /** Shown over the call's screen, where others wait, and while the app is locked. */
  ofCall?: boolean
}

/** Answers how the dialog is taken away, which runs nothing of it. */
type DialogHost = (request: DialogRequest) => () => void
let host: DialogHost | null = null

export function setDialogHost(next: DialogHost | null) {
  host = next
}

const lines = (...texts: string[]) => texts.filter(Boolean).join('\n\n')

// A dialog that another one replaces never answers: nothing may wait for it, so none of these is a promise. Whoever
// must know of it opens the dialog by `openDialog`.

/** Any dialog, as it is; the answer takes it away. */
export function openDialog(request: DialogRequest): () => void {
  if (host) return host(request)
  request.onClose?.()
  return () => {}
}

/** Tells something that the person only has to read. */
export function notice(title: string, copy = '', onClose?: () => void) {
  if (host) return void host({ title, copy, choices: [], onClose })
  globalThis.alert?.(lines(title, copy))
  onClose?.()
}

/** The cancel row has its own text; `_cancelLabel` is not shown. */
export function askConfirm(
  title: string,
  copy: string,
  confirm: DialogChoice,
  _cancelLabel?: string,
  onCancel?: () => void,
) {
  if (host) return void host({ title, copy, choices: [confirm], onClose: onCancel })
  if (globalThis.confirm?.(lines(title, copy))) confirm.onPress?.()
  else onCancel?.()
}

export function choose(title: string, copy: string, choices: readonly DialogChoice[], _cancelLabel?: string) {
  if (host) return void host({ title, copy, choices })
  const chosen = choices.find(({ label }) => globalThis.confirm?.(lines(title, copy, `${label}?`)))
  chosen?.onPress?.()
}
