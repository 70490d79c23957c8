/*
 * Collects a name and at least one person for a new group, creates it and then tells who could not
 * be added. The directory answers the search, while the chosen people are kept apart from it,
 * shown as chips and marked in the list; both places change them through the same `toggle`.
 * `create` passes their ids to `make`, which opens the group, and afterwards compares what the
 * server left out with the chosen people to name them.
 */
import { memo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import { LONGEST } from '@/lib/messenger/lengths'
import type { Person } from '@/lib/messenger/records/person'
import { useMessenger } from '@/providers/messenger/context'
import { useDirectory } from '@/providers/messenger/directory'
import { BotBadge } from '@/ui/badges/BotBadge'
import { letterOf, PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { Notice } from '@/ui/kit/Notice'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { RowSkeleton } from '@/ui/kit/Skeleton'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { useSteady } from '@/ui/kit/useSteady'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import css from './GroupForm.module.css'
import { useCreate } from './useCreate'

/** A group: its name, and who is in it from the start. */
export function GroupForm() {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { group } = text
  const [name, setName] = useState('')
  const [query, setQuery] = useState('')
  // The people themselves: the search may show others by now.
  const [chosen, setChosen] = useState<readonly Person[]>([])
  const { people, loading, error } = useDirectory(query)
  const { make, busy } = useCreate()
  // Choosing somebody counts as unsaved work even without a name. It is off while busy, since
  // `make` leaves the form for the new group.
  useUnsaved((name.trim() !== '' || chosen.length > 0) && !busy)

  const title = name.trim()
  // The title is counted after trimming, and a group of nobody else can't be made here.
  const ready = title.length >= 2 && chosen.length > 0 && !busy

  // `toggle` goes straight to the memoised `PersonRow`; a function that is new on each render
  // would make all the rows render again.
  const on = useSteady({
    toggle(person: Person) {
      haptics.select()
      // Takes the person out and looks whether the list got shorter. With [A, B], toggling B
      // leaves [A], 1 < 2, so B is removed; toggling C leaves both, so C is added at the end.
      // Comparing ids matters, as a later search may bring the same person as another object.
      setChosen(now => {
        const others = now.filter(({ id }) => id !== person.id)
        return others.length < now.length ? others : [...now, person]
      })
    },
  })

  // Works out who was left out from the members themselves: with A and B chosen and only A among
  // the members, it gives [B]. If the members can't be loaded it gives an empty list, so nobody is
  // reported missing on a guess.
  async function missingIn(id: string) {
    const members = await api.listMembers(id).catch(() => null)
    const wanted = chosen.map(person => person.id)
    return members ? wanted.filter(each => !members.some(({ id }) => id === each)) : []
  }

  async function create() {
    if (!ready) return
    // Undefined means that no answer to the creation arrived; an empty list means that it did and
    // nobody was skipped. The two must stay apart, as only the first asks for the members.
    let skipped: readonly string[] | undefined
    // Gives no id when the words were refused or the attempt failed; then there is nobody to
    // report.
    const id = await make({
      kind: 'group',
      title,
      words: [name],
      async create() {
        const made = await api.createGroup(
          title,
          chosen.map(({ id }) => id),
        )
        // Kept on the side because `make` passes on only the id. It is not reached when the
        // request fails, even if the group is found afterwards.
        skipped = made.skipped
        return made.id
      },
      failed: group.createFailed,
    })
    if (!id) return
    // The answer that named them was lost, and the group found by itself.
    skipped ??= await missingIn(id)
    if (!skipped.length) return
    // Goes through `chosen` rather than `skipped`, so the names stand in the order in which they
    // were picked.
    const known = chosen.filter(({ id }) => skipped?.includes(id)).map(({ displayName }) => displayName)
    // If two were skipped but neither id belongs to a chosen person, the joined text is empty and
    // "2" stands in for the names.
    const names = known.join(', ') || String(skipped.length)
    notice(group.skippedTitle, fill(group.skippedCopy, { names }))
  }

  // People found win over loading, so a list already there stays while more is fetched.
  // Placeholders show only with no people yet, and the empty state only when nothing is loading
  // and nothing failed. An error can stand above a list that is still shown.
  return (
    <Screen
      title={group.newTitle}
      close={group.close}
      right={
        <Txt variant="callout" tone={chosen.length ? 'accent' : 'faint'} role="status">
          {fill(group.selected, { count: chosen.length })}
        </Txt>
      }
      top={
        <div className={css.top}>
          <ListGroup footer={title.length === 1 && text.dbErrors.bad_title} footerTone="danger">
            <ListField
              left={
                <Avatar
                  size={50}
                  label={title ? letterOf(title) : '·'}
                  color="var(--accent)"
                  group={!title}
                />
              }
              minHeight={58}
              value={name}
              onChangeText={setName}
              placeholder={group.namePlaceholder}
              accessibilityLabel={group.namePlaceholder}
              maxLength={LONGEST.conversation}
              autoFocus={worksWithoutFinger()}
            />
          </ListGroup>
          {chosen.length > 0 && (
            <TabStop className={css.chosen}>
              {chosen.map(person => (
                <Chip key={person.id} person={person} onPress={() => on.toggle(person)} />
              ))}
            </TabStop>
          )}
          <SearchField value={query} onChangeText={setQuery} placeholder={group.searchPlaceholder} />
        </div>
      }
      foot={
        <PrimaryButton
          icon="arrow-forward"
          label={group.create}
          disabled={!ready}
          loading={busy}
          onPress={() => void create()}
        />
      }
    >
      {error && (
        <Notice icon="cloud-offline" tone="danger">
          {error}
        </Notice>
      )}
      {people.length > 0 ? (
        <LongGroup rows={people} inset={PERSON_INSET}>
          {person => (
            <PersonRow
              person={person}
              chosen={chosen.some(({ id }) => id === person.id)}
              onToggle={on.toggle}
            />
          )}
        </LongGroup>
      ) : loading ? (
        [1, 2, 3].map(row => <RowSkeleton key={row} size={40} />)
      ) : (
        !error && <EmptyState icon="people-outline" title={group.emptyTitle} copy={group.emptyCopy} />
      )}
    </Screen>
  )
}

/**
 * Stands for a chosen person only, hence pressed from the start; pressing it removes them. It
 * shows the first word of the name: " Ann Lee " gives "Ann".
 */
const Chip = ({ person, onPress }: { person: Person; onPress: () => void }) => (
  <Pressable className={css.chip} aria-pressed onPress={onPress}>
    <Avatar
      size={52}
      label={letterOf(person.displayName)}
      color={person.avatarColor}
      url={person.avatarUrl}
    />
    <Txt variant="caption" numberOfLines={1}>
      {person.displayName.trim().split(/\s+/)[0]}
    </Txt>
  </Pressable>
)

type RowProps = { person: Person; chosen: boolean; onToggle: (person: Person) => void }

/**
 * Gets its own `chosen` as a boolean instead of the whole list, so toggling one person changes the
 * props of that row and lets the others skip rendering.
 */
const PersonRow = memo(function PersonRow({ person, chosen, onToggle }: RowProps) {
  const { bots } = useI18n().text
  return (
    <ListRow
      left={<PersonAvatar person={person} />}
      title={person.displayName}
      badge={person.isBot && <BotBadge label={bots.badge} />}
      subtitle={`@${person.velmoId}`}
      accessibilityRole="checkbox"
      checked={chosen}
      checkStyle="circle"
      onPress={() => onToggle(person)}
    />
  )
})
