/*
 * Stacks an icon, a title and, where given, a text and up to two actions, to fill a place that has
 * nothing to list. The first action is a full button, the second a lighter one beneath it.
 */
import styles from './EmptyState.module.css'
import type { IconName } from './glyphs'
import { Icon } from './Icon'
import { Pressable } from './Pressable'
import { PrimaryButton } from './PrimaryButton'
import { Txt } from './Txt'
import { useCenteredStyle } from './text-direction'

/**
 * Spread as it is into `PrimaryButton`, so its field names must match that button's props.
 */
type Action = { label: string; onPress: () => void }

/**
 * The two actions don't depend on each other: `secondary` shows without `action` too.
 */
type Props = { icon: IconName; title: string; copy?: string; action?: Action; secondary?: Action }

/** What a screen shows in place of an empty list. */
export function EmptyState({ icon, title, copy, action, secondary }: Props) {
  const centered = useCenteredStyle()
  return (
    <div className={styles.empty}>
      <span className={styles.tile}>
        <Icon name={icon} size={32} />
      </span>
      <Txt className={styles.title} variant="headline" style={centered}>
        {title}
      </Txt>
      {copy && (
        <Txt variant="callout" tone="muted" style={centered}>
          {copy}
        </Txt>
      )}
      {action && (
        <div className={styles.action}>
          <PrimaryButton {...action} />
        </div>
      )}
      {secondary && (
        <Pressable className={styles.secondary} hitSlop={8} onPress={secondary.onPress}>
          {secondary.label}
        </Pressable>
      )}
    </div>
  )
}
