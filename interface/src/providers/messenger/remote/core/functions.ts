import { FunctionsFetchError } from '@supabase/supabase-js'
import { asText, isPlain } from '@/lib/messenger/untrusted'

/** The function wasn't reached. */
export const lostBefore = (error: unknown) => error instanceof FunctionsFetchError

/** With which word and status a function refused; neither when it never answered. */
export async function functionSaid(error: unknown): Promise<{ code: string; status: number }> {
  const response = (error as { context?: unknown } | null)?.context
  if (!(response instanceof Response)) return { code: '', status: 0 }
  const said = await response.json().catch(() => null)
  return { code: isPlain(said) ? asText(said.code) : '', status: response.status }
}
