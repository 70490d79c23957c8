/*
 * Changes the access code of the signed-in account and then signs out its other devices. `submit`
 * leads the way: it counts the passkeys, changes the code and leaves the rest to `finish`. The
 * account and the page may both change while a request runs, so the person noted at the start is
 * compared with `personHere()` along the way, and `stillHere` tells whether this screen is still
 * the one in front.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { checkNewPassword, type NewPassword, visibleProblem } from '@/lib/accounts/new-password'
import { backendClient } from '@/lib/backend/client'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorCode, errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import type { MessengerApi } from '@/lib/messenger/api'
import { passkeyCount } from '@/lib/passkeys/passkeys'
import { ownPushTokens } from '@/lib/push/push'
import { later, pause } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { changePassword, passwordNeedsCode, SECOND_FACTOR_NEEDED } from '@/providers/auth/credentials'
import { personHere } from '@/providers/auth/state'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { router, useStillHere } from '@/router/router'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { SixDigits } from '@/ui/kit/SixDigits'
import type { TextInputProps } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { AccountForm } from './AccountForm'
import { tellPasskeysRemoved } from './passkeys/removed'

const WRONG_TRIES = 5
const PAUSE_MS = 60_000
const REVOKE_TRIES = 3

const hidden: TextInputProps = { secureTextEntry: true, autoCapitalize: 'none', autoCorrect: false }

/** After a few wrong codes the person has to wait. */
function useWrongTries() {
  // A ref, since the count itself is never drawn; `paused` is state because the button depends on
  // it.
  const tries = useRef(0)
  const [paused, setPaused] = useState(false)
  useEffect(() => (paused ? later(PAUSE_MS, () => setPaused(false)) : undefined), [paused])
  return {
    paused,
    // Called after a successful change, so that earlier mistakes do not bring the next wait
    // closer.
    forget() {
      tries.current = 0
    },
    /** Whether this one begins the wait. */
    count() {
      // Runs 1, 2, 3, 4, 0: the fifth wrong code wraps to zero, which starts the wait and returns
      // true. The count is then already reset for the time after the wait.
      tries.current = (tries.current + 1) % WRONG_TRIES
      setPaused(tries.current === 0)
      return tries.current === 0
    },
  }
}

/** Whoever knows the old code must not stay signed in somewhere else. */
async function endOthers(person: string | undefined, api: MessengerApi): Promise<boolean> {
  // After the first failure it waits 1 second, after the second 2 seconds, and after the third it
  // gives up with false.
  for (let tries = 1; tries <= REVOKE_TRIES; tries++) {
    try {
      const kept = await ownPushTokens()
      // Somebody else may have signed in during the waits, and the call below would then sign out
      // that account's devices. This ends the tries at once.
      if (personHere() !== person) return false
      await api.revokeOtherDevices(kept)
      return true
    } catch {
      if (tries < REVOKE_TRIES) await pause(tries * 1000)
    }
  }
  return false
}

