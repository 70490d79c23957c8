/*
 * Draws a controlled search input with an icon, a clear button and room for more behind the text.
 * The text lives with the caller: typing and clearing both go through `onChangeText`. The same
 * content stands either in a flat box or on glass.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { useStartI18n } from '@/i18n/start'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import { Pressable } from './Pressable'
import styles from './SearchField.module.css'
import { FieldBox, TextInput, type TextInputElement } from './TextInput'

type Props = {
  value: string
  onChangeText: (text: string) => void
  placeholder?: string
  icon?: IconName
  autoCapitalize?: 'none' | 'sentences' | 'words' | 'characters'
  /** A quiet box in place of glass. */
  flat?: boolean
  /**
   * Gets the browser's own event, not React's.
   */
  onKeyDown?: (event: KeyboardEvent) => void
  /** Focuses the field whenever it changes, except to nothing. */
  focusSignal?: number | string | boolean
  className?: string
  /** Behind the text. */
  children?: ReactNode
}

export function SearchField({
  value,
  onChangeText,
  placeholder,
  icon = 'search',
  autoCapitalize = 'none',
  flat = false,
  onKeyDown,
  focusSignal,
  className = '',
  children,
}: Props) {
  const { text } = useStartI18n()
  const input = useRef<TextInputElement>(null)
  useEffect(() => {
    // Runs on mount as well, so a signal that is set from the start focuses at once. Setting the
    // same value again does nothing; a counter can ask repeatedly.
    if (focusSignal) input.current?.focus()
  }, [focusSignal])

  const inside = (
    <>
      <Icon name={icon} size={18} color="var(--text-faint)" />
      <TextInput
        ref={input}
        className={flat ? '' : styles.callout}
        value={value}
        onChangeText={onChangeText}
        placeholder={placeholder}
        autoCapitalize={autoCapitalize}
        autoCorrect={false}
        enterKeyHint="search"
        onKeyDown={event => onKeyDown?.(event.nativeEvent)}
      />
      {children}
      {value && (
        <Pressable
          className={styles.clear}
          hitSlop={8}
          accessibilityLabel={text.chat.searchClear}
          onPress={() => {
            // The button goes once the value is empty, so the focus is put back into the field,
            // ready for typing.
            onChangeText('')
            input.current?.focus()
          }}
        >
          <Icon name="close-circle" size={18} />
        </Pressable>
      )}
    </>
  )
  if (flat) return <FieldBox className={`${styles.field} ${styles.flat} ${className}`}>{inside}</FieldBox>
  return (
    <Glass soft radius={24} className={`${styles.glass} ${className}`}>
      <FieldBox className={styles.field}>{inside}</FieldBox>
    </Glass>
  )
}
