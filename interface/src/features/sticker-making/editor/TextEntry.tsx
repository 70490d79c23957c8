/*
 * Takes the text for a sticker in a sheet over the editor, beginning with the text passed in. The
 * field keeps the value for drawing and copies it into a ref of the outer component. Backdrop,
 * back request, button and keys all end in the same done, which reads that ref.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from '@/ui/kit/AppModal'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SheetBackdrop, SheetRise } from '@/ui/kit/sheet'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { TEXT_LENGTH } from './edit'
import css from './editor.module.css'

type Props = {
  /** What stands there already; null: closed. */
  text: string | null
  /** However one leaves, what is typed counts. */
  onDone: (text: string) => void
}

/** Over the editor, while a text for the sticker is typed. */
export function TextEntry({ text, onDone }: Props) {
  const { stickerEditor } = useI18n().text
  // Lives out here because the backdrop and the modal can finish too, and they do not see the
  // field's state.
  const typed = useRef('')
  const done = () => onDone(typed.current)
  return (
    <AppModal
      visible={text !== null}
      transparent
      animationType="fade"
      lock="keep"
      accessibilityLabel={stickerEditor.text}
      onRequestClose={done}
    >
      <SheetBackdrop onPress={done} />
      {text !== null && <Field text={text} typed={typed} onDone={done} />}
    </AppModal>
  )
}

type FieldProps = { text: string; typed: { current: string }; onDone: () => void }

/**
 * Mounted only while open, so every opening starts from the text given; a later change of text
 * alone would not reach value.
 */
function Field({ text, typed, onDone }: FieldProps) {
  const { common, stickerEditor } = useI18n().text
  const [value, setValue] = useState(text)
  const field = useRef<TextInputElement>(null)
  // Runs on opening as well, so leaving without typing gives back the text as it was and not the
  // one typed last time.
  useEffect(() => {
    typed.current = value
  }, [typed, value])
  // Only on opening: selecting again after each letter would make the next one replace it.
  useEffect(() => {
    field.current!.focus()
    field.current!.select()
  }, [])
  return (
    <SheetRise className={css.entry}>
      <Glass strong contentClassName={css.card}>
        <TextInput
          ref={field}
          multiline
          className={css.field}
          dir="auto"
          value={value}
          maxLength={TEXT_LENGTH}
          placeholder={stickerEditor.textPlaceholder}
          accessibilityLabel={stickerEditor.textPlaceholder}
          onChangeText={setValue}
          onKeyDown={event => {
            // Enter alone makes a new line; with Ctrl or Cmd it finishes.
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
            event.preventDefault()
            onDone()
          }}
        />
        <PrimaryButton label={common.done} onPress={onDone} />
      </Glass>
    </SheetRise>
  )
}
