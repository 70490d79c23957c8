import { asText, isPlain } from '@/lib/messenger/untrusted'

// What a press on a notification's button tells. It comes from outside: nothing in it is taken for granted.

export type Fields = Record<string, unknown>

export const fieldsOf = (value: unknown): Fields => (isPlain(value) ? (value as Fields) : {})

/** Ids that may go into requests and keys. */
export const safeId = (value: unknown): string | null =>
  typeof value === 'string' && /^[A-Za-z0-9][\w-]{0,63}$/.test(value) ? value : null

/** Null: not from a notification of ours. */
export function readResponse(response: unknown) {
  const { actionIdentifier, userText, notification } = fieldsOf(response)
  const { date, request } = fieldsOf(notification)
  const { identifier, content } = fieldsOf(request)
  const { data } = fieldsOf(content)
  if (!isPlain(data)) return null
  const conversationId = safeId(fieldsOf(data).conversationId)
  if (!conversationId) return null
  return {
    action: asText(actionIdentifier),
    typed: asText(userText).trim(),
    date,
    identifier: asText(identifier),
    data: data as Fields,
    conversationId,
  }
}

export type Ledger<Entry> = {
  /** Keys, the newest last. */
  done: readonly string[]
  pending: { readonly [key: string]: Entry }
}

const DONE_MAX = 50

export function parseStored<Entry>(text: string | null | undefined): Ledger<Entry> {
  let stored: Fields = {}
  try {
    stored = fieldsOf(JSON.parse(text ?? ''))
  } catch {}
  const done = Array.isArray(stored.done) ? stored.done.filter(key => typeof key === 'string') : []
  const pending = Object.entries(fieldsOf(stored.pending)).filter(
    ([, entry]) => typeof fieldsOf(entry).conversationId === 'string',
  )
  return { done: done.slice(-DONE_MAX), pending: Object.fromEntries(pending) as Record<string, Entry> }
}

export const withPending = <Entry>({ done, pending }: Ledger<Entry>, key: string, entry: Entry) => ({
  done,
  pending: { ...pending, [key]: entry },
})

export function finish<Entry>({ done, pending }: Ledger<Entry>, key: string): Ledger<Entry> {
  const { [key]: _, ...rest } = pending
  return { done: [...done.filter(each => each !== key), key].slice(-DONE_MAX), pending: rest }
}

type Refusal = { code?: string } | null | undefined

/** The server has refused for good: trying again would change nothing. */
export const isCertainRefusal = (error: Refusal, status = 0) =>
  status >= 400 && status <= 499 && status !== 408 && Boolean(error?.code)
