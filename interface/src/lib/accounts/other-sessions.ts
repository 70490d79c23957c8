import type { BackendClient } from '@/lib/backend/client'

/** Whether the backend is one without that function. */
export const functionMissing = (error: { code?: string } | null, status: number) =>
  error !== null && (error.code === 'PGRST202' || (status === 404 && !error.code))

/** Ends the account's sessions on all other devices; the answer is how many. */
export async function revokeOtherSessions(db: BackendClient, keepTokens?: string[] | null): Promise<number> {
  let answer = keepTokens && (await db.rpc('revoke_other_devices', { p_keep_tokens: keepTokens }))
  if (!answer || functionMissing(answer.error, answer.status)) answer = await db.rpc('revoke_other_devices')
  if (answer.error) throw answer.error
  return Number(answer.data ?? 0)
}
