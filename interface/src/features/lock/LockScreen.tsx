/*
 * Draws the dialog that takes the passcode and stays up, inert, while the lock leaves. Digits from
 * the pad and the keyboard meet in one code entry, which hands the complete code to
 * `checkPasscode`; a wrong answer raises its miss count, and that count shakes the dots and
 * reaches the orbit. The lock state from `useAppLock` sets the code's length, the message and
 * whether digits are taken.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { checkPasscode } from '@/lib/lock/codes'
import { FREE_TRIES } from '@/lib/lock/failures'
import { useAppLock } from '@/lib/lock/lock'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { BackToCallPill } from './BackToCallPill'
import { useCodeEntry, useWaitText } from './code-entry'
import { ForgotQuestion } from './ForgotQuestion'
import { LockOrbit } from './LockOrbit'
import css from './LockScreen.module.css'
import { PasscodeDots, PasscodePad } from './pad'

/** What the person must know now, if anything. */
function useMessage(trouble: string | null, waitText: string | null) {
  const { text, fill } = useI18n()
  const { lockedOut, bioReset, triesLeft } = useAppLock()
  const { passcode } = text
  if (lockedOut) return passcode.lockedOut
  // A running wait outranks trouble with the check, and both outrank the count of tries.
  if (waitText ?? trouble) return waitText ?? trouble
  if (bioReset) return passcode.bioReset
  if (triesLeft === FREE_TRIES) return null
  // With 2 tries left the number is filled in; 0 is falsy and gets the plain text for a wrong
  // code.
  return triesLeft ? fill(passcode.triesLeft, { n: triesLeft }) : passcode.wrong
}

export function LockScreen({ leaving }: { leaving: boolean }) {
  const { passcode } = useI18n().text
  const { digits, waitUntil, lockedOut, bioReset, triesLeft } = useAppLock()
  const [trouble, setTrouble] = useState<string | null>(null)
  const [forgot, setForgot] = useState<'asks' | 'signs out' | null>(null)
  const waitText = useWaitText(waitUntil)
  const message = useMessage(trouble, waitText)

  // Any state of the forgot question closes the entry too: the keys are heard on the whole window
  // and would otherwise fill the dots behind it.
  const entry = useCodeEntry({
    total: digits,
    open: !waitText && !lockedOut && !leaving && !forgot,
    onDigit: () => setTrouble(null),
    async submit(code) {
      const answer = await checkPasscode(code, { unlock: true })
      // A wrong code sets nothing here, since `useMessage` words it from the tries left.
      if (answer === 'error') setTrouble(passcode.unavailable)
      return answer === 'ok'
    },
  })
  // The entry empties itself once `submit` has answered, so the full row shown while leaving comes
  // from the total instead.
  const filled = leaving ? digits : entry.filled

  const screen = useRef<HTMLDivElement>(null)
  useEffect(() => screen.current?.focus(), [])

  return (
    <div
      ref={screen}
      className={css.screen}
      role="dialog"
      aria-modal={!leaving}
      aria-label={passcode.hidden}
      tabIndex={-1}
    >
      <BackToCallPill />
      <div className={css.column}>
        <LockOrbit
          size={56}
          filled={filled}
          total={digits}
          errors={entry.misses}
          mood={leaving ? 'success' : 'idle'}
        />
        <Txt variant="headline" role="heading" aria-level={1}>
          {passcode.enterTitle}
        </Txt>
        <PasscodeDots total={digits} filled={filled} shake={entry.misses} />
        <Txt
          variant="callout"
          tone={bioReset && triesLeft === FREE_TRIES ? 'muted' : 'danger'}
          className={css.message}
          aria-live="polite"
        >
          {message}
        </Txt>
        {!lockedOut && <PasscodePad onDigit={entry.type} onDelete={entry.erase} disabled={!entry.ready} />}
        <Pressable
          className={css.forgot}
          disabled={forgot === 'signs out' || leaving}
          onPress={() => setForgot('asks')}
        >
          {forgot === 'signs out' ? <Spinner /> : passcode.forgot}
        </Pressable>
      </div>
      <ForgotQuestion state={forgot} onState={setForgot} onTrouble={setTrouble} />
    </div>
  )
}
