import { accountHere } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'
import { unsentArea } from './unsent-texts'

/** A message with the words that it was to get when the page was left. `isSent`: it may have them. */
export type LeftEdit = { message: MessageView; isSent: boolean }

const keyOf = (chatKey: string) => `${unsentArea(accountHere() ?? '')}edit.${chatKey}`

export const storeLeftEdit = (chatKey: string, edit: LeftEdit) =>
  storeSafely(keyOf(chatKey), JSON.stringify(edit))

const isEdit = (value: unknown): value is LeftEdit =>
  isPlain(value) && isPlain(value.message) && typeof value.message.body === 'string'

/** It is there once. */
export function takeLeftEdit(chatKey: string): LeftEdit | undefined {
  const key = keyOf(chatKey)
  const edit = storage.getJson<unknown>(key, null)
  if (edit !== null) storeSafely(key, null)
  return isEdit(edit) ? edit : undefined
}
