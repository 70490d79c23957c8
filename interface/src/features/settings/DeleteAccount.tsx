/*
 * Deletes the account after a confirmation and, where there is a backend client, after a password
 * prompt. Each path ends in remove, which runs the deletion and sorts its failures: a refused
 * password keeps the prompt open with the error inside it, and anything else closes the prompt and
 * becomes a notice. One busy flag covers the row and the prompt.
 */
import { useState } from 'react'
import { PasswordPrompt } from '@/features/account/entry'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorCode, errorText } from '@/lib/errors/errors'
import { deleteAccount } from '@/providers/auth/credentials'
import { asksForPassword } from '@/providers/auth/functions'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

/** The last row: it asks, then asks for the access code. Whoever has no account any more is led to the start. */
export function DeleteAccount() {
  const { settings, reauth, common } = useI18n().text
  const [busy, setBusy] = useState(false)
  // Whether the prompt is open and its error are set together, so closing also forgets the last
  // error.
  const [prompt, setPrompt] = useState({ open: false, error: '' })
  const close = () => setPrompt({ open: false, error: '' })

  async function remove(password?: string) {
    setBusy(true)
    // Clears only the error of the attempt before; an open prompt stays open while the deletion
    // runs.
    setPrompt(now => ({ ...now, error: '' }))
    try {
      await deleteAccount(password)
      close()
    } catch (error) {
      // A refusal counts as a wrong password only if one was given. A call without a password has
      // no prompt to return to, so it ends in the notice below.
      if (password && asksForPassword(errorCode(error)))
        setPrompt({ open: true, error: errorText(error, reauth.wrong) })
      else {
        close()
        notice(common.error, errorText(error, settings.deleteFailed))
      }
    }
    setBusy(false)
  }

  const ask = () =>
    askConfirm(settings.deleteTitle, settings.deleteQuestion, {
      label: settings.deleteConfirm,
      danger: true,
      onPress: () => (backendClient ? setPrompt({ open: true, error: '' }) : void remove()),
    })
  return (
    <ListGroup>
      <ListRow
        icon="trash"
        tint={TILE_COLOR.red}
        danger
        title={settings.deleteAccount}
        chevron={false}
        loading={busy}
        onPress={ask}
      />
      <PasswordPrompt
        visible={prompt.open}
        busy={busy}
        error={prompt.error}
        copy={reauth.deleteCopy}
        action={settings.deleteConfirm}
        danger
        onSubmit={password => void remove(password)}
        // What is on its way can't be taken back: the prompt waits for the answer.
        onClose={() => busy || close()}
      />
    </ListGroup>
  )
}
