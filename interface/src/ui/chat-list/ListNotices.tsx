import { useStartI18n } from '@/i18n/start'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { pushAskable } from '@/lib/push/system'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { lazyView } from '@/ui/kit/lazy-view'
import { Notice } from '@/ui/kit/Notice'
import { InviteFriendsCard } from './InviteFriendsCard'

// It comes after an answer of the system anyway.
const PushOff = lazyView(async () => (await import('./PushOffRow')).PushOff)

/** With so many chats with people nobody has to be asked to invite some. */
const ENOUGH_PEOPLE = 3

const inviteHidden = createSetting(
  'velmo.invite-card.hidden',
  text => text === '1',
  on => (on ? '1' : ''),
)

const isPerson = (row: ConversationRow) => row.kind === 'dm' && !row.peerIsBot && !isSavedChat(row)

type Props = { items: readonly ConversationRow[]; unknown: boolean; error: string | null }

/** What the person should know, or could do, between the tabs and the chats. */
export function ListNotices({ items, unknown, error }: Props) {
  const { text } = useStartI18n()
  const { chats } = text
  const { profile } = useAuth()
  const { mode, placeholder } = useMessenger()
  const hidden = useStore(inviteHidden)
  const lonely = !unknown && items.filter(isPerson).length < ENOUGH_PEOPLE
  return (
    <>
      {pushAskable() && <PushOff />}
      {mode === 'demo' && !placeholder && <Notice icon="information-circle-outline">{chats.demoMode}</Notice>}
      {lonely && !hidden && profile?.velmoId && (
        <InviteFriendsCard velmoId={profile.velmoId} onHide={() => inviteHidden.set(true)} />
      )}
      {error && (
        <Notice icon="cloud-offline-outline" tone="danger">
          {error}
        </Notice>
      )}
    </>
  )
}
