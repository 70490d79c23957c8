/*
 * Draws the person's own tile first and then one tile for each other author, inside a single tab
 * stop. `split` separates the two groups, and the ring around a tile tells whether something
 * unseen is left. Pressing the own tile opens the person's stories when there are some and asks to
 * add one otherwise; while `busy` it is disabled and shows a spinner. No state is kept here:
 * presses go out through `onOpen` and `onAdd`.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import type { Profile } from '@/lib/messenger/records/person'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { Pressable, type PressableProps } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { initialOf, split } from './authors'
import css from './Stories.module.css'

type Props = {
  authors: readonly StoryAuthor[]
  /**
   * Without a profile the own entry in `authors` stands in for name, colour and picture. With one,
   * its `avatarUrl` counts even when empty, so the entry's picture is not used then.
   */
  me?: Profile
  onOpen: (author: StoryAuthor) => void
  onAdd: () => void
  busy: boolean
}

/** Everybody who has stories, behind the person's own. */
export function StoriesRow({ authors, me, onOpen, onAdd, busy }: Props) {
  const { stories } = useI18n().text
  const { own, others } = split(authors)
  // Falsy both without an own entry and with a total of 0; either way there is no ring and a press
  // adds.
  const live = own && own.total > 0
  return (
    <TabStop className={css.row} role="group" aria-label={stories.stack}>
      <Tile
        ring={live ? 'fresh' : 'none'}
        label={busy ? stories.publishing : stories.you}
        name={me?.displayName || own?.displayName || stories.you}
        color={me?.avatarColor || own?.avatarColor || 'var(--brand)'}
        url={me ? me.avatarUrl : own?.avatarUrl}
        accessibilityLabel={busy ? stories.publishing : stories.mine}
        aria-busy={busy || undefined}
        disabled={busy}
        onPress={() => (live ? onOpen(own) : onAdd())}
        onLongPress={onAdd}
        onMenu={onAdd}
      >
        <span className={css.badge}>{busy ? <Spinner size={12} /> : <Icon name="add" size={14} />}</span>
      </Tile>
      {others.map(author => (
        <Tile
          key={author.authorId}
          ring={author.unseen > 0 ? 'fresh' : 'seen'}
          label={author.displayName.split(' ')[0]!}
          name={author.displayName}
          color={author.avatarColor}
          url={author.avatarUrl}
          accessibilityLabel={author.displayName}
          onPress={() => onOpen(author)}
        />
      ))}
    </TabStop>
  )
}

type TileProps = Omit<PressableProps, 'color'> & {
  ring: 'fresh' | 'seen' | 'none'
  /**
   * The words under the avatar, while `name` gives the initial: "Ann Lee" has the label "Ann" and
   * the initial "A".
   */
  label: string
  name: string
  color: string
  url?: string | null
  children?: ReactNode
}

/**
 * Whatever the tile does not use itself goes on to `Pressable`, and `children` lie inside the
 * ring, over or beside the avatar.
 */
function Tile({ ring, label, name, color, url, children, ...press }: TileProps) {
  return (
    <Pressable className={css.tile} {...press}>
      <span className={css.ring} data-ring={ring}>
        <span className={css.hole}>
          <Avatar label={initialOf(name)} color={color} url={url} size={48} />
        </span>
        {children}
      </span>
      <Txt variant="caption" tone="muted" numberOfLines={1} className={css.label}>
        {label}
      </Txt>
    </Pressable>
  )
}
