import type { ComponentType } from 'react'
import { latinDigits } from '@/lib/text/digits'
import { ListField } from './ListField'
import type { TextInputProps } from './TextInput'

export const SIX_DIGITS = 6

type Props = TextInputProps & {
  onChangeText: (digits: string) => void
  Field?: ComponentType<TextInputProps>
}

/** For the code of an authenticator app, however it is written or pasted. */
export const SixDigits = ({ onChangeText, Field = ListField, ...field }: Props) => (
  <Field
    name="code"
    autoComplete="one-time-code"
    keyboardType="number-pad"
    {...field}
    // A length of the field's own would cut what is pasted before its blanks are gone.
    onChangeText={typed => onChangeText(latinDigits(typed).replace(/\D/g, '').slice(0, SIX_DIGITS))}
  />
)
