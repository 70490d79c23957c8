/*
 * Shows the people one can write to, and with them the channels and groups that the search finds.
 * One query feeds both lookups, whose results are drawn in separate sections. Pressing a person
 * opens the chat through `useOpening`, while peeking stores them here and hands them to `Peek`.
 * Coming back to the screen reloads the directory.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { Person } from '@/lib/messenger/records/person'
import { useAuth } from '@/providers/auth/auth'
import { useDirectory } from '@/providers/messenger/directory'
import { router, useFocused } from '@/router/router'
import { ChannelEntry } from '@/ui/chat-list/ChannelEntry'
import { useFoundChannels } from '@/ui/chat-list/useFoundChannels'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListAvatar, ListFooter, ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { avatarInset } from '@/ui/kit/list-metrics'
import { Notice } from '@/ui/kit/Notice'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { RowSkeleton } from '@/ui/kit/Skeleton'
import { useSteady } from '@/ui/kit/useSteady'
import { Peek } from './Peek'
import { AVATAR, PersonRow } from './PersonRow'
import css from './people.module.css'
import { useOpening } from './use-opening'

const INSET = avatarInset(AVATAR)

/** Whom one can write to. It stands in a tab and, with a way back, as a screen. */
export function PeopleScreen() {
  const { text } = useI18n()
  const [query, setQuery] = useState('')
  const { people, loading, error, reload } = useDirectory(query)
  const channels = useFoundChannels(query)
  const chats = useOpening()
  // The person whose chat is previewed; null keeps the preview closed.
  const [peeked, peek] = useState<Person | null>(null)
  useFreshOnReturn(reload)

  // Handlers for the rows, which know only an id. For a peek the id is looked up in the people
  // listed now; if they have gone from the list meanwhile, null leaves the preview closed.
  const on = useSteady({
    open: (personId: string) => void chats.open(personId),
    peek: (personId: string) => peek(people.find(({ id }) => id === personId) ?? null),
  })
  // Whatever isn't a group goes under channels, so each place found lands in exactly one section.
  // Channels come first, and a section without places is left out, header included.
  const found = [
    [text.channels.section, channels.filter(({ kind }) => kind !== 'group')],
    [text.channels.groupsSection, channels.filter(({ kind }) => kind === 'group')],
  ] as const
  // Spaces alone count as no search, so the saved messages stay in view.
  const blank = !query.trim()
  // Placeholders are for the first load only: when a reload starts with people on screen, they
  // stay and nothing flickers.
  const waiting = loading && !people.length
  // The header above the people is needed only to part them from channels or groups; alone, they
  // stand without it. `Nobody` waits until loading has ended without an error, but it looks at
  // people only, so it can show below channels that were found.
  return (
    <Screen
      title={text.people.title}
      right={<Me />}
      top={
        <SearchField
          value={query}
          onChangeText={setQuery}
          icon="at"
          placeholder={text.people.searchPlaceholder}
        />
      }
    >
      {error && (
        <Notice icon="cloud-offline" tone="danger">
          {error}
        </Notice>
      )}
      {blank && <Saved opening={chats.isOpeningSaved} onPress={() => void chats.openSaved()} />}
      {found.map(
        ([header, places]) =>
          places.length > 0 && (
            <ListGroup key={header} header={header} inset={INSET}>
              {places.map(channel => (
                <ChannelEntry
                  key={channel.id}
                  channel={channel}
                  query={query}
                  onPress={() => router.push({ pathname: '/c/[handle]', params: { handle: channel.handle } })}
                />
              ))}
            </ListGroup>
          ),
      )}
      {channels.length > 0 && people.length > 0 && <ListHeader>{text.people.section}</ListHeader>}
      {people.length > 0 && (
        <>
          <LongGroup rows={people} inset={INSET}>
            {person => (
              <PersonRow
                person={person}
                opening={chats.opening === person.id}
                onOpen={on.open}
                onPeek={on.peek}
              />
            )}
          </LongGroup>
          <ListFooter>{text.people.privacyNote}</ListFooter>
        </>
      )}
      {waiting && [1, 2, 3, 4].map(row => <RowSkeleton key={row} size={AVATAR} />)}
      {!waiting && !people.length && !error && <Nobody query={query} />}
      <Peek person={peeked} onClose={() => peek(null)} onOpen={chats.show} />
    </Screen>
  )
}

/** Who was here and who is new, whenever one comes back to the screen. */
function useFreshOnReturn(reload: () => void) {
  // Starts out equal to the present focus, so mounting doesn't reload on top of the directory's
  // own first load. Going from false to true reloads; true to true, as on an ordinary render, does
  // nothing.
  const focused = useFocused()
  const before = useRef(focused)
  // Has no dependency list, so it runs after each render and `before` holds the focus of the
  // previous one. The comparison must come before the assignment, or the two would be equal every
  // time.
  useEffect(() => {
    if (focused && !before.current) reload()
    before.current = focused
  })
}

/**
 * Leads to one's own profile. Until the profile is there, a fallback letter and the brand colour
 * fill the avatar, so the button keeps its place.
 */
function Me() {
  const { people } = useI18n().text
  const { profile } = useAuth()
  return (
    <Pressable
      className={css.me}
      accessibilityLabel={people.myProfile}
      onPress={() => router.push('/profile')}
    >
      <Avatar
        size={42}
        label={letterOf(profile?.displayName ?? 'V')}
        color={profile?.avatarColor ?? 'var(--brand)'}
        url={profile?.avatarUrl}
      />
    </Pressable>
  )
}

/**
 * Shown only without a search. `opening` turns on the row's loading mark while the saved chat is
 * being opened.
 */
function Saved({ opening, onPress }: { opening: boolean; onPress: () => void }) {
  const { chat } = useI18n().text
  return (
    <ListGroup>
      <ListRow
        left={
          <ListAvatar size={AVATAR}>
            <Avatar size={AVATAR} label="★" color="var(--brand)" saved />
          </ListAvatar>
        }
        title={chat.saved}
        subtitle={chat.savedCopy}
        subtitleLines={0}
        loading={opening}
        onPress={onPress}
      />
    </ListGroup>
  )
}

function Nobody({ query }: { query: string }) {
  const { text, fill } = useI18n()
  const { people, invite } = text
  const wanted = query.trim().replace(/^@/, '')
  return (
    <EmptyState
      icon="at"
      title={wanted ? people.notFoundTitle : people.emptyTitle}
      copy={wanted ? fill(people.notFoundCopy, { query: wanted }) : people.emptyCopy}
      action={{ label: invite.title, onPress: () => router.push('/invite') }}
    />
  )
}
