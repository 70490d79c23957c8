/*
 * Asks the backend whether a person's call journal is wanted, and uploads the collected lines when
 * a call is over.
 */
import type { BackendClient } from '@/lib/backend/client'
import { config } from '@/lib/config'
import { takeCallJournal } from './journal'

/**
 * Holds promises, not results, so callers that come while the first request runs share it. A
 * failure stays a no until the page is loaded anew.
 */
const answers = new Map<string, Promise<boolean>>()

/** Asked once for each person; whatever fails counts as no. */
export function callJournalWanted(db: BackendClient, userId: string): Promise<boolean> {
  const known = answers.get(userId)
  if (known) return known
  const answer = Promise.resolve(db.rpc('call_journal_wanted')).then(
    ({ data }) => data === true,
    () => false,
  )
  answers.set(userId, answer)
  return answer
}

export async function sendCallJournal(db: BackendClient, conversationId: string, callId: string | null) {
  // Taking empties the journal, so lines whose upload fails aren't sent again.
  const lines = takeCallJournal()
  if (!lines.length) return
  await db.rpc('call_journal_add', {
    p_conversation: conversationId || null,
    p_call: callId,
    p_platform: 'web',
    p_app: config.buildStamp,
    p_lines: lines,
  })
}
