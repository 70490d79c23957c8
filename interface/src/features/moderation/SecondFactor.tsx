/*
 * Takes staff through the second factor, by setting up a new one or by entering a code for one
 * they have. Both ways end in the same Code form, which verifies the digits and then has the desk
 * load again. The desk, not this form, decides what is shown next, so these views have to be
 * rendered inside its context.
 */
import { type ReactNode, useContext, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { copySecret } from '@/lib/clipboard-guard'
import { errorCode, errorText } from '@/lib/errors/errors'
import { findFactor, takeStep } from '@/providers/auth/second-step'
import { Card } from '@/ui/kit/Blocks'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { QrCode } from '@/ui/kit/QrCode'
import { SIX_DIGITS, SixDigits } from '@/ui/kit/SixDigits'
import { TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { DeskContext } from './desk'
import css from './SecondFactor.module.css'

/** Lives in the open screen alone: whoever reads it can make codes. */
type Begun = { id: string; uri: string; secret: string }

/**
 * Has two stages: a start button, then the QR code, the secret and the code form once begin has
 * stored the new factor.
 */
export function Enroll() {
  const desk = useContext(DeskContext)!
  const { mod } = useI18n().text
  const [begun, setBegun] = useState<Begun>()
  const { attempt, busy } = useAttempt()

  async function begin() {
    // The time in the name sets one attempt apart from an earlier one that was never finished.
    const friendlyName = `velmo-mod-${Date.now()}`
    const { data, error } = await backendClient!.auth.mfa.enroll({ factorType: 'totp', friendlyName })
    // One was set up elsewhere meanwhile, and this session lacks its code.
    if (errorCode(error) === 'insufficient_aal') return desk.load()
    // Goes up to attempt, which was given the text for a failed enrolment.
    if (error) throw error
    // Setting this swaps the start button for the QR code, and the id becomes the factor that Code
    // verifies.
    setBegun({ id: data.id, uri: data.totp.uri, secret: data.totp.secret })
  }
  return (
    <Section title={mod.enrollTitle} copy={mod.enrollCopy}>
      {begun ? (
        <>
          <QrCode text={begun.uri} size={180} />
          <Pressable
            className={css.secret}
            accessibilityLabel={`${mod.copySecret}: ${begun.secret}`}
            onPress={() => void copySecret(begun.secret)}
          >
            {begun.secret}
          </Pressable>
          <Code factor={begun.id} />
        </>
      ) : (
        <PrimaryButton
          label={mod.enrollStart}
          loading={busy !== null}
          onPress={() => void attempt(begin, { mark: 'enroll', otherwise: mod.enrollFailed })}
        />
      )}
    </Section>
  )
}

export function EnterCode() {
  const { mod } = useI18n().text
  return (
    <Section title={mod.codeTitle} copy={mod.codeCopy}>
      <Code />
    </Section>
  )
}

type SectionProps = { title: string; copy: string; children: ReactNode }

const Section = ({ title, copy, children }: SectionProps) => (
  <Card>
    <div className={css.section}>
      <Txt variant="headline" role="heading" aria-level={2}>
        {title}
      </Txt>
      <Txt variant="callout" tone="muted">
        {copy}
      </Txt>
      {children}
    </div>
  </Card>
)

/** `factor`: the one that is being set up; otherwise the account's own. */
function Code({ factor }: { factor?: string }) {
  const desk = useContext(DeskContext)!
  const { mod, auth } = useI18n().text
  const [typed, setTyped] = useState('')
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)

  async function verify() {
    // The field can submit as well as the button, so a second call during a running one has to be
    // turned away here.
    if (busy) return
    // Too few digits, such as "12345", are answered on the spot, without a request and without
    // going busy.
    if (typed.length < SIX_DIGITS) return setError(mod.codeShort)
    setBusy(true)
    setError('')
    try {
      // While enrolling, the new factor's id is given and nothing is looked up. With no factor
      // found, id is falsy, the step is skipped and the desk is loaded all the same.
      const id = factor ?? (await findFactor())
      const refusal = id && (await takeStep(id, typed))
      // takeStep returns a refusal instead of throwing it. Throwing it here brings refusals and
      // unexpected errors into one catch, and keeps the typed digits in the field.
      if (refusal) throw refusal
      setTyped('')
      // Without a factor the server's answer leads to setting one up.
      await desk.load()
    } catch (refusal) {
      // Too many tries get a text of their own, since the code may well have been right.
      const hurried = errorCode(refusal) === 'over_request_rate_limit'
      setError(hurried ? auth.tooManyTries : errorText(refusal, mod.codeWrong))
    }
    // Reached after success and failure alike, because the catch above does not rethrow.
    setBusy(false)
  }
  return (
    <>
      <SixDigits
        Field={TextInput}
        autoFocus
        className={css.code}
        placeholder="000000"
        accessibilityLabel={mod.codeTitle}
        aria-invalid={error !== '' || undefined}
        value={typed}
        onChangeText={text => {
          // Typing clears the old error, and with it the field's invalid mark.
          setError('')
          setTyped(text)
        }}
        onSubmitEditing={() => void verify()}
      />
      <PrimaryButton label={mod.confirm} loading={busy} onPress={() => void verify()} />
      <Txt variant="callout" tone="danger" role="status">
        {error}
      </Txt>
    </>
  )
}
