import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { FormSheet, SheetForm, useFormSheet } from '@/ui/kit/FormSheet'
import { ListField } from '@/ui/kit/ListField'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import type { Words } from '@/ui/kit/useAttempt'
import css from './LineSheet.module.css'

type LineWords = {
  title: string
  placeholder: string
  hint: string
  save: string
  clear: string
  /** When an error has no text of its own. */
  failed: string
}

type FormProps = {
  words: LineWords
  /** Under the title: whom it is about. */
  name: string
  /** What is saved now; an empty one can't be cleared. */
  saved: string
  /** What the field begins with, unless that is what is saved. */
  initial?: string
  maxLength: number
  /** The sheet closes after it. */
  onSave: (line: string) => Promise<void>
}

type Props = FormProps & {
  visible: boolean
  /** Whose it is: with another person the field begins anew. */
  personId: string
  onClose: () => void
}

/** One line about a person. */
export const LineSheet = ({ visible, personId, onClose, ...form }: Props) => (
  <FormSheet card visible={visible} onClose={onClose}>
    <Form key={personId} {...form} />
  </FormSheet>
)

function Form({ words, name, saved, initial = saved, maxLength, onSave }: FormProps) {
  // Another device may change the line meanwhile: what was typed here stays.
  const [typed, setTyped] = useState<string | null>(null)
  const line = typed ?? initial
  const failure = { title: useI18n().text.common.error, otherwise: words.failed }
  return (
    <SheetForm
      title={words.title}
      saveLabel={words.save}
      changed={line !== initial}
      failure={failure}
      onSave={() => onSave(line)}
      below={saved && <Clear label={words.clear} failure={failure} onClear={() => onSave('')} />}
    >
      <Txt variant="caption" tone="faint">
        {name}
      </Txt>
      <ListField
        value={line}
        onChangeText={setTyped}
        placeholder={words.placeholder}
        accessibilityLabel={words.title}
        maxLength={maxLength}
        enterKeyHint="done"
      />
      <Txt variant="caption" tone="faint">
        {words.hint}
      </Txt>
    </SheetForm>
  )
}

type ClearProps = { label: string; failure: Words; onClear: () => Promise<void> }

function Clear({ label, failure, onClear }: ClearProps) {
  const { busy, finish } = useFormSheet()
  return (
    <Pressable className={css.clear} disabled={busy} onPress={() => finish(onClear, failure)}>
      {label}
    </Pressable>
  )
}
