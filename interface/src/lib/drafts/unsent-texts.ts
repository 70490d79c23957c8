import { accountHere } from '@/lib/messenger/account-scope'
import { passTime } from '@/lib/messenger/clock'
import { compareMessages } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { isPlain } from '@/lib/messenger/untrusted'
import { pageKeys, storage } from '@/lib/storage/storage'
import { forgetLastWrites, restored, storeSafely } from './last-writes'
import { forgetAllUnsentMedia } from './media-copies'

const PREFIX = 'velmo.unsent.'

/** A text that the server doesn't have yet. Sent again under the same client id, it is there once. */
export type UnsentText = { chatKey: string; clientId: string; message: MessageView }

// Each lies under its account's name and a key of its own: neither another account nor another tab writes over it.
export const unsentArea = (accountId: string) => `${PREFIX}${accountId}.`
const keyOf = (draftId: string) => `${unsentArea(accountHere() ?? '')}${draftId}`

/** Stored here: when it is gone nevertheless, another tab has sent it or given it up. */
const stored = new Set<string>()

export function storeUnsentText(text: UnsentText) {
  const key = keyOf(text.message.id)
  storeSafely(key, JSON.stringify(text))
  if (storage.get(key)) stored.add(key)
}

export function moveUnsentText(draftId: string, chatKey: string) {
  const key = keyOf(draftId)
  const text = stored.has(key) && storage.getJson<unknown>(key, null)
  if (isText(text)) storeSafely(key, JSON.stringify({ ...text, chatKey }))
}

export function forgetUnsentText(draftId: string) {
  const key = keyOf(draftId)
  if (stored.delete(key)) storeSafely(key, null)
}

export const isUnsentTextGone = (draftId: string) => {
  const key = keyOf(draftId)
  return stored.has(key) && !storage.get(key)
}

const isText = (value: unknown): value is UnsentText =>
  isPlain(value) &&
  typeof value.chatKey === 'string' &&
  typeof value.clientId === 'string' &&
  isPlain(value.message)

/** Those of the account that is here, in the order typed. */
export function readUnsentTexts(): UnsentText[] {
  const area = keyOf('')
  const texts = (pageKeys() ?? []).flatMap(key => {
    const text = key.startsWith(area) && storage.getJson<unknown>(key, null)
    if (!isText(text)) return []
    stored.add(key)
    return text
  })
  for (const { message } of texts) passTime(Date.parse(message.createdAt) || 0)
  return texts.sort((a, b) => compareMessages(a.message, b.message))
}

/** Runs when texts that the browser had not written to the disk are back. */
export function onUnsentTextsRestored(run: () => void) {
  void restored.then(changed => {
    if (changed) run()
  })
}

/** Texts and media alike, with the copies of last words; for a sign-out. */
export function forgetAllUnsent(accountId = accountHere()) {
  void forgetAllUnsentMedia(accountId)
  forgetLastWrites(accountId ?? '')
  const area = unsentArea(accountId ?? '')
  for (const key of pageKeys() ?? []) if (key.startsWith(area)) storage.remove(key)
}
