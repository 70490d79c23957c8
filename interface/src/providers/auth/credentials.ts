/*
 * Signs people in, makes accounts and carries out what only the holder of the access code may do,
 * on the backend or, where there is no client, for the demo person. A typed code goes through
 * `tryReadings`, which asks again with the next reading while the answer is "wrong". Password
 * sign-ins and the code change run inside `runAuthOp`, so that no check of the session starts
 * meanwhile. Refusals of the server become errors in the current language, while a lost answer is
 * kept apart from them: the work may have been done, and a sign-in then finds out.
 */
import { currentText } from '@/i18n/i18n'
import { readingsOf, withoutEdges } from '@/lib/accounts/new-password'
import { revokeOtherSessions } from '@/lib/accounts/other-sessions'
import { type BackendClient, backendClient, createSideClient } from '@/lib/backend/client'
import { readStoredSession, velmoIdToEmail } from '@/lib/backend/session'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { reportSignup } from '@/lib/native/signup-report'
import { ownPushTokens, reclaimPushTokens } from '@/lib/push/push'
import { serverNow } from '@/lib/server-time'
import { boundedWait } from '@/lib/timers'
import { resetLocalState } from '@/providers/messenger/local/core/saved-state'
import { leaveDeleted } from './accounts'
import { endAdding } from './adding'
import { signInDemo } from './demo'
import { callFunction, coded, type FunctionAnswer, reauthError, refusalText } from './functions'
import { runAuthOp } from './operations'
import { findFactor, secondStepNeeded, takeStep } from './second-step'
import { authState, personHere } from './state'

// A successful sign-in shows nothing by itself: the session that it stores brings the person.

export const SECOND_FACTOR_NEEDED = 'second_factor_needed'

type Failure = { code?: string; status?: number; name?: string; message: string }

const normaliseVelmoId = (text: string) => text.trim().toLowerCase().replace(/^@/, '')

/**
 * The message is matched as well, for an error that brings no such code.
 */
const isWrong = ({ code, message }: Failure) =>
  code === 'invalid_credentials' || /invalid login credentials/i.test(message)
const isHurried = ({ code, status }: Failure) => status === 429 || code === 'over_request_rate_limit'

/**
 * Tries the code in each of its readings until one isn't wrong, and answers what became of the last. None is tried on an
 * account that has come in between.
 */
async function tryReadings<T>(
  typed: string,
  ask: (password: string) => Promise<T>,
  isWrong: (answer: T) => boolean,
): Promise<T> {
  // Noted before the first request, since the person may change while an answer is awaited.
  const person = personHere()
  const [first, ...others] = readingsOf(typed)
  let answer = await ask(first!)
  // Anything but "wrong" ends the tries, a network failure or a rate limit too. With three
  // readings of which the second fits, two requests go out and the third reading is never sent.
  for (const password of others) if (isWrong(answer) && personHere() === person) answer = await ask(password)
  return answer
}

/**
 * Answers the failure instead of throwing it, so that the callers can tell a wrong code from other
 * trouble; null means signed in.
 */
const passwordSignIn = (db: BackendClient, velmoId: string, password: string): Promise<Failure | null> =>
  runAuthOp(async () => {
    const { error, data } = await db.auth.signInWithPassword({ email: velmoIdToEmail(velmoId), password })
    // Only a session ends the adding. After a failed try the account that was left stays
    // remembered.
    if (data.session) endAdding()
    return error
  })

const signInAsMeant = (db: BackendClient, velmoId: string, typed: string) =>
  tryReadings(
    typed,
    password => passwordSignIn(db, velmoId, password),
    error => error !== null && isWrong(error),
  )

