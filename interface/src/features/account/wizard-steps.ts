/*
 * Describes the wizard as data: the order of steps in each mode, how to move between them and when
 * the input of a step will do. These are pure functions; the current step and the typed text live
 * with the caller.
 */
import { PASSWORD_MIN } from '@/lib/accounts/new-password'
import { isPersonName } from '@/lib/accounts/person-name'

export type WizardMode = 'register' | 'login'
export type WizardStep = 'intro' | 'id' | 'password' | 'name'

/**
 * `intro` is in neither list. `indexOf` gives -1 for it, so the step after it is index 0, `id`.
 */
export const steps: Record<WizardMode, readonly WizardStep[]> = {
  register: ['id', 'password', 'name'],
  login: ['id', 'password'],
}

/** Null after the last one. */
export const stepAfter = (mode: WizardMode, step: WizardStep): WizardStep | null =>
  steps[mode][steps[mode].indexOf(step) + 1] ?? null

/**
 * For `password` this gives `id`; for `id` the index becomes -1 and the fallback is `intro`.
 */
export const stepBefore = (mode: WizardMode, step: WizardStep): WizardStep =>
  steps[mode][steps[mode].indexOf(step) - 1] ?? 'intro'

/**
 * A letter and 3 to 19 more characters: 4 to 20 in all.
 */
const HANDLE_RULE = /^[a-z][a-z0-9_]{3,19}$/

export const plainId = (text: string) => text.trim().toLowerCase().replace(/^@/, '')
export const isVelmoId = (text: string) => HANDLE_RULE.test(plainId(text))

export type Typed = { id: string; password: string; name: string }

/** Whether what was typed at a step will do. */
export const isGood: Record<keyof Typed, (typed: Typed) => boolean> = {
  id: ({ id }) => isVelmoId(id),
  password: ({ password }) => password.length >= PASSWORD_MIN,
  name: ({ name }) => isPersonName(name),
}
