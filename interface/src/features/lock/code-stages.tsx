/*
 * Holds the two steps that take a code outside the lock screen: asking for the present one and
 * choosing a new one. Both run `useCodeEntry` and draw through `CodeStage`; they differ in what
 * `submit` does with a complete code. What `submit` answers drives the shake, so it tells whether
 * the step went well, not whether everything is done.
 */
import { type ReactNode, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { checkPasscode, setPasscode } from '@/lib/lock/codes'
import { useAppLock } from '@/lib/lock/lock'
import { useFocused } from '@/router/router'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { useCodeEntry, useWaitText } from './code-entry'
import css from './code-stages.module.css'
import { PasscodeDots, PasscodePad } from './pad'

type StageProps = {
  title: string
  total: number
  entry: ReturnType<typeof useCodeEntry>
  message: string | null
  children?: ReactNode
}

const CodeStage = ({ title, total, entry, message, children }: StageProps) => (
  <div className={css.stage}>
    <Txt variant="headline" role="heading" aria-level={2}>
      {title}
    </Txt>
    {children}
    <PasscodeDots total={total} filled={entry.filled} shake={entry.misses} />
    <Txt variant="callout" tone="danger" className={css.message} aria-live="polite">
      {message}
    </Txt>
    <PasscodePad onDigit={entry.type} onDelete={entry.erase} disabled={!entry.ready} />
  </div>
)

/** Whether the keys are ours: the lock screen and whatever lies over this one take them first. */
function useKeysHere() {
  const { locked } = useAppLock()
  return useFocused() && !locked
}

/** Wrong codes count as they do on the lock screen. */
export function AskCode({ onRight }: { onRight: () => void }) {
  const { passcode } = useI18n().text
  const { digits, waitUntil } = useAppLock()
  const waitText = useWaitText(waitUntil)
  const [message, setMessage] = useState<string | null>(null)
  const here = useKeysHere()
  const entry = useCodeEntry({
    total: digits,
    open: here && !waitText,
    onDigit: () => setMessage(null),
    async submit(code) {
      // Only the code is checked here: `unlock: false` sets this call apart from the one on the
      // lock screen.
      const answer = await checkPasscode(code, { unlock: false })
      if (answer === 'ok') onRight()
      if (answer === 'wrong') setMessage(passcode.wrong)
      if (answer === 'error') setMessage(passcode.unavailable)
      return answer === 'ok'
    },
  })
  // The wait hides the message of the last try; once it is over, that message shows again until
  // the next digit.
  return <CodeStage title={passcode.enterTitle} total={digits} entry={entry} message={waitText ?? message} />
}

type NewCodeProps = { digits: number; onDigits: (digits: number) => void; onDone: () => void }

/** Asks for a new code twice. */
export function NewCode({ digits, onDigits, onDone }: NewCodeProps) {
  const { passcode, common } = useI18n().text
  // Taken once at the start: saving a first code may turn the lock on before the notice is chosen,
  // which would then say "changed" instead of "saved".
  const [changes] = useState(useAppLock().enabled)
  const [first, setFirst] = useState<string | null>(null)
  const [message, setMessage] = useState<string | null>(null)

  async function save(code: string) {
    try {
      await setPasscode(code)
      haptics.success()
      notice(changes ? passcode.changed : passcode.saved)
    } catch {
      notice(common.error, passcode.failed)
    }
    // Runs after a failure as well, so the person leaves this step either way and the notice tells
    // them how it went.
    onDone()
  }
  const entry = useCodeEntry({
    total: digits,
    open: useKeysHere(),
    async submit(code) {
      // `first` is null during the first round and equals no code, so this holds only for a
      // correct repeat.
      if (first === code) {
        await save(code)
        return true
      }
      // 1234 is kept and the title asks for it again; 1243 then clears it, and both rounds start
      // over. `first` keeps its old value until the next render, so all three lines judge the same
      // round.
      setFirst(first === null ? code : null)
      setMessage(first === null ? null : passcode.mismatch)
      // The first round counts as right, or the dots would shake at a code that has nothing to
      // match yet.
      return first === null
    },
  })
  const choose = (length: number) => {
    onDigits(length)
    // Digits typed for the other length must go: five of six would already exceed a total of 4,
    // and the entry would take no more and never submit.
    entry.clear()
  }
  const title = first === null ? passcode.setTitle : passcode.repeatTitle
  return (
    <CodeStage title={title} total={digits} entry={entry} message={message}>
      {first === null && (
        <>
          <Txt tone="muted">{passcode.setCopy}</Txt>
          <TabStop className={css.lengths} role="radiogroup">
            {([4, 6] as const).map(length => (
              <Pressable
                key={length}
                accessibilityRole="radio"
                aria-checked={length === digits}
                onPress={() => choose(length)}
              >
                {length === 4 ? passcode.digits4 : passcode.digits6}
              </Pressable>
            ))}
          </TabStop>
        </>
      )}
    </CodeStage>
  )
}
