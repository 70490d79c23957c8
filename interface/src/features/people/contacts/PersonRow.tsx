/*
 * Draws one person as a list row: avatar, name, handle with bio, and presence. A tap on the row
 * and its chat button both run the same handler, which passes the person's id to onOpen, while a
 * long press passes it to onPeek. While opening is set, a spinner takes the place of the button,
 * but a tap on the row still reaches onOpen, so the caller has to cope with repeated taps. The
 * memo comparison at the end looks at opening and the fields of person and leaves both callbacks
 * out.
 */
import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { initialsOf } from '@/lib/media-kinds/people'
import type { Person } from '@/lib/messenger/records/person'
import { sameFields } from '@/lib/messenger/same-fields'
import { useByClock } from '@/lib/today'
import { useOnline } from '@/ui/chat/useOnline'
import { IconButton } from '@/ui/kit/IconButton'
import { ListAvatar } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Spinner } from '@/ui/kit/Spinner'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import css from './people.module.css'

export const AVATAR = 50
const HOLD_MS = 300

type Props = {
  person: Person
  /** The chat with them is on its way. */
  opening: boolean
  /** These are those of the row's last drawing: they may remember nothing that changes. */
  onOpen: (personId: string) => void
  onPeek: (personId: string) => void
}

/** Somebody to write to. The row is drawn again only when something about them has changed. */
export const PersonRow = memo(
  function PersonRow({ person, opening, onOpen, onPeek }: Props) {
    const { people, bots } = useI18n().text
    const { fill } = useI18n()
    const format = useFormat()
    const { id, displayName: name, velmoId, bio, lastSeenAt, isBot } = person
    // A bot passes null, so its lastSeenAt never reaches the hook. The choice is made in the
    // argument because a hook has to be called on every drawing.
    const online = useOnline(isBot ? null : lastSeenAt)
    // Wording for a person depends on the current time as well as on lastSeenAt, so it goes
    // through useByClock instead of being worked out from the props alone. A bot shows a fixed
    // badge text.
    const presence = useByClock(() => (isBot ? bots.badge : format.presence(lastSeenAt)))
    const open = () => onOpen(id)
    return (
      <ListRow
        left={
          <ListAvatar size={AVATAR}>
            <AvatarDecor
              size={AVATAR}
              worn={42}
              decoration={person.decoration}
              label={initialsOf(name)}
              color={person.avatarColor}
              url={person.avatarUrl}
              online={online}
            />
          </ListAvatar>
        }
        title={name}
        subtitle={
          <span className={css.about}>
            <span>{[`@${velmoId}`, bio].filter(Boolean).join(' · ')}</span>
            <span className={online ? css.online : undefined}>{presence}</span>
          </span>
        }
        subtitleLines={0}
        accessibilityLabel={[name, `@${velmoId}`, presence].filter(Boolean).join(', ')}
        accessory={
          opening ? (
            <span className={css.opening}>
              <Spinner size={20} />
            </span>
          ) : (
            <IconButton
              icon="chatbubble-outline"
              tone="plain"
              accessibilityLabel={fill(people.write, { name })}
              onPress={open}
            />
          )
        }
        delayLongPress={HOLD_MS}
        onPress={open}
        onLongPress={() => onPeek(id)}
      />
    )
  },
  (before, after) => before.opening === after.opening && sameFields(before.person, after.person),
)
