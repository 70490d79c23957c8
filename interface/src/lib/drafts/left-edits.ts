/*
 * Keeps one edit per chat whose page was left, under a key that names the account and the chat.
 * `storeLeftEdit` writes over an earlier one; `takeLeftEdit` hands it out and removes it.
 */
import { accountHere } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'
import { unsentArea } from './unsent-texts'

/**
 * begun.ts reads the same keys and splits them at `.edit.` to get the chat.
 */
const keyOf = (chatKey: string) => `${unsentArea(accountHere() ?? '')}edit.${chatKey}`

/** `message` has the words that it was to get when the page was left. */
export const storeLeftEdit = (chatKey: string, message: MessageView) =>
  storeSafely(keyOf(chatKey), JSON.stringify(message))

const isMessage = (value: unknown): value is MessageView =>
  isPlain(value) && typeof value.id === 'string' && typeof value.body === 'string'

/** It is there once. */
export function takeLeftEdit(chatKey: string): MessageView | undefined {
  const key = keyOf(chatKey)
  const message = storage.getJson<unknown>(key, null)
  // What is stored but no message is removed too, though the answer is then undefined.
  if (message !== null) storeSafely(key, null)
  return isMessage(message) ? message : undefined
}
