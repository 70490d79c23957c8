/*
 * Shows an invitation to a secret chat and carries the answer to the engine by way of `secret`.
 * Accepting keeps the person here while both buttons are disabled; declining leaves at once.
 */
import { fill } from '@/i18n/fill'
import { notice } from '@/lib/dialogs'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { SecretIntro } from '../conversation/SecretIntro'
import type { SecretChatRow } from '../engine/records'
import { acceptSecretChat, removeSecretChat } from '../secret'
import { useSecretTexts } from '../texts'
import css from './panels.module.css'

type Props = { row: SecretChatRow; name: string; onLeave: () => void }

/** Somebody invites this person. */
export function SecretRequest({ row, name, onLeave }: Props) {
  const texts = useSecretTexts()
  const { attempt, busy } = useAttempt()
  const accept = () =>
    attempt(
      async () => {
        // False isn't an error: another device was first, or the invitation was taken back. So it
        // gets a notice of its own, while a call that throws is left to `attempt`.
        if (!(await acceptSecretChat(row))) notice(texts.title, texts.acceptedElsewhere)
      },
      { mark: 'accept' },
    )
  function decline() {
    // Nobody waits for the removal, and its failure isn't shown, as the screen is left anyway.
    void removeSecretChat(row.id).catch(() => {})
    onLeave()
  }
  return (
    <div className={css.panel}>
      <SecretIntro />
      <Txt variant="headline">{fill(texts.requestTitle, { name })}</Txt>
      <Txt tone="muted" className={css.copy}>
        {texts.requestCopy}
      </Txt>
      <Pressable
        className={`${css.button} ${css.accept}`}
        disabled={busy !== null}
        onPress={() => void accept()}
      >
        {texts.accept}
      </Pressable>
      <Pressable className={`${css.button} ${css.decline}`} disabled={busy !== null} onPress={decline}>
        {texts.decline}
      </Pressable>
    </div>
  )
}
