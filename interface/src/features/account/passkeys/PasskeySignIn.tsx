/*
 * Runs a sign-in by passkey: a hook makes the attempt and holds its state, and a link starts it.
 * The link keeps nothing of the attempt itself and takes `busy` and the press handler as props.
 * Failures leave the hook through `tell`, while a cancelled dialog is no failure and only sets
 * `note`.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { errorText } from '@/lib/errors/errors'
import { currentPasskeyReach } from '@/lib/passkeys/reach'
import { endPasskeyDialog } from '@/lib/passkeys/system-dialog'
import { loginWithPasskey } from '@/providers/auth/passkey-sign-in'
import { personShown } from '@/providers/auth/state'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { useTyping } from '../use-typing'
import css from '../Wizard.module.css'

/** `tell` shows what went wrong; `note` is what there is to say when nothing did. */
export function usePasskeySignIn(tell: (error: string) => void) {
  const { passkeys, dbErrors } = useI18n().text
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState('')
  useTyping(busy)
  // `endPasskeyDialog` is the effect's cleanup, so it runs on unmount and not on mount.
  useEffect(() => endPasskeyDialog, [])

  async function signIn() {
    setBusy(true)
    setNote('')
    tell('')
    try {
      // A login that went through isn't enough: unless `personShown` confirms it, the attempt
      // counts as a network failure.
      if ((await loginWithPasskey()) === 'cancelled') setNote(passkeys.signInCancelled)
      else if (!(await personShown())) tell(dbErrors.network_failed)
    } catch (refusal) {
      tell(errorText(refusal, passkeys.errors.failed))
    }
    // Reached after success, cancelling and failure alike, since the catch above lets nothing
    // through.
    setBusy(false)
  }
  return { busy, note, clearNote: () => setNote(''), signIn }
}

type Props = { busy: boolean; disabled: boolean; onPress: () => void }

/** The way in without typing, where there is one. */
export function PasskeyLink({ busy, disabled, onPress }: Props) {
  const { passkeys } = useI18n().text
  // Read once when the link mounts; later renders keep that answer.
  const [here] = useState(() => currentPasskeyReach() === 'here')
  if (!backendClient || !here) return null
  return (
    <Pressable
      className={css.second}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      onPress={onPress}
    >
      {busy ? <Spinner size={18} /> : <Icon name="key-outline" size={18} />}
      {passkeys.signIn}
    </Pressable>
  )
}
