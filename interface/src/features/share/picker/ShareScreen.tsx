/*
 * Lets a person pick the chat that gets the shared items. They come from the address or, with
 * `again`, from what was kept before, and are stored in the hand-off. A press on a chat arms the
 * share and opens that chat with the token, by which it can take the items. With no items the
 * screen goes back by itself.
 */
import { useEffect, useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import {
  armShare,
  keepShared,
  lostSharedFiles,
  parseShared,
  peekShared,
  type SharedItem,
} from '@/lib/hand-off/shared'
import { haptics } from '@/lib/haptics'
import { later } from '@/lib/timers'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListAvatar, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { avatarInset, avatarSlot } from '@/ui/kit/list-metrics'
import { useFirstOrder } from '@/ui/kit/useFirstOrder'
import { ToBeSent } from './ToBeSent'

const AVATAR = 40
/**
 * Follows from the avatar's size, so both change together.
 */
const INSET = avatarInset(avatarSlot(AVATAR, true))

/** What the address brings, or what was kept for another chat. */
function useShared(): readonly SharedItem[] {
  const { share } = useI18n().text
  const params = useParams()
  const payload = textOf(params.items)
  const again = Boolean(params.again)
  // Memoised because the effect below depends on the identity of the list: a new one at each
  // render would store the items over and over.
  const items = useMemo(() => {
    const brought = parseShared(payload)
    // What the address brings comes first, even with `again`; without `again` nothing kept earlier
    // turns up.
    return brought.length || !again ? brought : peekShared()
  }, [payload, again])

  // biome-ignore lint/correctness/useExhaustiveDependencies: told once, whatever the language becomes
  useEffect(() => {
    const lost = again ? [] : lostSharedFiles(payload)
    if (lost.length) notice(share.fileLost, lost.join('\n'))
  }, [payload, again])
  useEffect(() => {
    // Going back waits for a timer instead of happening within the effect, and what `later`
    // returns serves as the cleanup.
    if (items.length) keepShared(items)
    else return later(0, () => goBack())
  }, [items])
  return items
}

/** Which chat gets what is shared. */
export function ShareScreen() {
  const { share } = useI18n().text
  const titleOf = useChatTitle()
  const items = useShared()
  const { items: chats, loading, error, refresh } = useConversations()
  const rows = useFirstOrder(chats)

  function sendTo(id: string) {
    haptics.select()
    // Stored again right before arming, so the token stands for the items shown here.
    keepShared(items)
    // Replaces the picker, so going back from the chat does not lead to it again.
    router.replace({ pathname: '/chat/[id]', params: { id, share: armShare() } })
  }
  return (
    <ListScreen
      title={share.title}
      rows={loading ? null : rows}
      error={rows.length ? null : error}
      onRetry={() => void refresh()}
      inset={INSET}
      empty={<EmptyState icon="paper-plane" title={share.nothing} copy={share.empty} />}
      head={
        items.length > 0 && (
          <>
            <ToBeSent items={items} />
            <ListHeader>{share.copy}</ListHeader>
          </>
        )
      }
    >
      {chat => (
        <ListRow
          left={
            <ListAvatar size={AVATAR} decorated>
              <ChatAvatar chat={chat} size={AVATAR} />
            </ListAvatar>
          }
          title={titleOf(chat)}
          onPress={() => sendTo(chat.id)}
        />
      )}
    </ListScreen>
  )
}
