/*
 * Draws a person's avatar for a list row, with the inset that lines up separators beside it.
 */
import { ListAvatar } from '@/ui/kit/ListGroup'
import { avatarInset } from '@/ui/kit/list-metrics'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'

const SIZE = 40

/** Where separators begin beside it. */
export const PERSON_INSET = avatarInset(SIZE)

/**
 * Spreading splits by code point, so an emoji made of two UTF-16 units isn't cut in half. An empty
 * name gives "?".
 */
export const letterOf = (name: string) => [...name][0]?.toUpperCase() ?? '?'

type Props = {
  person: { displayName: string; avatarColor: string; avatarUrl?: string; decoration?: string | null }
}

export const PersonAvatar = ({ person }: Props) => (
  <ListAvatar size={SIZE}>
    <AvatarDecor
      size={SIZE}
      worn={32}
      decoration={person.decoration}
      label={letterOf(person.displayName)}
      color={person.avatarColor}
      url={person.avatarUrl}
    />
  </ListAvatar>
)
