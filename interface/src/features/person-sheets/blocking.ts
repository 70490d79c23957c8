import type { UiDictionary } from '@/i18n/dictionary'
import { attempt } from '@/lib/attempt'
import { askConfirm } from '@/lib/dialogs'
import { createEmitter } from '@/lib/emitter'
import type { MessengerApi } from '@/lib/messenger/api'

/** Somebody was blocked here, or no longer is. */
export const blockings = createEmitter<{ personId: string; blocked: boolean }>()

/** Asks first; `done` runs when the person is blocked. */
export function askToBlock(
  api: MessengerApi,
  personId: string,
  { chat, common }: UiDictionary,
  done: () => void,
) {
  async function block() {
    const send = () => api.blockPerson(personId)
    if (!(await attempt(send, { title: common.error, otherwise: chat.blockFailed }))) return
    blockings.emit({ personId, blocked: true })
    done()
  }
  const onPress = () => void block()
  askConfirm(chat.blockQuestion, chat.blockCopy, { label: chat.block, danger: true, onPress }, common.cancel)
}
