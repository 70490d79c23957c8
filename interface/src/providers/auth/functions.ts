/*
 * Calls functions of the backend and sorts each outcome into data, a refusal or a lost answer,
 * which `callFunction` returns for its callers to judge. `refusalText` then turns a refusal into
 * words for the person, and `reauthError` picks out those that are about the access code. Errors
 * made by `coded` carry a `code`, so that callers can react without reading the text.
 */
import { currentText } from '@/i18n/i18n'
import type { BackendClient } from '@/lib/backend/client'
import { asText, isPlain, type Plain } from '@/lib/messenger/untrusted'

/** What a function of the backend said when it refused. */
export type FunctionRefusal = { status: number; code: string; message: string }

export type FunctionAnswer = {
  data?: Plain
  refusal?: FunctionRefusal
  /** There was no answer: the work may have been done or not. */
  lost?: unknown
}

export async function callFunction(db: BackendClient, name: string, body: object): Promise<FunctionAnswer> {
  const { data, error } = await db.functions.invoke<unknown>(name, { body })
  // For an HTTP error the client library puts the `Response` here; when the request itself failed
  // there is none.
  const response: unknown = error?.context
  if (error && !(response instanceof Response)) return { lost: response ?? error }
  // On an HTTP error `data` is empty, so the body is read from the response. A body that isn't
  // JSON gives null, and then an empty answer.
  const said = response instanceof Response ? await response.json().catch(() => null) : data
  const answer = isPlain(said) ? said : {}
  // An `error` field makes a refusal even of a successful reply; its status is then 0.
  if (!error && !answer.error) return { data: answer }
  const status = response instanceof Response ? response.status : 0
  // The function itself was never reached.
  if (status >= 502 && status <= 504 && !answer.error) return { lost: error }
  return { refusal: { status, code: asText(answer.code), message: asText(answer.error) } }
}

export const coded = (code: string, text: string) => Object.assign(new Error(text), { code })

export function refusalText(refusal: FunctionRefusal | undefined, fallback: string): string {
  const { auth, dbErrors } = currentText()
  const texts: Record<string, string> = {
    user_banned: dbErrors.banned,
    id_taken: auth.serverIdTaken,
    id_invalid: auth.serverIdInvalid,
    id_reserved: auth.serverIdReserved,
    password_length: auth.serverPasswordLength,
    name_length: auth.serverNameLength,
    create_failed: auth.serverCreateFailed,
    profile_failed: auth.serverProfileFailed,
    recovery_refused: auth.serverRecoveryRefused,
    recovery_failed: auth.serverRecoveryFailed,
    delete_failed: auth.serverDeleteFailed,
    bad_request: auth.serverBadRequest,
    too_many: auth.serverTooMany,
  }
  const { code = '', message = '' } = refusal ?? {}
  // The known text comes first, then the server's own message, then the fallback. `hasOwn` keeps a
  // code such as "toString" from finding what objects inherit.
  return (Object.hasOwn(texts, code) && texts[code]) || message || fallback
}

export const PASSWORD_NEEDED = 'password_needed'
export const PASSWORD_WRONG = 'password_wrong'
export const PASSWORD_LIMITED = 'password_limited'
/**
 * An undefined code becomes "", which isn't in the list.
 */
export const asksForPassword = (code: string | undefined) =>
  [PASSWORD_NEEDED, PASSWORD_WRONG, PASSWORD_LIMITED].includes(code ?? '')

const NEEDED =
  /^(password_required|password_needed|current_password_required|reauthentication_needed|reauth_required)$/
const WRONG =
  /^(password_wrong|wrong_password|password_invalid|invalid_password|current_password_invalid|invalid_credentials)$/

/** The server wants the access code, or another one; undefined: it refuses for another reason. */
export function reauthError({ status, code, message }: FunctionRefusal) {
  const { reauth, auth } = currentText()
  const needed = coded(PASSWORD_NEEDED, reauth.needed)
  const wrong = coded(PASSWORD_WRONG, reauth.wrong)
  if (NEEDED.test(code)) return needed
  if (WRONG.test(code)) return wrong
  // A 429 with another code, such as `over_request_rate_limit`, falls through to undefined, since
  // 429 isn't among the statuses below.
  if (status === 429 && /^too_many$|password/i.test(code)) return coded(PASSWORD_LIMITED, auth.serverTooMany)
  const said = `${code} ${message}`
  // For refusals without a known code the wording decides, and only with these statuses.
  if (![400, 401, 403].includes(status) || !/password|код доступа/i.test(said)) return undefined
  // A 403 saying "password required" asks for the code; "password mismatch" counts as a wrong one.
  return /required|needed|missing|нужен/i.test(said) ? needed : wrong
}
