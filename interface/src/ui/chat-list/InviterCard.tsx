/*
 * Draws a card with one field for the name of the inviter and sends it to the server. A name that
 * is accepted brings a toast and closes the card through `onClose`; one that isn't leaves the card
 * open with the typed text and an error in place of the explanation. The `state` value drives the
 * whole course: it blocks a second sending, shows the spinner and picks the text.
 */
import { useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { haptics } from '@/lib/haptics'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { passFocus } from '@/ui/kit/pass-focus'
import { Spinner } from '@/ui/kit/Spinner'
import { FieldBox, TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { useParagraphStyle } from '@/ui/kit/text-direction'
import css from './cards.module.css'

/** Takes the name of whoever invited the person. */
export function InviterCard({ onClose }: { onClose: () => void }) {
  const api = useMessenger()
  const { profile, common } = useStartI18n().text
  const paragraph = useParagraphStyle()
  const [typed, setTyped] = useState('')
  // Typing doesn't clear 'wrong': the error stays until the next sending sets 'busy'.
  const [state, setState] = useState<'ready' | 'busy' | 'wrong'>('ready')

  const handle = typed.trim().replace(/^@/, '')
  async function send() {
    // Needed besides the button's `disabled`, because the keyboard's enter key calls this
    // directly.
    if (!handle || state === 'busy') return
    setState('busy')
    // A request that fails counts like a name that was refused, so both end in 'wrong' and the
    // card never hangs in 'busy' after a rejection.
    const counted = await api.setInviter(handle).catch(() => false)
    setState(counted ? 'ready' : 'wrong')
    // Stops before the toast and `onClose`, so that the person can correct the name and send
    // again.
    if (!counted) return
    haptics.success()
    showToast({ text: profile.invitedByDone })
    onClose()
  }

  const wrong = state === 'wrong'
  return (
    <section ref={passFocus} className={css.card}>
      <div className={css.top}>
        <div className={css.texts}>
          <Txt variant="calloutStrong" style={paragraph}>
            🎁 {profile.invitedByTitle}
          </Txt>
          <Txt variant="caption" tone={wrong ? 'danger' : 'muted'} style={paragraph} role="status">
            {wrong ? profile.invitedByWrong : profile.invitedByCopy}
          </Txt>
        </div>
        <Pressable className={css.close} hitSlop={8} accessibilityLabel={common.close} onPress={onClose}>
          <Icon name="close" size={18} />
        </Pressable>
      </div>
      <div className={css.actions}>
        <FieldBox className={css.field}>
          @
          <TextInput
            className={css.input}
            value={typed}
            onChangeText={setTyped}
            placeholder={profile.invitedByPlaceholder}
            autoCapitalize="none"
            autoCorrect={false}
            enterKeyHint="done"
            onSubmitEditing={send}
          />
        </FieldBox>
        <Pressable
          className={`${css.action} ${css.side}`}
          disabled={!handle || state === 'busy'}
          onPress={() => void send()}
        >
          {state === 'busy' ? <Spinner /> : profile.invitedBySend}
        </Pressable>
      </div>
    </section>
  )
}
