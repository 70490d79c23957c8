/*
 * Lets a person rename a passkey in a sheet; the new name leaves through `onSave`, without spaces
 * at its ends.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { PASSKEY_NAME_MAX } from '@/lib/passkeys/names'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { ListField } from '@/ui/kit/ListField'

type FormProps = { name: string; onSave: (name: string) => Promise<void> }
type Props = FormProps & { visible: boolean; onClose: () => void }

/**
 * `visible` and `onClose` stay with the sheet, and the rest goes to the form.
 */
export const PasskeyNameSheet = ({ visible, onClose, ...form }: Props) => (
  <FormSheet card visible={visible} onClose={onClose}>
    <Form {...form} />
  </FormSheet>
)

function Form({ name, onSave }: FormProps) {
  const { passkeys, common } = useI18n().text
  // `name` is read only when the form mounts; a later change of the prop doesn't replace the typed
  // text. A name of spaces alone can't be saved, and " Laptop " is saved as "Laptop".
  const [typed, setTyped] = useState(name)
  return (
    <SheetForm
      title={passkeys.renameTitle}
      saveLabel={passkeys.renameSave}
      canSave={Boolean(typed.trim())}
      changed={typed !== name}
      failure={{ title: common.error }}
      onSave={() => onSave(typed.trim())}
    >
      <ListField
        value={typed}
        onChangeText={setTyped}
        placeholder={passkeys.renamePlaceholder}
        accessibilityLabel={passkeys.renameTitle}
        maxLength={PASSKEY_NAME_MAX}
        enterKeyHint="done"
      />
    </SheetForm>
  )
}
