/*
 * Shows the members of one conversation in one of three views, picked by the route's filter:
 * everybody, those who run it, or the plain members a new admin can be chosen from. MembersScreen
 * reads the route and puts the gate around the content; a fourth value leads to the screen for
 * adding a bot. Members takes the list from useMembers, narrows it by view and search words, and
 * hands the rows to ListScreen. A press opens the sheets of useMemberActions, except in the pick
 * view, where it leads on to the rights screen.
 */
import { useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { hasEveryRight, mayAddBot, rightsCount, rightsFor } from '@/lib/messenger/admin-rights'
import type { Member } from '@/lib/messenger/areas/admin'
import { allows, mayAppoint } from '@/lib/messenger/rights'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { BotBadge } from '@/ui/badges/BotBadge'
import { PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { useJoinRequestsCount } from '@/ui/conversation/useJoinRequestsCount'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Icon } from '@/ui/kit/Icon'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { SearchField } from '@/ui/kit/SearchField'
import { AddBotScreen } from './AddBotScreen'
import { useMemberActions } from './useMemberActions'
import { useMembers } from './useMembers'

/** All fit on the screen: nobody needs to search. */
const FEW = 6

/**
 * The empty string stands for the whole list. The route's 'bot' is not among these, since
 * MembersScreen deals with it before a Filter is needed.
 */
type Filter = 'admins' | 'pick' | ''

const shows: Record<Filter, (member: Member, me?: Member) => boolean> = {
  admins: ({ role }) => role !== 'member',
  // Comparing by identity works because useMembers finds me in the very array that is filtered
  // here.
  pick: (member, me) => member.role === 'member' && member !== me,
  '': () => true,
}

/** Everybody, those who run it, or whom one can choose a new admin from. */
export function MembersScreen() {
  const { about, members } = useI18n().text
  const params = useParams()
  const id = textOf(params.id)
  const asked = textOf(params.filter)
  // Any other text in the route falls back to the whole list, so the lookups in shows and in the
  // titles find an entry for whatever gets this far.
  const filter = asked === 'admins' || asked === 'pick' ? asked : ''
  if (asked === 'bot')
    return (
      <ConversationGate id={id} need="member" title={members.title}>
        <AddBotScreen conversationId={id} />
      </ConversationGate>
    )
  const title = { admins: about.admins, pick: members.pickAdmin, '': members.title }[filter]
  return (
    <ConversationGate id={id} need="member" title={title}>
      <Members id={id} filter={filter} title={title} />
    </ConversationGate>
  )
}

type Props = { id: string; filter: Filter; title: string }

function Members({ id, filter, title }: Props) {
  const { text, fill } = useI18n()
  const { members: texts, requests, bots } = text
  const { members, me, kind, error, reload } = useMembers(id)
  // The search field stays while this holds text, even if the list shrinks to FEW or less
  // meanwhile; otherwise the rows would stay filtered with no field to clear.
  const [query, setQuery] = useState('')
  const words = searchForm(query.trim())
  // Null until there is a list, which keeps "not known yet" apart from "nobody matches". Name and
  // velmoId are joined into one text, so a search covers both.
  const rows = useMemo(
    () =>
      members?.filter(
        member => shows[filter](member, me) && hasWords(`${member.displayName} ${member.velmoId}`, words),
      ) ?? null,
    [members, me, filter, words],
  )
  const { actionsOn, sheets, open, busy } = useMemberActions(id, members, me, kind, reload)
  const appoints = me !== undefined && mayAppoint(me)
  // The role is checked besides the right, so a plain member never admits anybody, whatever their
  // rights say.
  const admits = me !== undefined && me.role !== 'member' && allows(me.rights, 'members')
  const waiting = useJoinRequestsCount(id, admits && filter === '')

  const addsAdmins = appoints && filter === 'admins'
  const addsBots = me !== undefined && mayAddBot(me, kind)
  const show = (filter: string) => router.push({ pathname: '/members/[id]', params: { id, filter } })

  function press(member: Member) {
    const params = { id, user: member.id }
    // Replacing takes the picker out of the history. From admins to pick to rights, going back
    // after the appointment lands on the admins and not on the picker again.
    if (filter === 'pick') router.replace({ pathname: '/rights/[id]', params })
    else open(member)
  }

  return (
    <>
      <ListScreen
        title={title}
        top={
          (filter === 'pick' || query !== '' || (members && members.length > FEW)) && (
            <SearchField value={query} onChangeText={setQuery} placeholder={texts.searchMembers} />
          )
        }
        head={
          <>
            {filter !== 'pick' && (addsAdmins || addsBots) && !words && (
              <ListGroup>
                {addsAdmins && (
                  <ListRow
                    icon="person-add"
                    tint={TILE_COLOR.blue}
                    title={texts.addAdmin}
                    onPress={() => show('pick')}
                  />
                )}
                {addsBots && (
                  <ListRow
                    icon="hardware-chip"
                    tint={TILE_COLOR.teal}
                    title={bots.addBot}
                    onPress={() => show('bot')}
                  />
                )}
              </ListGroup>
            )}
            {waiting > 0 && (
              <ListGroup>
                <ListRow
                  icon="person-add"
                  tint={TILE_COLOR.orange}
                  title={fill(requests.count, { count: waiting })}
                  onPress={() => router.push({ pathname: '/requests/[id]', params: { id } })}
                />
              </ListGroup>
            )}
          </>
        }
        rows={rows}
        error={error}
        onRetry={reload}
        inset={PERSON_INSET}
        empty={<Nobody found={words !== ''} filter={filter} />}
      >
        {member => {
          // Without anything to do the row gets no onPress. In the pick view there is no menu to
          // look into, so the right to appoint alone decides.
          const acts = filter === 'pick' ? appoints : actionsOn(member).length > 0
          return (
            <MemberRow
              member={member}
              mine={member === me}
              held={
                appoints &&
                !hasEveryRight(member, kind) &&
                `${rightsCount(member, kind)}/${rightsFor(kind).length}`
              }
              busy={busy === member.id}
              menu={acts && filter !== 'pick'}
              onPress={acts ? () => press(member) : undefined}
            />
          )
        }}
      </ListScreen>
      {sheets}
    </>
  )
}

function Nobody({ found, filter }: { found: boolean; filter: Filter }) {
  const { members } = useI18n().text
  // The search is asked about first: words that match no candidate must not read as if there were
  // no candidates at all.
  if (found) return <EmptyState icon="search" title={members.nothingFound} />
  if (filter === 'pick') return <EmptyState icon="people-outline" title={members.noCandidates} />
  return <EmptyState icon="people-outline" title={members.emptyTitle} copy={members.emptyCopy} />
}

type RowProps = {
  member: Member
  mine: boolean
  /** How many rights an admin has of how many, where that is worth knowing. */
  held: string | false
  busy: boolean
  menu: boolean
  onPress?: () => void
}

function MemberRow({ member, mine, held, busy, menu, onPress }: RowProps) {
  const { members, bots } = useI18n().text
  const { displayName, velmoId, role, isBot } = member
  // An admin with 3 of 8 rights gets the word for admin followed by "· 3/8". Where held is false
  // the filter drops it, and the word stands alone without the dot.
  const admin = [members.admin, held].filter(Boolean).join(' · ')
  return (
    <ListRow
      left={<PersonAvatar person={member} />}
      title={mine ? `${displayName} · ${members.you}` : displayName}
      badge={isBot && <BotBadge label={bots.badge} />}
      subtitle={`@${velmoId}`}
      value={{ owner: members.owner, admin, member: undefined }[role]}
      loading={busy}
      accessory={menu && <Icon name="ellipsis-horizontal" size={18} color="var(--text-faint)" />}
      chevron={false}
      onPress={onPress}
    />
  )
}
