import { haptics } from '@/lib/haptics'
import { showToast } from '@/lib/toast'

type Hear = (text?: string) => void
const hearing = new Set<Hear>()

/** Hears of all that is copied in the page: the browser itself tells nothing of what `copyText` writes. */
export function onCopied(hear: Hear): () => void {
  const event = () => hear()
  const types = ['copy', 'cut'] as const
  for (const type of types) globalThis.document?.addEventListener(type, event)
  hearing.add(hear)
  return () => {
    for (const type of types) globalThis.document?.removeEventListener(type, event)
    hearing.delete(hear)
  }
}

/** False when the browser refuses, as it does without a press before. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    for (const hear of [...hearing]) hear(text)
    return true
  } catch {
    return false
  }
}

/** Copies what was pressed, and says so once it is there. */
export async function copyPressed(text: string, copied: string) {
  haptics.tap()
  if (await copyText(text)) showToast({ text: copied })
}
