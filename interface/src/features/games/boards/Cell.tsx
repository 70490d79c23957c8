import type { ReactNode } from 'react'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'

type CellProps = {
  /** Only to look at: in a chat's card, which is a button itself. */
  picture?: boolean
  className?: string
  /** As it is read out. */
  label: string
  /** What a style sheet asks for. */
  mark?: string
  /** Without it nothing can be played here now; the keyboard stays where it is meanwhile. */
  onPress?: () => void
  children?: ReactNode
}

/** A place on a board. */
export const Cell = ({ picture, className, label, mark, onPress, children }: CellProps) =>
  picture ? (
    <span className={className} data-mark={mark}>
      {children}
    </span>
  ) : (
    <Pressable
      className={className}
      data-mark={mark}
      accessibilityLabel={label}
      disabled={!onPress}
      onPress={onPress}
    >
      {children}
    </Pressable>
  )

/** What the places stand on. */
export const boardElement = (picture?: boolean) => (picture ? 'div' : TabStop)
