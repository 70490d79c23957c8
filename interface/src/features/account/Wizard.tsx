/*
 * Leads from an intro through one page per field to a new account or a sign-in. `typed` is kept
 * here across the pages, `go` moves between them, and `next` calls `submit` when no page follows.
 * Whether the form is open at all is held outside this component, so the page shown comes from
 * that flag together with `reached`. Password and passkey sign-in share the error line and block
 * each other while one is running.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { cancelAddAccount } from '@/providers/auth/accounts'
import { useAuth } from '@/providers/auth/auth'
import { login, register } from '@/providers/auth/credentials'
import { personShown } from '@/providers/auth/state'
import { useEscapeSteps } from '@/router/back'
import { catchBack, router, useFocused } from '@/router/router'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { Notice } from '@/ui/kit/Notice'
import { Pressable } from '@/ui/kit/Pressable'
import { useGround } from '@/ui/kit/use-ground'
import { AccountForm } from './AccountForm'
import { Intro } from './Intro'
import { offerPasskeyAfterPassword } from './passkeys/offer'
import { PasskeyLink, usePasskeySignIn } from './passkeys/PasskeySignIn'
import { useTyping } from './use-typing'
import css from './Wizard.module.css'
import { StepField, StepFoot } from './WizardPages'
import { leaveForm, openForm, useFormOpen } from './wizard-form'
import {
  isGood,
  plainId,
  stepAfter,
  stepBefore,
  steps,
  type Typed,
  type WizardMode,
  type WizardStep,
} from './wizard-steps'

/** The door of the interface: makes an account or signs in to one. No step asks the server before the last one. */
export function Wizard() {
  const { text, fill } = useI18n()
  const { addingFrom } = useAuth()
  const [mode, setMode] = useState<WizardMode>('register')
  const [reached, setStep] = useState<WizardStep>('intro')
  // With the form closed this is 'intro', whatever `reached` says. That is why `go('intro')`
  // merely closes the form and leaves `reached` as it was.
  const step = useFormOpen() ? reached : 'intro'
  const [typed, setTyped] = useState<Typed>({ id: '', password: '', name: '' })
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const page = useRef<HTMLDivElement>(null)
  useGround(page)
  useTyping(step !== 'intro')
  const passkey = usePasskeySignIn(setError)

  // `road` defaults to the current mode; only the intro passes another one. `go('id', 'login')`
  // sets mode and page in the same turn as it opens the form, so no page of the other mode shows
  // in between.
  const go = (next: WizardStep, road = mode) => {
    haptics.tap()
    setError('')
    passkey.clearNote()
    if (next === 'intro') return leaveForm()
    setMode(road)
    setStep(next)
    if (step === 'intro') openForm()
  }
  const put = (next: Typed) => {
    setError('')
    setTyped(next)
  }
  // Returns true even while busy: the press then counts as handled, but the page stays until the
  // request is over.
  const back = () => {
    if (!busy) go(stepBefore(mode, step))
    return true
  }
  useEscapeSteps([back], step !== 'intro', page)
  const focused = useFocused()
  /** The browser's Back leaves the form only at its first page. */
  const stepBack = useEffectEvent(() => {
    // False leaves the press to the browser. While a request runs, even the first page goes on to
    // `back`, which swallows the press, so the form isn't left halfway through.
    if (!focused || step === 'intro' || (!busy && stepBefore(mode, step) === 'intro')) return false
    return back()
  })
  // Registered once for the life of the component. The effect event still reads the latest `step`,
  // `mode` and `busy`, which a plain closure from the first render would not.
  useEffect(() => catchBack(() => stepBack()), [])
  // Or whoever is signed in would find a Back without effect.
  useEffect(() => leaveForm, [])

  // Back as well as forward, and after a refusal.
  const began = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step and each refusal brings the focus anew
  useEffect(() => {
    // The first run is skipped, so that opening the interface doesn't pull the focus into a field.
    // During a request the fields aren't editable; the effect runs again when `busy` falls.
    if (began.current && !busy)
      page.current
        ?.querySelector<HTMLElement>('[data-step] input:not([tabindex="-1"]), [data-step] button')
        ?.focus()
    began.current = true
  }, [step, error, busy])

  async function submit() {
    // A passkey sign-in under way blocks this too, so that two sign-ins don't run side by side.
    if (busy || passkey.busy) return
    setBusy(true)
    setError('')
    try {
      if (mode === 'register') {
        const isNew = await register(typed.id, typed.password, typed.name)
        // In the same turn, so that no link that waits for the person gets ahead of it. The demo has no words.
        leaveForm()
        if (backendClient) router.push({ pathname: '/recovery', params: isNew ? { new: '1' } : {} })
      } else {
        await login(typed.id, typed.password)
        // Not awaited, and its failure is dropped: the sign-in is complete without the offer.
        void offerPasskeyAfterPassword().catch(() => {})
      }
      // The credentials were accepted by now, but the person may still not have arrived; that is
      // told as a network failure and not as a refusal.
      if (!(await personShown())) setError(text.dbErrors.network_failed)
    } catch (refusal) {
      setError(errorText(refusal, text.auth.genericError))
      // Back to the page to correct: the id for a new account, the password for a sign-in.
      // `setStep` is used because `go` would clear the error that was just set.
      setStep(mode === 'register' ? 'id' : 'password')
    }
    setBusy(false)
  }

  const next = () => {
    // The test for 'intro' also narrows the type, since `isGood` is looked up by field. The form
    // can submit a page whose button is disabled, so the input is checked here as well.
    if (step === 'intro' || !isGood[step](typed)) return
    const following = stepAfter(mode, step)
    if (following) go(following)
    else void submit()
  }

  // Shown in two places, on the intro and on the id page of a sign-in.
  const passkeyLink = (
    <PasskeyLink busy={passkey.busy} disabled={busy} onPress={() => void passkey.signIn()} />
  )
  // An error takes precedence over the passkey note. The alert element stays in the page even when
  // empty, because screen readers announce changes inside a live region more reliably than a
  // region that appears together with its text.
  const said = (
    <div role="alert">
      {error ? (
        <p className={css.error}>
          <Icon name="alert-circle" size={18} />
          {error}
        </p>
      ) : (
        passkey.note && <Notice icon="key-outline">{passkey.note}</Notice>
      )}
    </div>
  )
  // `key={step}` builds the form anew for each page, so local state such as a revealed password
  // doesn't carry over to the next one.
  return (
    <main className={css.wizard} ref={page} tabIndex={-1}>
      <Backdrop />
      <header className={css.bar}>
        {step !== 'intro' && (
          <>
            <IconButton icon="arrow-back" tone="ghost" accessibilityLabel={text.chat.back} onPress={back} />
            <span className={css.dots} aria-hidden>
              {steps[mode].map(each => (
                <i key={each} data-here={each === step || undefined} />
              ))}
            </span>
          </>
        )}
        {addingFrom !== null && (
          <Pressable className={css.cancel} disabled={busy} onPress={cancelAddAccount}>
            {fill(text.auth.accountAddCancel, { id: addingFrom })}
          </Pressable>
        )}
      </header>
      {step === 'intro' ? (
        <Intro
          said={said}
          passkeyLink={passkeyLink}
          onStart={() => go('id', 'register')}
          onSignIn={() => go('id', 'login')}
        />
      ) : (
        <AccountForm
          key={step}
          className={css.step}
          velmoId={step === 'id' ? undefined : plainId(typed.id)}
          onSubmit={next}
        >
          {press => (
            <>
              <StepField mode={mode} step={step} typed={typed} busy={busy} onType={put} />
              {said}
              <StepFoot
                mode={mode}
                step={step}
                ready={isGood[step](typed) && !passkey.busy}
                busy={busy}
                onPress={press}
              />
              {mode === 'login' && step === 'id' && passkeyLink}
            </>
          )}
        </AccountForm>
      )}
    </main>
  )
}