export async function login(typedId: string, password: string) {
  const velmoId = normaliseVelmoId(typedId)
  // The demo doesn't look at the password, and makes the name from the ID: "ann" is shown as
  // "Ann".
  if (!backendClient) return signInDemo(velmoId, velmoId.charAt(0).toUpperCase() + velmoId.slice(1))
  const error = await signInAsMeant(backendClient, velmoId, password)
  if (!error) return
  const { auth, dbErrors } = currentText()
  if (isWrong(error)) throw new Error(auth.wrongCredentials)
  if (error.code === 'user_banned') throw new Error(dbErrors.banned)
  // Passed on as it is, so that the caller still sees a network failure and not a refused sign-in.
  if (isNetworkError(error)) throw error
  throw new Error(isHurried(error) ? auth.tooManyTries : `${auth.loginFailed}: ${errorText(error)}`)
}

/**
 * Two minutes: an account made 1 second ago counts as new, one made 30 minutes (1,800,000 ms) ago
 * doesn't.
 */
const JUST_MADE_MS = 120_000

/** That the ID was taken says little: a browser asks again by itself when an answer is lost. */
function isAccountNew(): boolean {
  // The creation time comes from the server's clock, so it is compared with the server's time and
  // a wrong device clock does no harm. Without a stored session the date is NaN, the comparison is
  // false and the account counts as not new.
  return serverNow() - Date.parse(readStoredSession()?.user.created_at ?? '') < JUST_MADE_MS
}

/** Makes an account, or signs in to one's own of before; the answer tells whether it is new. */
export async function register(typedId: string, typed: string, displayName: string): Promise<boolean> {
  const db = backendClient
  // A new account gets the code without blanks at its edges. `typed` is kept for the sign-in after
  // "ID taken", because an older account may have been stored with them.
  const password = withoutEdges(typed)
  const velmoId = normaliseVelmoId(typedId)
  if (!db) {
    await signInDemo(velmoId, displayName.trim())
    return true
  }
  const { refusal, lost } = await callFunction(db, 'register-id', { velmoId, password, displayName })
  const refused = () => new Error(refusalText(refusal, currentText().auth.createFailed))
  // A taken ID is the one refusal that goes on to the sign-in: the account may be the person's
  // own.
  if (refusal && refusal.code !== 'id_taken') throw refused()
  // Reported only when the server has confirmed the new account, not when the answer was lost.
  if (!refusal && !lost) reportSignup()
  // Only the answer may have been lost; a browser that then asks again by itself hears that the ID is taken.
  const error = await signInAsMeant(db, velmoId, refusal ? typed : password)
  // Asked even after "ID taken": if this very account was made within the last two minutes, it is
  // still reported as new.
  if (!error) return isAccountNew()
  // A sign-in that fails here means that the ID is somebody else's, so the person reads that it is
  // taken and not that the code is wrong. A network failure proves nothing of the kind and is
  // thrown itself.
  if (refusal && !isNetworkError(error)) throw refused()
  throw lost ?? error
}

/** For what the server does only for whoever knows the access code. */
async function confirmed(
  db: BackendClient,
  name: string,
  body: object,
  password: string | undefined,
): Promise<FunctionAnswer> {
  // An absent or empty code leaves the `password` field out of the body altogether.
  const ask = async (code: string | undefined) => {
    const answer = await callFunction(db, name, code ? { ...body, password: code } : body)
    const asksAgain = answer.refusal && reauthError(answer.refusal)
    return { ...answer, asksAgain }
  }
  const isWrong = ({ asksAgain }: Awaited<ReturnType<typeof ask>>) => asksAgain?.code === 'password_wrong'
  // Without a code there is one request, and the server decides whether it needs one. With a code,
  // each wrong reading costs a further request.
  const answer = await (password ? tryReadings(password, ask, isWrong) : ask(password))
  // These errors carry a code by which the caller can ask for the access code. Other refusals are
  // returned, for the caller to put into words.
  if (answer.asksAgain) throw answer.asksAgain
  if (answer.lost) throw answer.lost
  return answer
}

