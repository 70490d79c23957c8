/*
 * Shows the blocked people as a list and lets each one be unblocked after a question. The screen
 * and its rows share one followed list: the screen reads it through useFollowed, and a row changes
 * it through the same object, so the row itself holds no copy of the list. Loading, failure, an
 * empty list and a filled list are told apart by the value and the error together.
 */
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import type { Person } from '@/lib/messenger/records/person'
import { useContactName } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { avatarInset } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { LoadFailed } from './LoadFailed'

const followed = createFollowed<Person[]>({ ask: api => api.listBlocked() })

const AVATAR = 40

/** The people one has blocked, each with the way back. */
export function BlockedScreen() {
  const { privacy } = useI18n().text
  // An error takes the place of the list only while value is null. Once a list is there, it stays
  // on screen even if an error comes with it.
  const { value, error, loading, reload } = useFollowed(followed)
  return (
    <Screen title={privacy.blocked} narrow>
      {loading && <Loading />}
      {error !== null && value === null && (
        <ListGroup>
          <LoadFailed error={error} onRetry={reload} />
        </ListGroup>
      )}
      {value?.length === 0 && (
        <EmptyState icon="hand-left" title={privacy.blockedEmpty} copy={privacy.blockedEmptyCopy} />
      )}
      {value !== null && value.length > 0 && (
        <ListGroup inset={avatarInset(AVATAR)}>
          {value.map(person => (
            <BlockedRow key={person.id} person={person} />
          ))}
        </ListGroup>
      )}
    </Screen>
  )
}

function BlockedRow({ person }: { person: Person }) {
  const { id, displayName, velmoId, avatarColor, avatarUrl } = person
  const { privacy } = useI18n().text
  // Only a missing contact name falls back to displayName; an empty one would be kept, since ??
  // lets it through.
  const name = useContactName(id) ?? displayName
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const unblock = () =>
    attempt(
      () =>
        followed('').change(api, {
          // The request names the person by id, and accept drops that same id from the list, so
          // the two must agree.
          request: () => api.unblockPerson(id),
          accept: people => people.filter(each => each.id !== id),
        }),
      { otherwise: privacy.unblockFailed, mark: id },
    )
  const ask = () =>
    askConfirm(privacy.unblockQuestion, privacy.unblockCopy, {
      label: privacy.unblock,
      onPress: () => void unblock(),
    })
  // Destructuring a string takes a whole code point, so a leading emoji isn't cut in half. "anna"
  // gives "a", shown as "A"; an empty name gives "?".
  const [first = '?'] = name
  return (
    <ListRow
      left={
        <ListAvatar size={AVATAR}>
          <Avatar label={first.toUpperCase()} color={avatarColor} url={avatarUrl} size={AVATAR} />
        </ListAvatar>
      }
      title={name}
      subtitle={`@${velmoId}`}
      value={privacy.unblock}
      chevron={false}
      loading={busy !== null}
      onPress={ask}
    />
  )
}
