import { useI18n } from '@/i18n/i18n'
import { NOTE_LENGTH, usePersonNotes } from '@/providers/messenger/person-notes'
import { LineSheet } from './LineSheet'

type Props = {
  personId: string
  /** As it is shown. */
  name: string
  visible: boolean
  onClose: () => void
}

/** What only I see next to a person's name. */
export function NoteSheet({ personId, ...sheet }: Props) {
  const { note } = useI18n().text
  const { notes, saveNote } = usePersonNotes()
  return (
    <LineSheet
      {...sheet}
      personId={personId}
      words={note}
      saved={notes[personId] ?? ''}
      maxLength={NOTE_LENGTH}
      onSave={line => saveNote(personId, line)}
    />
  )
}
