import type { IconName } from './glyphs'

/** One command of a menu that belongs to a button or a point. */
export type PopoverItem = {
  key: string
  icon: IconName
  label: string
  /** A short value at the row's end. */
  detail?: string
  /** A check mark in its place. */
  checked?: boolean
  /** Stands in the second group. */
  danger?: boolean
  /** Runs once the menu has closed. */
  onPress: () => void
}
