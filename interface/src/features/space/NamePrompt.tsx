import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { ListField } from '@/ui/kit/ListField'

type FormProps = {
  title: string
  initial?: string
  placeholder?: string
  maxLength?: number
  /** Asks for a web address. */
  url?: boolean
  /** Gets the text without blanks at its ends. While it fails the prompt stays open, and tells `refusal`. */
  onDone: (text: string) => void
  refusal?: string
}

type Props = FormProps & { visible: boolean; onClose: () => void }

/** Asks for one line of text. */
export const NamePrompt = ({ visible, onClose, ...form }: Props) => (
  <FormSheet card visible={visible} onClose={onClose}>
    <Form {...form} />
  </FormSheet>
)

function Form({ title, initial = '', placeholder, maxLength = 60, url = false, onDone, refusal }: FormProps) {
  const { space } = useI18n().text
  const [typed, setTyped] = useState(initial)
  const name = typed.trim()
  return (
    <SheetForm
      title={title}
      saveLabel={space.done}
      canSave={name !== ''}
      changed={typed !== initial}
      failure={{ otherwise: refusal }}
      onSave={() => onDone(name)}
    >
      <ListField
        value={typed}
        onChangeText={setTyped}
        placeholder={placeholder}
        accessibilityLabel={title}
        maxLength={maxLength}
        enterKeyHint="done"
        {...(url && { keyboardType: 'url', autoCapitalize: 'none', autoCorrect: false })}
      />
    </SheetForm>
  )
}
