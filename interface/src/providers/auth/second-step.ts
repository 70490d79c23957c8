import { backendClient } from '@/lib/backend/client'
import { runAuthOp } from './operations'

// The six digits of an authenticator app, which some changes want once a session from whoever has set one up.

/** What the session itself says: nobody is asked. */
export async function secondStepNeeded(): Promise<boolean> {
  try {
    const answer = await backendClient?.auth.mfa.getAuthenticatorAssuranceLevel()
    return answer?.data?.nextLevel === 'aal2' && answer.data.currentLevel !== 'aal2'
  } catch {
    return false
  }
}

/** Undefined: the person has no such app any more. */
export async function findFactor(): Promise<string | undefined> {
  const { data, error } = await backendClient!.auth.mfa.listFactors()
  if (error) throw error
  return data.totp[0]?.id
}

/** The answer is the refusal. Without one the session has passed the step. */
export const takeStep = async (factorId: string, code: string) =>
  (await runAuthOp(() => backendClient!.auth.mfa.challengeAndVerify({ factorId, code }))).error

export async function confirmSecondStep(code: string) {
  const factor = await findFactor()
  if (!factor) throw new Error('passkeys: второго фактора нет')
  const refusal = await takeStep(factor, code)
  if (refusal) throw refusal
}
