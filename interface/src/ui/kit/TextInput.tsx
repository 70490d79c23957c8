import type { InputHTMLAttributes, KeyboardEvent, LabelHTMLAttributes, Ref } from 'react'
import { isComposing } from '@/lib/keys'
import styles from './TextInput.module.css'

export type TextInputElement = HTMLInputElement | HTMLTextAreaElement

type KeyboardType =
  'default' | 'email-address' | 'numeric' | 'number-pad' | 'decimal-pad' | 'phone-pad' | 'url'

const inputModes: Record<KeyboardType, InputHTMLAttributes<HTMLInputElement>['inputMode']> = {
  default: undefined,
  'email-address': 'email',
  numeric: 'numeric',
  'number-pad': 'numeric',
  'decimal-pad': 'decimal',
  'phone-pad': 'tel',
  url: 'url',
}

export type TextInputProps = Omit<
  InputHTMLAttributes<TextInputElement>,
  'onChange' | 'onSubmit' | 'autoCorrect' | 'readOnly' | 'type' | 'size'
> & {
  value?: string
  onChangeText?: (text: string) => void
  /** Enter, where the input has one line. */
  onSubmitEditing?: (text: string) => void
  multiline?: boolean
  editable?: boolean
  secureTextEntry?: boolean
  autoCorrect?: boolean
  keyboardType?: KeyboardType
  accessibilityLabel?: string
  ref?: Ref<TextInputElement>
}

/** The input under every field. A multiline one grows with its text. */
export function TextInput({
  onChangeText,
  onSubmitEditing,
  multiline,
  editable = true,
  secureTextEntry,
  autoCorrect = true,
  keyboardType = 'default',
  accessibilityLabel,
  className = '',
  onKeyDown,
  ref,
  ...rest
}: TextInputProps) {
  const key = (event: KeyboardEvent<TextInputElement>) => {
    onKeyDown?.(event)
    // While an input method composes, Enter accepts its proposal.
    if (event.key !== 'Enter' || event.defaultPrevented || isComposing(event.nativeEvent)) return
    if (!onSubmitEditing || multiline) return
    event.preventDefault()
    if (!event.repeat) onSubmitEditing(event.currentTarget.value)
  }
  const shared = {
    spellCheck: autoCorrect,
    autoComplete: 'off',
    ...rest,
    ref: ref as Ref<never>,
    className: `${styles.input} ${multiline ? styles.multiline : ''} ${className}`,
    'aria-label': accessibilityLabel ?? rest.placeholder,
    readOnly: !editable,
    autoCorrect: autoCorrect ? 'on' : 'off',
    inputMode: inputModes[keyboardType],
    onKeyDown: key,
    onChange: (event: { currentTarget: TextInputElement }) => onChangeText?.(event.currentTarget.value),
  }
  return multiline ? (
    <textarea rows={1} {...shared} />
  ) : (
    <input type={secureTextEntry ? 'password' : 'text'} {...shared} />
  )
}

/** What stands around an input: a press anywhere in it puts the caret there. */
export function FieldBox(props: LabelHTMLAttributes<HTMLLabelElement>) {
  // biome-ignore lint/a11y/noLabelWithoutControl: the input is among the children.
  return <label {...props} />
}
