/*
 * Draws one button out of the person's avatar, a few other authors and a count of the rest.
 * `stackOf` decides who appears, and the rings are drawn from the same numbers. The button keeps
 * no state: `open` is only announced, and a press gives a haptic tick before `onPress` hands the
 * decision to the owner.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import type { Profile } from '@/lib/messenger/records/person'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { initialOf, stackOf } from './authors'
import css from './Stories.module.css'

type Props = {
  authors: readonly StoryAuthor[]
  me?: Profile
  /** The drawer is open. */
  open: boolean
  busy: boolean
  onPress: () => void
}

/** The person and whoever has something new, in the room of a few buttons. */
export function StoriesStack({ authors, me, open, busy, onPress }: Props) {
  const { stories } = useI18n().text
  const { newStories } = useFormat()
  // With five authors who have 2, 1, 4, 1 and 1 unseen stories, three are shown, `more` is 2 and
  // `count` is 9: one counts people, the other stories. When nobody has anything unseen, the first
  // three others appear with a seen ring and no number follows.
  const { own, shown, more, newStories: count } = stackOf(authors)
  // Unlike the row, this does not fall back to the own entry; without a profile the initial comes
  // from the words for one's own stories.
  const face = {
    label: initialOf(me?.displayName || stories.mine),
    color: me?.avatarColor || 'var(--brand)',
    url: me?.avatarUrl,
  }
  return (
    <ScalePressable
      className={css.stack}
      hitSlop={8}
      accessibilityLabel={newStories(count)}
      aria-expanded={open}
      aria-busy={busy || undefined}
      onPress={() => {
        haptics.select()
        onPress()
      }}
    >
      <span className={css.bubble} data-ring={own && own.total > 0 ? 'fresh' : 'none'}>
        <Avatar {...face} size={24} />
        {busy ? (
          <span className={css.working}>
            <Spinner size={12} />
          </span>
        ) : (
          <span className={css.plus}>
            <Icon name="add" size={11} />
          </span>
        )}
      </span>
      {shown.map(({ authorId, displayName, avatarColor, avatarUrl, unseen }) => (
        <span key={authorId} className={css.bubble} data-ring={unseen > 0 ? 'fresh' : 'seen'}>
          <Avatar label={initialOf(displayName)} color={avatarColor} url={avatarUrl} size={24} />
        </span>
      ))}
      {more > 0 && (
        <Txt variant="caption" tone="muted" className={css.more}>
          +{more}
        </Txt>
      )}
    </ScalePressable>
  )
}
