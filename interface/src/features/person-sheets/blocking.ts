import type { UiDictionary } from '@/i18n/dictionary'
import { attempt } from '@/lib/attempt'
import { askConfirm } from '@/lib/dialogs'
import type { MessengerApi } from '@/lib/messenger/api'

/** Asks first; `done` runs when the person is blocked. */
export function askToBlock(
  api: MessengerApi,
  personId: string,
  { chat, common }: UiDictionary,
  done: () => void,
) {
  async function block() {
    const send = () => api.blockPerson(personId)
    if (await attempt(send, { title: common.error, otherwise: chat.blockFailed })) done()
  }
  const onPress = () => void block()
  askConfirm(chat.blockQuestion, chat.blockCopy, { label: chat.block, danger: true, onPress }, common.cancel)
}
