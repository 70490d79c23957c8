/*
 * Lists a person's passkeys and lets them create, rename and remove them. Creating needs a fresh
 * password from `useConfirmation`; creating and removing then go through `useChanges`, which may
 * hold the change back until `SecondStep` has its code. The work itself is done by `usePasskeys`,
 * whose rows the list draws. Renaming takes neither path: it goes from the name sheet straight to
 * `keys.rename`.
 */
import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { askConfirm, choose, notice } from '@/lib/dialogs'
import type { PasskeyRow } from '@/lib/passkeys/passkeys'
import { passkeyProblem } from '@/lib/passkeys/problems'
import { currentPasskeyReach } from '@/lib/passkeys/reach'
import { endPasskeyDialog } from '@/lib/passkeys/system-dialog'
import { useAuth } from '@/providers/auth/auth'
import { useFocusEffect } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { PasswordPrompt } from '../PasswordPrompt'
import { PasskeyNameSheet } from './PasskeyNameSheet'
import { SecondStep } from './SecondStep'
import { useChanges } from './use-changes'
import { useConfirmation } from './use-confirmation'
import { usePasskeys } from './use-passkeys'

/**
 * The mark of the create row. Other changes are marked with the id of their passkey, so
 * `changes.busy` tells which row has to show the spinner.
 */
const CREATE = 'create'

// Nobody is left to answer it.
const endDialogOnLeave = () => endPasskeyDialog

/** What one person has confirmed or begun here is nothing to the next. */
export const PasskeysScreen = () => <Passkeys key={useAuth().profile?.id} />

/**
 * Holds the state of one person's visit. The profile id is its key, so another person gets a new
 * instance, with no password confirmation, waiting change or open rename sheet carried over.
 */
function Passkeys() {
  const { passkeys: texts, reauth } = useI18n().text
  const [reach] = useState(currentPasskeyReach)
  const keys = usePasskeys()
  const changes = useChanges()
  const access = useConfirmation()
  // The row being renamed. Null keeps the name sheet closed.
  const [renamed, rename] = useState<PasskeyRow | null>(null)
  // The callback is declared outside the component, so a render while a dialog is open gives the
  // effect no new function. The dialog is ended by the cleanup that the callback returns.
  useFocusEffect(endDialogOnLeave)

  // Without a fresh password the first press only opens the prompt and ends here. Nothing is
  // resumed after the password is accepted: the person presses again, and that second press gets
  // past the check.
  const create = () => {
    if (!access.confirmed()) return
    const run = async () => {
      await keys.create()
      // Spent only once the passkey exists. If `keys.create` throws, this line is skipped, and a
      // cancelled or failed attempt can be repeated on the same password while it is still fresh.
      access.spend()
      notice(texts.createdTitle, texts.created)
    }
    // Started through `changes` and not called directly, so that `run` can wait for the code and
    // its failures become readable messages.
    changes.start({ step: 'create', mark: CREATE, run })
  }
  // Removal asks for no password here, but it can still wait for the code. `manage` selects how
  // its failures are read.
  const remove = (id: string) => changes.start({ step: 'manage', mark: id, run: () => keys.remove(id) })
  // What the footer says about where passkeys can be made. For `here` the text is empty and
  // `filter(Boolean)` drops it, so no blank paragraph stands before the recovery note.
  const places = { here: '', desktop: texts.hereDesktop, browser: texts.hereBrowser, app: texts.hereApp }
  const notes = [places[reach], backendClient ? texts.recoveryNote : '']
  return (
    <Screen title={texts.title} narrow>
      <Txt tone="muted">{texts.intro}</Txt>
      {changes.waiting && <SecondStep onConfirmed={changes.goOn} onCancel={changes.giveUp} />}
      {backendClient && reach === 'here' && (
        <ListGroup>
          <ListRow
            icon="key"
            tint={TILE_COLOR.blue}
            title={texts.create}
            subtitle={access.isFresh && reauth.passkeyReady}
            subtitleLines={2}
            chevron={false}
            loading={changes.busy === CREATE}
            disabled={changes.busy !== null}
            onPress={create}
          />
        </ListGroup>
      )}
      {keys.rows || keys.error ? (
        <ListGroup header={texts.listTitle} footer={notes.filter(Boolean).join('\n\n')}>
          {keys.error !== null && (
            <ListRow
              icon="alert-circle"
              tint={TILE_COLOR.gray}
              title={texts.loadFailed}
              titleLines={2}
              subtitle={texts.errors[passkeyProblem(keys.error, 'manage')]}
              subtitleLines={2}
              value={texts.retry}
              chevron={false}
              onPress={() => void keys.reload()}
            />
          )}
          {keys.rows?.map(row => (
            <KeyRow
              key={row.id}
              row={row}
              busy={changes.busy === row.id}
              onRename={() => rename(row)}
              onRemove={() => remove(row.id)}
            />
          ))}
          {keys.rows?.length === 0 && keys.error === null && <ListRow title={texts.empty} />}
        </ListGroup>
      ) : (
        <Loading />
      )}
      <PasskeyNameSheet
        visible={renamed !== null}
        name={renamed?.name ?? ''}
        onClose={() => rename(null)}
        onSave={name =>
          keys.rename(renamed!.id, name).catch(error => {
            // Rethrown with the translated text as its message, so the sheet's `onSave` promise
            // still rejects, but with words meant for the person.
            throw new Error(texts.errors[passkeyProblem(error, 'manage')])
          })
        }
      />
      <PasswordPrompt {...access.prompt} />
    </Screen>
  )
}

/**
 * The row reports wishes only; the screen decides how a rename or removal is carried out.
 */
type RowProps = { row: PasskeyRow; busy: boolean; onRename: () => void; onRemove: () => void }

/**
 * Draws one passkey. A press opens a choice between renaming and removing, and `busy` is true only
 * while a change marked with this row's id runs.
 */
function KeyRow({ row, busy, onRename, onRemove }: RowProps) {
  const { text, fill } = useI18n()
  const { passkeys: texts } = text
  const { dayIn } = useFormat()
  // A passkey with an empty name is shown under the default one, which is also the name used in
  // the removal question.
  const name = row.name || texts.defaultName
  // Without a last use the line says so in words and no date is formatted.
  const used = row.lastUsedAt ? dayIn(texts.usedOn, { date: row.lastUsedAt }) : texts.neverUsed
  const about = `${dayIn(texts.createdOn, { date: row.createdAt })} · ${used}`

  // The second of two questions: the menu leads here, and only agreeing here calls `onRemove`.
  const askRemove = () =>
    askConfirm(fill(texts.removeAsk, { name }), texts.removeCopy, {
      label: texts.remove,
      danger: true,
      onPress: onRemove,
    })
  return (
    <ListRow
      icon="key"
      tint={TILE_COLOR.gray}
      title={name}
      subtitle={about}
      subtitleLines={2}
      loading={busy}
      onPress={() =>
        choose(name, about, [
          { label: texts.rename, onPress: onRename },
          { label: texts.remove, danger: true, onPress: askRemove },
        ])
      }
    />
  )
}
