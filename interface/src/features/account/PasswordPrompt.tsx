/*
 * Asks for an access code in a card and hands it to the caller, who has it checked. The outer
 * component decides what may close the sheet, and the inner card holds the typed code and its
 * form. After `onSubmit` the answer comes back through the props: `busy` locks the field, `error`
 * explains a refusal and `visible` ends it.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useAuth } from '@/providers/auth/auth'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SheetCancel } from '@/ui/kit/sheet'
import { FieldBox, TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { AccountForm } from './AccountForm'
import css from './PasswordPrompt.module.css'

export type PasswordPromptProps = {
  visible: boolean
  copy: string
  /** "Confirm" unless given. */
  action?: string
  /**
   * Turns the button to the danger tone with a trash icon, in place of the brand tone with a key.
   */
  danger?: boolean
  /** A code is on its way to the server. */
  busy?: boolean
  /**
   * Shown under the field. A change of it also moves the focus there, so the same text twice in a
   * row does so only if it was cleared in between.
   */
  error?: string | null
  /** Gets the code as it was typed. The prompt stays open until `visible` says otherwise. */
  onSubmit: (password: string) => void
  onClose: () => void
}

/** Asks the signed-in person for their access code, before what the server guards with it. */
export function PasswordPrompt({ visible, onClose, busy = false, ...rest }: PasswordPromptProps) {
  const { reauth } = useI18n().text
  // Does nothing while a code is being sent. The cancel button and the lock call `onClose`
  // directly, so the caller must expect to be closed with its request still running.
  const wait = () => busy || onClose()
  return (
    <CardSheet visible={visible} label={reauth.title} onLock={onClose} onClose={wait}>
      <CodeCard {...rest} busy={busy} />
      <SheetCancel onPress={onClose} />
    </CardSheet>
  )
}

function CodeCard({
  copy,
  action,
  danger,
  busy,
  error,
  onSubmit,
}: Omit<PasswordPromptProps, 'visible' | 'onClose'>) {
  const { reauth } = useI18n().text
  const { profile } = useAuth()
  const [password, setPassword] = useState('')
  // Focused when the card mounts and again whenever `error` changes.
  const field = useRef<TextInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a refusal leads back to the field
  useEffect(() => field.current?.focus(), [error])
  const submit = () => {
    // Enter submits the form without going through the visible button, so its disabled state is
    // not enough to hold back an empty code or a second request.
    if (password && !busy) onSubmit(password)
  }
  return (
    <Glass strong>
      <AccountForm className={css.form} velmoId={profile?.velmoId ?? ''} onSubmit={submit}>
        {press => (
          <>
            <Txt variant="headline" role="heading" aria-level={1}>
              {reauth.title}
            </Txt>
            <Txt tone="muted">{copy}</Txt>
            <FieldBox className={css.field}>
              <TextInput
                ref={field}
                name="password"
                autoComplete="current-password"
                secureTextEntry
                autoCapitalize="none"
                autoCorrect={false}
                enterKeyHint="done"
                editable={!busy}
                placeholder={reauth.field}
                value={password}
                onChangeText={setPassword}
              />
            </FieldBox>
            <div role="status">{error && <Txt tone="danger">{error}</Txt>}</div>
            <PrimaryButton
              label={action ?? reauth.confirm}
              icon={danger ? 'trash-outline' : 'key-outline'}
              tone={danger ? 'danger' : 'brand'}
              disabled={!password}
              loading={busy}
              onPress={press}
            />
          </>
        )}
      </AccountForm>
    </Glass>
  )
}
