import type { SecretChat, SecretChatRow, SecretEntry } from './records'
import { isRequest } from './syncing'

const timeOf = (entry: SecretEntry) =>
  entry.kind === 'here' ? (entry.chat.lastAt ?? entry.chat.createdAt) : Date.parse(entry.row.created_at) || 0

/** What the chat list shows, newest first: the chats of this device, requests, and what lives on other devices. */
export function entriesOf(
  chats: ReadonlyMap<string, SecretChat>,
  rows: readonly SecretChatRow[],
  me: string,
): SecretEntry[] {
  const here = [...chats.values()].map(chat => ({ id: chat.id, kind: 'here' as const, chat }))
  const others = rows
    .filter(({ id, state }) => state !== 'closed' && !chats.has(id))
    .map(row => {
      const asksMe = isRequest(row) && row.peer === me
      return { id: row.id, kind: asksMe ? ('request' as const) : ('elsewhere' as const), row }
    })
  return [...here, ...others].sort((one, other) => timeOf(other) - timeOf(one))
}
