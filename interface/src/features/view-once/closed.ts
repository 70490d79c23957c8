import { CLOSED_ONCE_KEY } from '@/lib/accounts/areas'
import { serverNow } from '@/lib/server-time'
import { storage } from '@/lib/storage/storage'

/** So long the server gives out what is to go when it is closed. */
const LIVES_MS = 300_000

type Times = Record<string, number>

function times(): Times {
  const kept = Object.entries(storage.getJson<Times | null>(CLOSED_ONCE_KEY, null) ?? {})
  return Object.fromEntries(kept.filter(([, at]) => serverNow() - at < LIVES_MS))
}

/** The messages whose picture was looked at until it was closed. */
export const closedOnce = () => Object.keys(times())

export const noteClosed = (messageId: string) =>
  storage.setJson(CLOSED_ONCE_KEY, { ...times(), [messageId]: serverNow() })
