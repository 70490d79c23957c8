import { haptics } from '@/lib/haptics'
import { showToast } from '@/lib/toast'

/** False when the browser refuses, as it does without a press before. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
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
