/*
 * Shows a field for an address after an "@", with a footer that spells out the link and an icon
 * that tells whether the address is valid. The field holds the text just as the parent passes it
 * in, while the link and the icon go by its cleaned form. The parent owns the value and gets each
 * change through `onChange`.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { config } from '@/lib/config'
import { cleanHandle, HANDLE_LENGTH, isHandle } from '@/lib/links/handle'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'

type Props = {
  value: string
  onChange: (typed: string) => void
  onSubmit: () => void
  placeholder: string
  editable?: boolean
  header?: ReactNode
  /** With "{link}" where the address leads to. */
  hint: string
  /** Says how an address may look. */
  explains?: boolean
  autoFocus?: boolean
}

/** An address as it is typed, with the link that it makes. */
export function AddressField(props: Props) {
  const { value, onChange, onSubmit, placeholder, editable = true, header, hint, explains = true } = props
  const { text, fill } = useI18n()
  const { handle: texts } = text
  // Derived on each draw and not handed back, so the parent has to clean the value itself before
  // it uses it.
  const handle = cleanHandle(value)
  const good = isHandle(handle)
  // While nothing usable is typed the link ends in "name" as an example, and the icon is left out.
  const link = `${config.webHost}/c/${handle || 'name'}`
  return (
    <ListGroup
      header={header}
      footer={[explains && texts.lead, fill(hint, { link })].filter(Boolean).join('\n\n')}
    >
      <ListField
        prefix="@"
        value={value}
        onChangeText={onChange}
        onSubmitEditing={onSubmit}
        placeholder={placeholder}
        accessibilityLabel={texts.title}
        editable={editable}
        autoFocus={props.autoFocus}
        maxLength={HANDLE_LENGTH}
        autoCapitalize="none"
        autoCorrect={false}
        enterKeyHint="done"
        accessory={
          editable &&
          handle && (
            <Icon
              name={good ? 'checkmark-circle' : 'alert-circle'}
              size={20}
              color={good ? 'var(--positive)' : 'var(--danger)'}
              accessibilityLabel={good ? texts.valid : texts.invalid}
            />
          )
        }
      />
    </ListGroup>
  )
}
