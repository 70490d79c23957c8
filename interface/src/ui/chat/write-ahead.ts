import { readDraft, writeDraft } from '@/lib/drafts/texts'
import { worksWithoutFinger } from '@/lib/last-press'
import { later } from '@/lib/timers'
import { loadRoute } from '@/router/screens'

/** Between the code of a chat and its first picture. */
const DRAWN_MS = 2000

let end = () => {}

/** Whether the person was writing already. */
export function endWritingAhead(): boolean {
  const wrote = document.activeElement?.matches('[data-ahead]') ?? false
  end()
  return wrote
}

/** Until the chosen chat has its field, one that nobody sees takes what is typed, as the chat's draft. */
export function writeAhead(chatId: string, isListed = true) {
  const coming = loadRoute('chat/[id]')
  if ((isListed && !coming) || !worksWithoutFinger()) return
  end()
  const field = document.createElement('textarea')
  field.dataset.ahead = ''
  field.dataset.kept = ''
  field.style.cssText = 'position: fixed; top: 0; opacity: 0; pointer-events: none'
  field.value = readDraft(chatId)
  field.oninput = () => writeDraft(chatId, field.value)
  end = () => {
    // Going takes the focus away, which would end it once more.
    field.onblur = null
    field.remove()
  }
  field.onblur = end
  document.body.append(field)
  field.focus({ preventScroll: true })
  field.setSelectionRange(field.value.length, field.value.length)
  const own = end
  void Promise.resolve(coming).then(() => later(DRAWN_MS, own))
}
