import type { BackendClient } from '@/lib/backend/client'
import { answerOf } from './answer'

/** Settings that stand in a conversation's own row. */
export async function setColumns(db: BackendClient, conversationId: string, columns: object) {
  const changed = await answerOf(
    db.from('conversations').update(columns).eq('id', conversationId).select('id'),
  )
  // The server changes nothing for whoever lacks the right, and calls that no error.
  if (!changed.length) throw new Error('not_admin')
}
