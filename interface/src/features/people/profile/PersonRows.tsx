/*
 * Lists the facts below a profile's head: the handle, which is copied on a press, the bio, a bot's
 * short description, the way into a bot's settings, and the name and note that the viewer keeps.
 * The sheets aren't held here: a press passes 'rename' or 'note' to `showSheet`, and the parent
 * that owns that state opens them. Links and shared media follow in sections of their own, which
 * are left out when there are no links or no chat.
 */
import { useEffect, useState } from 'react'
import { botInfoOf } from '@/features/bots/entry'
import { SharedMediaSection } from '@/features/shared-media/entry'
import { useI18n } from '@/i18n/i18n'
import { describeLink } from '@/lib/links/links'
import type { Person } from '@/lib/messenger/records/person'
import { copyLink } from '@/lib/share-sheet'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { usePersonNote } from '@/providers/messenger/person-notes'
import { openProfileLink } from '@/router/open-link'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { RowSign } from './ProfileFrame'
import type { Shown } from './usePerson'

/** What a bot says of itself in a few words. */
function useBotWords({ id, isBot }: Person) {
  const api = useMessenger()
  const [words, setWords] = useState('')
  useEffect(() => {
    if (!isBot) return
    // What `whenAnswered` returns becomes the effect's cleanup. A bot without a description ends
    // up with '', which keeps its row out. The words aren't reset here for another id:
    // `PersonView` keys the profile by id, so the next person starts from ''.
    return whenAnswered(botInfoOf(api, id), info => setWords(info?.shortDescription ?? ''))
  }, [api, id, isBot])
  return words
}

export function PersonRows({
  person,
  name,
  chat,
  space,
  isMe,
  isMyBot,
  showSheet,
}: Shown & { isMe: boolean }) {
  const { bots, invite, person: texts, profile, rename, note: notes } = useI18n().text
  const { id, velmoId, displayName, bio, links = [] } = person
  const note = usePersonNote(id)
  const botWords = useBotWords(person)
  // `name` falls back to `displayName`, so a difference means that the viewer chose a name. With
  // 'Neighbour' over 'Lee' the row shows 'Lee' as the original name; when both are 'Lee' it offers
  // to rename.
  const isRenamed = name !== displayName
  const handle = `@${velmoId}`
  const tone = space ? 'space' : 'default'
  return (
    <>
      <ListGroup inset={ROW_PAD} tone={tone}>
        <ListRow
          title={handle}
          subtitle={profile.idLabel}
          accessory={<RowSign name="copy-outline" label={invite.copyId} />}
          onPress={() => void copyLink(handle, invite.copiedId)}
        />
        {bio && <ListRow title={bio} titleLines={0} subtitle={texts.bio} />}
        {botWords && <ListRow title={botWords} titleLines={0} subtitle={bots.aboutBot} />}
        {isMyBot && (
          <ListRow
            title={bots.configure}
            onPress={() => router.push({ pathname: '/bots/[id]', params: { id } })}
          />
        )}
        {!isMe && (
          <ListRow
            title={isRenamed ? displayName : rename.title}
            subtitle={isRenamed && rename.original}
            onPress={() => showSheet('rename')}
          />
        )}
        {!isMe && (
          <ListRow
            title={note ?? notes.add}
            titleLines={0}
            subtitle={note && notes.title}
            onPress={() => showSheet('note')}
          />
        )}
      </ListGroup>
      {links.length > 0 && (
        <ListGroup inset={ROW_PAD} tone={tone}>
          {links.map((link, n) => (
            <ListRow
              key={n}
              title={describeLink(link).label}
              accessory={<RowSign name="open-outline" />}
              onPress={() => openProfileLink(link)}
            />
          ))}
        </ListGroup>
      )}
      {chat && <SharedMediaSection conversationId={chat.id} tone={tone} />}
    </>
  )
}
