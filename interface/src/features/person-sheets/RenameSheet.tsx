/*
 * Lets the viewer keep a name of their own for a person, in the sheet that `LineSheet` draws.
 * `useContactName` gives the name in force and `saveName` takes the new one, with '' to drop it.
 */
import { useI18n } from '@/i18n/i18n'
import { CONTACT_NAME_MAX, cleanContactName, useContactName } from '@/providers/messenger/contact-names'
import { usePersonNotes } from '@/providers/messenger/person-notes'
import { LineSheet } from './LineSheet'

type Props = {
  personId: string
  /** The name that they gave themselves. */
  original: string
  visible: boolean
  onClose: () => void
}

export function RenameSheet({ personId, original, ...sheet }: Props) {
  const { rename } = useI18n().text
  const { saveName } = usePersonNotes()
  // Without an own name this is '': the field begins with the original, and `LineSheet` shows no
  // button to clear it.
  const mine = useContactName(personId) ?? ''
  // Their own name typed back would otherwise stay when they change it.
  const save = (line: string) =>
    saveName(personId, cleanContactName(line) === cleanContactName(original) ? '' : line)
  return (
    <LineSheet
      {...sheet}
      personId={personId}
      words={{ ...rename, clear: rename.reset, placeholder: original || rename.placeholder }}
      name={mine ? `${rename.original}: ${original}` : original}
      saved={mine}
      initial={mine || original}
      maxLength={CONTACT_NAME_MAX}
      onSave={save}
    />
  )
}
