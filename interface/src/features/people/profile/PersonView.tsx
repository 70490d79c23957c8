/*
 * Shows one person's profile, or what stands in for it while the record is loading, missing or
 * failed. `PersonView` settles whose id it is and follows the record through `usePerson`. Once
 * there is a person, `Profile` works out the name, the chat and whether it is the viewer or their
 * bot, and hands the same `shown` bundle to the actions and the rows. One `sheet` state stands
 * behind the note, rename and report sheets, so no two of them are open together.
 */
import { useState } from 'react'
import { useMyBots } from '@/features/bots/entry'
import { NoteSheet, RenameSheet, ReportSheet } from '@/features/person-sheets/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { Person } from '@/lib/messenger/records/person'
import { findOrbit } from '@/lib/orbits/orbits'
import { useByClock } from '@/lib/today'
import { useAuth } from '@/providers/auth/auth'
import { useListedChat } from '@/providers/messenger/chat-list/chat-list'
import { useContactName } from '@/providers/messenger/contact-names'
import { usePersonNote } from '@/providers/messenger/person-notes'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { BotBadge } from '@/ui/badges/BotBadge'
import { StatusBadge } from '@/ui/badges/StatusBadge'
import { useOnline } from '@/ui/chat/useOnline'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { PersonActions } from './PersonActions'
import { PersonRows } from './PersonRows'
import { ProfileAvatar } from './ProfileAvatar'
import { ProfileFrame, ProfileHead } from './ProfileFrame'
import { StarMark } from './StarMark'
import { type PersonSheet, usePerson } from './usePerson'

type Props = { paneId?: string; onClose?: () => void }

/** What a person says of themselves, what I keep about them, and the ways to reach them. */
export function PersonView({ paneId, onClose }: Props) {
  const params = useParams()
  // A pane names its person itself; the route's `id` is read only without one. `from` is split the
  // same way and is '' in a pane.
  const id = paneId ?? textOf(params.id)
  const texts = useI18n().text.person
  const { person, missing, error, reload } = usePerson(id)
  // The record is tested before `missing` and `error`, so a profile stays on show even if an error
  // is set beside it. `Loading` is what remains: no record, no error, and an answer still on its
  // way.
  return (
    <ProfileFrame title={texts.title} orbit={findOrbit(person?.decoration)?.id} onClose={onClose}>
      {person ? (
        <Profile key={id} person={person} from={paneId ? '' : textOf(params.from)} onClose={onClose} />
      ) : missing ? (
        <EmptyState icon="person-outline" title={texts.missing} copy={texts.missingCopy} />
      ) : error !== null ? (
        <Failed error={error} onRetry={reload} />
      ) : (
        <Loading />
      )}
    </ProfileFrame>
  )
}

type ProfileProps = {
  person: Person
  /** Where I met them. */
  from: string
  onClose?: () => void
}

function Profile({ person, from, onClose }: ProfileProps) {
  const { bots } = useI18n().text
  const { profile } = useAuth()
  const { id, velmoId, displayName, isBot, badge } = person
  // Undefined without a direct chat in the list. With one, its `peerLastSeenAt` decides the
  // presence line even when it is null; the person's own `lastSeenAt` counts only without a chat.
  const chat = useListedChat(({ kind, peerId }) => kind === 'dm' && peerId === id)
  // The avatar's letter is taken from this name by code point, so a leading emoji isn't cut in
  // half, and an empty name gives '?'.
  const name = useContactName(id) ?? displayName
  const note = usePersonNote(id)
  // Handles are compared without regard to case. Until the viewer's profile is there this is
  // false, and the rows and actions meant for others are shown.
  const isMe = profile?.velmoId.toLowerCase() === velmoId.toLowerCase()
  // A string names the note or rename sheet, an object is a report. `typeof null` is 'object' too,
  // which passes null on and keeps the report sheet closed. Since `Profile` is keyed by id, an
  // open sheet doesn't carry over to the next person.
  const [sheet, showSheet] = useState<PersonSheet | null>(null)
  const close = () => showSheet(null)
  const space = findOrbit(person.decoration) !== undefined
  // A hook can't be skipped for people who aren't bots, so the argument tells it whether the list
  // is wanted.
  const myBots = useMyBots(isBot === true).value
  const isMyBot = isBot === true && myBots !== null && myBots.some(bot => bot.id === id)
  const shown = { person, name, chat, space, isMyBot, showSheet }
  return (
    <>
      <ProfileHead
        avatar={
          <ProfileAvatar
            of={{ person: id }}
            size={128}
            label={[...name][0]?.toUpperCase() ?? '?'}
            color={person.avatarColor}
            url={person.avatarUrl}
            decoration={person.decoration}
          />
        }
        name={name}
        marks={!isBot && <StarMark userId={id} handle={velmoId} size={20} />}
      >
        {badge && <StatusBadge code={badge} />}
        {isBot ? (
          <BotBadge label={bots.badge} />
        ) : (
          <Presence lastSeen={chat ? chat.peerLastSeenAt : person.lastSeenAt} />
        )}
        {note && (
          <Txt variant="caption" tone="muted" numberOfLines={2}>
            {note}
          </Txt>
        )}
        {!isMe && <PersonActions {...shown} from={from} onClose={onClose} />}
      </ProfileHead>
      <PersonRows {...shown} isMe={isMe} />
      <NoteSheet personId={id} name={name} visible={sheet === 'note'} onClose={close} />
      <RenameSheet personId={id} original={displayName} visible={sheet === 'rename'} onClose={close} />
      <ReportSheet reported={typeof sheet === 'object' ? sheet : null} onClose={close} />
    </>
  )
}

/**
 * As a component of its own it runs these hooks only for people; a bot gets its badge instead.
 */
function Presence({ lastSeen }: { lastSeen?: string | null }) {
  const { presence } = useFormat()
  const online = useOnline(lastSeen)
  const text = useByClock(() => presence(lastSeen))
  return <Txt tone={online ? 'positive' : 'muted'}>{text}</Txt>
}