export async function deleteAccount(password?: string) {
  // Taken before the request, so that `leaveDeleted` gets the person who was here when the
  // deletion began.
  const person = personHere()
  if (backendClient) {
    const { refusal } = await confirmed(backendClient, 'delete-account', {}, password)
    const { deleteFailed } = currentText().settings
    // A 401 gets the general text, whatever the server wrote.
    if (refusal) throw new Error(refusal.status === 401 ? deleteFailed : refusalText(refusal, deleteFailed))
  } else resetLocalState()
  await leaveDeleted(person)
}

/** An empty phrase: the account has one, which nobody can be shown again. */
export type RecoveryIssue = { phrase: string; othersSignedOut: boolean }

export async function createRecoveryPhrase(regenerate = false, password?: string): Promise<RecoveryIssue> {
  const { recoveryUnavailable, recoveryFailed } = currentText().auth
  if (!backendClient) throw new Error(recoveryUnavailable)
  const { data, refusal } = await confirmed(backendClient, 'recovery-code', { regenerate }, password)
  if (data?.exists === true) return { phrase: '', othersSignedOut: false }
  // Covers both a refusal and an answer without a phrase; in the latter case `refusal` is
  // undefined and the fallback text is shown.
  if (typeof data?.phrase !== 'string') throw new Error(refusalText(refusal, recoveryFailed))
  const othersSignedOut = data.othersSignedOut === true
  // Not awaited: the phrase is handed over without waiting for the push tokens.
  if (othersSignedOut) void reclaimPushTokens()
  return { phrase: data.phrase, othersSignedOut }
}

export async function hasRecoveryPhrase(): Promise<boolean> {
  if (!backendClient) return false
  const { data, error } = await backendClient.rpc('has_recovery_phrase')
  // Thrown rather than answered with false, which would read as "there is no phrase yet".
  if (error) throw error
  return Boolean(data)
}

export async function recoverAccess(typedId: string, phrase: string, typed: string) {
  const password = withoutEdges(typed)
  const { auth } = currentText()
  const db = backendClient
  if (!db) throw new Error(auth.recoveryUnavailable)
  const velmoId = normaliseVelmoId(typedId)
  const { refusal, lost } = await callFunction(db, 'recover-access', { velmoId, phrase, password })
  if (refusal) throw new Error(refusalText(refusal, auth.recoveryRefused))
  // Without an answer the new code may count already.
  if (await passwordSignIn(db, velmoId, password)) throw lost ?? new Error(auth.wrongCredentials)
  // Goes on in the background after the sign-in. The tokens are read first because the revocation
  // needs to know which to keep, and the `catch` stands before the last step so that tokens are
  // reclaimed even if the revocation failed.
  void ownPushTokens()
    .then(kept => revokeOtherSessions(db, kept))
    .catch(() => {})
    .then(reclaimPushTokens)
}

type Verdict = 'ok' | 'wrong' | 'limited'

/** Tries the code beside the person's own session, which stays as it is. */
async function checkPassword(velmoId: string, password: string): Promise<Verdict> {
  const side = createSideClient()
  if (!side) return 'ok'
  const { data, error } = await side.auth.signInWithPassword({ email: velmoIdToEmail(velmoId), password })
  // The scope `local` ends just this side session; a wider one would sign the person out
  // elsewhere. Nobody waits for it.
  if (data.session) void boundedWait(side.auth.signOut({ scope: 'local' }))
  if (!error) return 'ok'
  if (isWrong(error)) return 'wrong'
  if (isHurried(error)) return 'limited'
  // A network failure, for one, is no verdict on the code.
  throw error
}

/** With the form of the code that was tried last. */
export type PasswordVerdict = { verdict: Verdict; password: string }

/**
 * Gives back the reading as well as the verdict, because `changePassword` must send the form that
 * the server accepted: a code typed with a no-break space may be right only with a plain one.
 */
const tryPassword = (velmoId: string, typed: string): Promise<PasswordVerdict> =>
  tryReadings(
    typed,
    async password => ({ verdict: await checkPassword(velmoId, password), password }),
    ({ verdict }) => verdict === 'wrong',
  )

