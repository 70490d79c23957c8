/*
 * Covers a film with a spinner and the percentage sent so far, and offers a cancel button only
 * where the caller passes `onCancel`.
 */
import { useI18n } from '@/i18n/i18n'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './films.module.css'

/** Over a film that is still on its way. */
export function Uploading({ progress, onCancel }: { progress: number; onCancel?: () => void }) {
  const { text, fill } = useI18n()
  const { chat } = text
  // Progress runs from 0 to 1 and is rounded: 0.256 reads as 26 percent.
  return (
    <span className={css.uploading}>
      <Spinner size={28} />
      {fill(chat.uploading, { percent: Math.round(100 * progress) })}
      {onCancel && (
        <Pressable
          className={css.cancel}
          accessibilityLabel={chat.cancelUpload}
          hitSlop={6}
          onPress={onCancel}
        >
          <Icon name="close" size={18} />
        </Pressable>
      )}
    </span>
  )
}
