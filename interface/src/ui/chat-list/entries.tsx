/*
 * Draws the row that leads into the archive and the one that leads back out. Both take their words
 * from the start texts, keep no state of their own and call `onPress` without the press event, so
 * a handler with optional arguments gets none.
 */
import { useFormat } from '@/i18n/format'
import { useStartI18n } from '@/i18n/start'
import { Badge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './entries.module.css'

type ArchiveProps = { count: number; unread: number; onPress: () => void }

/** Leads into the archive. */
export function ArchiveEntry({ count, unread, onPress }: ArchiveProps) {
  const { chats } = useStartI18n().text
  // The number already put into words, used twice: under the title and in the accessibility label,
  // so that both say the same.
  const many = useFormat().chats(count)
  return (
    <Pressable
      className={css.entry}
      accessibilityLabel={`${chats.archiveTitle}, ${many}`}
      onPress={() => onPress()}
    >
      <span className={css.icon}>
        <Icon name="archive" size={24} />
      </span>
      <span className={css.texts}>
        <Txt variant="bodyStrong">{chats.archiveTitle}</Txt>
        <Txt variant="callout" tone="muted">
          {many}
        </Txt>
      </span>
      <Badge count={unread} tone="muted" />
    </Pressable>
  )
}

/** Leads out of it. */
export function ArchiveBack({ onPress }: { onPress: () => void }) {
  const { chats } = useStartI18n().text
  return (
    <Pressable className={css.back} onPress={() => onPress()}>
      <Icon name="chevron-back" size={22} />
      <Txt className={css.backLabel}>{chats.archiveBack}</Txt>
      <Txt className={css.caption} variant="caption" tone="faint">
        {chats.archiveTitle}
      </Txt>
    </Pressable>
  )
}
