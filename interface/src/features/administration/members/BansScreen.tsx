/*
 * Shows who is banned from a conversation and lets them be unblocked. The lists are kept in a
 * followed store by conversation id; the screen reads the id from the route and puts the list
 * behind a gate. Lifting a ban goes through the store's `change`, so the request and the removal
 * of the row belong together.
 */
import { writeDate } from '@/i18n/dates'
import { useI18n } from '@/i18n/i18n'
import { askWhileSeen } from '@/lib/app-active'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { BannedMember } from '@/lib/messenger/areas/admin'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { useAttempt } from '@/ui/kit/useAttempt'

/** A ban that was lifted is gone at once, and the next visit asks anew. */
const lists = createFollowed<BannedMember[]>({
  // Asked per conversation: the id given to `useFollowed` arrives here and in `listen`.
  ask: (api, id) => api.listBans(id),
  // Whoever is banned leaves the members; of the end of a ban nobody tells.
  listen: (api, id, changed) => [api.watchMembers(id, changed), askWhileSeen(changed)],
  rests: true,
})

/** Who is kept out of a group or channel. */
export function BansScreen() {
  // The same id serves the gate and the list, so the rights are checked for the conversation whose
  // bans are shown.
  const id = textOf(useParams().id)
  const { members } = useI18n().text
  return (
    <ConversationGate id={id} need="members" title={members.bans}>
      <Bans id={id} />
    </ConversationGate>
  )
}

/**
 * A component of its own inside the gate, so its hooks, and with them the request for the bans,
 * belong to what the gate lets through.
 */
function Bans({ id }: { id: string }) {
  const api = useMessenger()
  const { text, fill, locale } = useI18n()
  const { members, common } = text
  // Names from the person's contacts, laid over the rows only when drawing. The stored list keeps
  // what the server sent.
  const names = useContactNames()
  const { value, error, reload, change } = useFollowed(lists, id)
  const { attempt, busy } = useAttempt()

  // Builds the line under the name from up to three parts: handle, end of the ban and reason.
  // Without a handle or a reason that part drops out together with its dot, so a row with neither
  // shows just the end.
  function about({ velmoId, bannedUntil, banReason }: BannedMember) {
    // Without `bannedUntil` there is no date to write, and the next line falls back to the text
    // for a ban without end.
    const date = bannedUntil && writeDate(new Date(bannedUntil), 'dayClock', locale)
    const end = date ? fill(members.bannedUntil, { date }) : members.bannedForever
    return [velmoId && `@${velmoId}`, end, banReason].filter(Boolean).join(' · ')
  }

  // Called once the question is answered. The person's id is the mark, so the spinner shows on
  // that row alone.
  async function unblock(person: BannedMember) {
    const request = () => api.unbanMember(id, person.id)
    // Works on the list it is handed and not on the `value` of the render, which may be older by
    // the time the answer comes. Filtering by id does no harm if the person is already gone.
    const accept = (now: BannedMember[]) => now.filter(each => each.id !== person.id)
    // The haptic answer comes only after success; a failure is announced under the title given
    // here.
    if (await attempt(() => change({ request, accept }), { title: members.unblock, mark: person.id }))
      haptics.select()
  }

  // `value &&` passes a list that hasn't arrived on as it is. An empty array would stand for
  // nobody being banned.
  return (
    <ListScreen
      title={members.bans}
      rows={value && withPeopleNames(value, names)}
      error={error}
      onRetry={reload}
      inset={PERSON_INSET}
      empty={
        <EmptyState icon="hand-left-outline" title={members.bansEmptyTitle} copy={members.bansEmptyCopy} />
      }
    >
      {person => (
        <ListRow
          left={<PersonAvatar person={person} />}
          title={person.displayName}
          subtitle={about(person)}
          subtitleLines={2}
          value={members.unblock}
          chevron={false}
          loading={busy === person.id}
          onPress={() =>
            askConfirm(
              members.unblock,
              person.displayName,
              { label: members.unblock, onPress: () => void unblock(person) },
              common.cancel,
            )
          }
        />
      )}
    </ListScreen>
  )
}
