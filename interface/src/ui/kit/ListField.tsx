/*
 * Lays out a text input in a FieldBox, with optional content at either end and a fixed prefix
 * before the input. What it doesn't use itself goes on to TextInput; className and style also land
 * on the input, not on the box, and a minHeight inside style wins over the prop.
 */
import type { ReactNode } from 'react'
import styles from './ListField.module.css'
import { FieldBox, TextInput, type TextInputProps } from './TextInput'

type Props = Omit<TextInputProps, 'prefix'> & {
  /** A fixed text before what is typed. */
  prefix?: string
  left?: ReactNode
  accessory?: ReactNode
  minHeight?: number
}

/** A row to type in. */
export function ListField({ prefix, left, accessory, minHeight, className = '', style, ...input }: Props) {
  return (
    <FieldBox className={`${styles.row} ${input.multiline ? styles.multiline : ''}`}>
      {left && <span className={styles.left}>{left}</span>}
      <span className={styles.typed}>
        {prefix && <span className={styles.prefix}>{prefix}</span>}
        <TextInput {...input} className={`${styles.input} ${className}`} style={{ minHeight, ...style }} />
      </span>
      {accessory && <span className={styles.accessory}>{accessory}</span>}
    </FieldBox>
  )
}
