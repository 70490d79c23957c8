export type Failure = { name?: string; status?: number; code?: string }

/** Whether the error proves that the keys are dead; a bad line proves nothing. */
export function keysRefused(error: unknown): boolean {
  const { name, status = 0, code } = (error ?? {}) as Failure
  if (name === 'AuthSessionMissingError') return true
  const refused = name === 'AuthApiError' && status >= 400 && status < 500
  return refused && status !== 408 && status !== 429 && code !== 'over_request_rate_limit'
}
