/** An answer that says no; `body` is in the form that its area's callers read. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: Record<string, unknown>,
  ) {
    super(String(body.message ?? body.code))
  }
}

/** Refusals of tables, functions and whatever else stands behind a person's token. */
export const refuse = (status: number, code: string, message: string, details: string | null = null) =>
  new Refusal(status, { code, message, details, hint: null })

/** What functions refuse. Codes that the interface doesn't know are shown through `error`. */
export const refused = (code: string, status = 400) => new Refusal(status, { code, error: code })

/** What the accounts service refuses, in a form of its own. */
export const denied = (status: number, error_code: string, msg: string) =>
  new Refusal(status, { code: status, error_code, msg })

export const hurried = () => denied(429, 'over_request_rate_limit', 'over_request_rate_limit')

export const banned = () => denied(403, 'user_banned', 'user_banned')

export const noSession = () =>
  denied(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')

// 42501 would send the client through all its poorer selects.
export const notSignedIn = () => refuse(401, 'PGRST301', 'Authentication required')

export type SqlError = Error & { code: string; detail?: string; constraint?: string }
export const isSqlError = (error: unknown): error is SqlError =>
  error instanceof Error && /^[0-9A-Z]{5}$/.test((error as SqlError).code ?? '')

/** The code with which a request of an ended session is refused. */
export const sessionEnded = '28000'

// 57014: took too long, or was ended.
const statuses: Record<string, number> = {
  '23505': 409,
  '23503': 409,
  '42501': 403,
  '54000': 413,
  '57014': 504,
}

/** What the database refused, as the client knows it. */
export function sqlRefusal(error: SqlError): Refusal {
  if (error.code === sessionEnded) return refuse(401, 'PGRST301', error.message)
  // The failing row holds columns that are the server's.
  const details = ['23502', '23514'].includes(error.code) ? null : error.detail || null
  return refuse(statuses[error.code] ?? 400, error.code, error.message, details)
}