export async function verifyPassword(password: string): Promise<PasswordVerdict> {
  const { profile } = authState.get()
  if (!backendClient) return { verdict: 'ok', password }
  // With nobody signed in the answer is "wrong" without any request.
  return profile ? tryPassword(profile.velmoId, password) : { verdict: 'wrong', password }
}

export const passwordNeedsCode = secondStepNeeded

async function passSecondStep(typedCode: string) {
  const texts = currentText().password
  // Codes are often written in groups: "123 456" becomes "123456".
  const code = typedCode.replace(/\s/g, '')
  // Thrown before any request; its code tells the caller to ask for the second factor.
  if (!code) throw coded(SECOND_FACTOR_NEEDED, texts.secondFactorNeeded)
  const factor = await findFactor()
  if (!factor) throw new Error(texts.failed)
  const refusal = await takeStep(factor, code)
  if (!refusal) return
  const { status = 0 } = refusal
  if (status === 429) throw new Error(texts.tooMany)
  // Of the refusals left, those from 400 to 499 count as a wrong code and let the person try
  // again. Others, also those without a status, which count as 0, are thrown as they came.
  throw status >= 400 && status < 500 ? coded(SECOND_FACTOR_NEEDED, texts.codeWrong) : refusal
}

/** What the person reads of a change that was refused; undefined: the failure speaks for itself. */
function changeRefusal(error: Failure): Error | undefined {
  const { password, auth } = currentText()
  // Stands outside the table because this error must carry a code.
  if (error.code === 'insufficient_aal') return coded(SECOND_FACTOR_NEEDED, password.secondFactorNeeded)
  const texts: Record<string, string> = {
    same_password: password.errorSame,
    current_password_invalid: password.currentWrong,
    current_password_required: password.failed,
    weak_password: password.weak,
    reauthentication_needed: password.reauth,
    reauthentication_not_valid: password.reauth,
    session_not_found: auth.accountExpired,
  }
  // A known code wins over the status: a 429 with `weak_password` would still be told as a weak
  // password.
  const text =
    texts[error.code ?? ''] ??
    (isHurried(error) ? password.tooMany : undefined) ??
    (error.name === 'AuthSessionMissingError' ? auth.accountExpired : undefined)
  return text === undefined ? undefined : new Error(text)
}

export async function changePassword(typed: string, next: string, secondFactor = '') {
  const db = backendClient
  if (!db) return
  const texts = currentText().password
  const { profile } = authState.get()
  if (!profile) throw new Error(texts.failed)
  const person = personHere()
  /** Or it would be another account's code. */
  const needPerson = () => {
    if (personHere() !== person) throw new Error(texts.failed)
  }
  // Checked beside the session before anything changes; `current` is the reading that was tried
  // last.
  const { verdict, password: current } = await tryPassword(profile.velmoId, typed)
  if (verdict === 'wrong') throw new Error(texts.currentWrong)
  if (verdict === 'limited') throw new Error(texts.tooMany)
  needPerson()
  // Must come before the update, which the server can refuse with `insufficient_aal`.
  if (await passwordNeedsCode()) await passSecondStep(secondFactor)
  const { error } = await runAuthOp(async () => {
    // Asked once more, as `runAuthOp` may first wait for a running check and the person may change
    // meanwhile.
    needPerson()
    return db.auth.updateUser({ password: next, current_password: current })
  })
  if (!error) return
  const refusal = changeRefusal(error)
  if (refusal) throw refusal
  // Only the answer may have been lost.
  const went = isNetworkError(error) && (await checkPassword(profile.velmoId, next).catch(() => 'wrong'))
  // After a network failure the new code itself is tried: if it signs in, the change went through.
  // A check that fails or is limited proves nothing, so the first error is thrown.
  if (went !== 'ok') throw error
}