export function PasswordScreen() {
  const { text, fill } = useI18n()
  const { password: texts, privacy, auth } = text
  const { profile } = useAuth()
  const api = useMessenger()
  const stillHere = useStillHere()
  const [codes, setCodes] = useState<NewPassword>({ current: '', next: '', repeat: '' })
  const [needsCode, setNeedsCode] = useState(false)
  const [secondFactor, setSecondFactor] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const wrong = useWrongTries()

  useEffect(() => {
    // Only ever switches the field on. A late "no" must not hide it again after a refusal in
    // `submit` has asked for it.
    void passwordNeedsCode().then(needs => needs && setNeedsCode(true))
  }, [])

  const problemTexts = {
    too_short: texts.errorShort,
    too_long: texts.errorLong,
    edge_spaces: texts.errorSpaces,
    same: texts.errorSame,
    mismatch: texts.errorMismatch,
  }
  const problem = visibleProblem(codes)
  // The button follows the full check, while the message follows `visibleProblem`, so it can be
  // disabled with nothing said. A second factor, where needed, has to be exactly six digits.
  const ready =
    !checkNewPassword(codes) && (!needsCode || /^\d{6}$/.test(secondFactor)) && !wrong.paused && !busy

  /** Whoever has gone on reads it where they are, and under which account it was. */
  function tell(person: string | undefined, title: string, copy: string, onClose?: () => void) {
    // `profile` comes from the render in which the form was submitted, so it still names the
    // account the change was meant for, even if another is signed in by now.
    const whose = personHere() === person ? '' : `@${profile?.velmoId}`
    notice(title, [whose, copy].filter(Boolean).join('\n'), onClose)
  }
  const back = () => {
    if (stillHere()) goBack()
  }

  async function finish(person: string | undefined, keysBefore: number | null) {
    // The code has already been changed here, so a failure to sign out the others still reads as
    // done, with a way to the devices page. Without a backend this step is skipped.
    if (backendClient && !(await endOthers(person, api))) {
      const copy = fill(texts.othersStay, { devices: privacy.devices })
      if (!stillHere()) return tell(person, texts.done, copy)
      const devices = { label: privacy.devices, onPress: () => router.replace('/devices') }
      return askConfirm(texts.done, copy, devices, undefined, back)
    }
    // Counted again only if there were passkeys before and the account is the same: 2 before leads
    // to a second count, 0 or null does not.
    const keysAfter = keysBefore && personHere() === person ? await passkeyCount() : null
    tell(person, texts.done, backendClient ? texts.doneCopy : '', () => {
      // `back` is handed over for the case that there is something to tell about the passkeys;
      // otherwise it runs right away.
      if (!tellPasskeysRemoved(keysBefore, keysAfter, back)) back()
    })
  }

  async function submit() {
    // Enter in a field gets here even while the button is disabled.
    if (!ready) return
    const person = personHere()
    setBusy(true)
    setError('')
    try {
      // Has to come before the change, as `finish` compares this number with the one afterwards.
      const keysBefore = await passkeyCount()
      // The count was awaited, and the codes typed for one account must not be sent for another.
      // The error is reported by the catch below.
      if (personHere() !== person) throw new Error(texts.failed)
      await changePassword(codes.current, codes.next, needsCode ? secondFactor : undefined)
      wrong.forget()
      haptics.success()
      await finish(person, keysBefore)
    } catch (refusal) {
      const said = errorText(refusal, texts.failed)
      // A message equal to the title is dropped, so that the notice does not say the same thing
      // twice.
      if (!stillHere()) tell(person, texts.failed, said === texts.failed ? '' : said)
      // The first demand for a second factor opens its field and is not shown as an error. A wrong
      // current code is recognised by its translated text and counted; the one that starts the
      // wait reads `tooMany`.
      if (errorCode(refusal) === SECOND_FACTOR_NEEDED && !needsCode) setNeedsCode(true)
      else setError(said === texts.currentWrong && wrong.count() ? texts.tooMany : said)
    }
    setBusy(false)
  }

  const fieldOf = (name: keyof NewPassword): TextInputProps => ({
    ...hidden,
    name,
    accessibilityLabel: texts[name],
    autoComplete: name === 'current' ? 'current-password' : 'new-password',
    editable: !busy,
    value: codes[name],
    onChangeText: typed => {
      // The server's last answer hides the local checks, so typing clears it and lets them speak
      // again.
      setError('')
      setCodes({ ...codes, [name]: typed })
    },
  })
  const lead = backendClient ? fill(texts.lead, { id: profile?.velmoId ?? '' }) : texts.demo
  return (
    <Screen title={texts.title} narrow>
      <AccountForm velmoId={profile?.velmoId ?? ''} onSubmit={submit}>
        {press => (
          <>
            <Txt tone="muted">{lead}</Txt>
            <ListGroup header={texts.current}>
              <ListField autoFocus {...fieldOf('current')} />
            </ListGroup>
            <ListGroup header={texts.next}>
              <ListField placeholder={auth.passwordPlaceholder} {...fieldOf('next')} />
            </ListGroup>
            <ListGroup header={texts.repeat}>
              <ListField {...fieldOf('repeat')} />
            </ListGroup>
            {needsCode && (
              <ListGroup header={texts.secondFactor} footer={texts.secondFactorNeeded}>
                <SixDigits
                  autoFocus
                  accessibilityLabel={texts.secondFactor}
                  editable={!busy}
                  value={secondFactor}
                  onChangeText={typed => {
                    setError('')
                    setSecondFactor(typed)
                  }}
                />
              </ListGroup>
            )}
            <div role="status">
              <Txt tone="danger">{error || (problem && problemTexts[problem])}</Txt>
            </div>
            <PrimaryButton label={texts.submit} disabled={!ready} loading={busy} onPress={press} />
            <Txt variant="callout" tone="faint">
              {texts.forgot}
            </Txt>
          </>
        )}
      </AccountForm>
    </Screen>
  )
}
