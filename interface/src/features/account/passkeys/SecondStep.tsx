/*
 * Collects the six digits, checks them with `confirmSecondStep` and tells the parent through
 * `onConfirmed`. It knows nothing of the change that waits; the parent holds it and carries it out
 * or drops it.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { passkeyProblem } from '@/lib/passkeys/problems'
import { confirmSecondStep } from '@/providers/auth/second-step'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { SIX_DIGITS, SixDigits } from '@/ui/kit/SixDigits'

/** Asks for the digits of the authenticator app that a change waits for. */
export function SecondStep({ onConfirmed, onCancel }: { onConfirmed: () => void; onCancel: () => void }) {
  const { passkeys, common } = useI18n().text
  const [code, setCode] = useState('')
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)

  // Called from the keyboard's submit as well as from the row, so a second call during a check has
  // to be turned away by `busy`.
  async function confirm() {
    if (busy) return
    // A short code is refused here and costs no request.
    if (code.length < SIX_DIGITS) return setError(passkeys.codeShort)
    setBusy(true)
    setError('')
    try {
      await confirmSecondStep(code)
      // `busy` stays on after success, because the parent is expected to take this form away. Only
      // a failure makes it usable again.
      onConfirmed()
    } catch (refusal) {
      const problem = passkeyProblem(refusal, 'manage')
      // Network trouble and too many tries keep their own texts. Whatever else went wrong is put
      // down to the digits.
      const isCode = problem !== 'network' && problem !== 'rateLimit'
      setError(isCode ? passkeys.codeWrong : passkeys.errors[problem])
      setBusy(false)
    }
  }
  return (
    <ListGroup
      header={passkeys.codeTitle}
      footer={<span role="status">{error || passkeys.codeCopy}</span>}
      footerTone={error ? 'danger' : undefined}
    >
      <SixDigits
        autoFocus
        accessibilityLabel={passkeys.codeTitle}
        placeholder={passkeys.codePlaceholder}
        value={code}
        onChangeText={typed => {
          // The old error goes with the first new digit, and the footer returns to its
          // explanation.
          setError('')
          setCode(typed)
        }}
        onSubmitEditing={() => void confirm()}
      />
      <ListRow title={passkeys.codeConfirm} chevron={false} loading={busy} onPress={() => void confirm()} />
      <ListRow title={common.cancel} chevron={false} onPress={onCancel} />
    </ListGroup>
  )
}
