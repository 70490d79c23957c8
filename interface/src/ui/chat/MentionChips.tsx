/*
 * Draws one pressable chip per member handed in and reports the pressed one through onPick. It
 * keeps no state: which members fit the typed name is settled by whoever passes the list, and an
 * empty list leaves an empty box.
 */
import type { Member } from '@/lib/messenger/areas/admin'
import { Avatar } from '@/ui/kit/Avatar'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './ChatComposer.module.css'
import measures from './metrics.module.css'

type Props = { members: readonly Member[]; edge: number; onPick: (member: Member) => void }

/**
 * Array.from splits by code points, so an emoji at the front isn't cut in half. " anna" gives "A",
 * a blank name "·".
 */
const initial = (name: string) => Array.from(name.trim())[0]?.toUpperCase() ?? '·'

/** The people whose name is being typed. */
export const MentionChips = ({ members, edge, onPick }: Props) => (
  <div className={css.mentions} style={{ paddingInline: edge }}>
    {members.map(member => (
      <Pressable
        key={member.id}
        className={`${measures.mentionChip} ${css.mention}`}
        // The text keeps the focus.
        onMouseDown={event => event.preventDefault()}
        onPress={() => onPick(member)}
      >
        <Avatar
          size={24}
          label={initial(member.displayName)}
          color={member.avatarColor}
          url={member.avatarUrl}
        />
        <Txt variant="calloutStrong" numberOfLines={1}>
          {member.displayName}
        </Txt>
        <Txt variant="callout" tone="muted" numberOfLines={1}>
          @{member.velmoId}
        </Txt>
      </Pressable>
    ))}
  </div>
)
