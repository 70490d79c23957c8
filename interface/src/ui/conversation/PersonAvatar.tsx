import { Avatar } from '@/ui/kit/Avatar'
import { ListAvatar } from '@/ui/kit/ListGroup'
import { avatarInset } from '@/ui/kit/list-metrics'

const SIZE = 40

/** Where separators begin beside it. */
export const PERSON_INSET = avatarInset(SIZE)

export const letterOf = (name: string) => [...name][0]?.toUpperCase() ?? '?'

type Props = { person: { displayName: string; avatarColor: string; avatarUrl?: string } }

export const PersonAvatar = ({ person }: Props) => (
  <ListAvatar size={SIZE}>
    <Avatar
      size={SIZE}
      label={letterOf(person.displayName)}
      color={person.avatarColor}
      url={person.avatarUrl}
    />
  </ListAvatar>
)
