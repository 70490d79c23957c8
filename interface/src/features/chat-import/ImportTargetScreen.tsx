/*
 * Lists the chats that an exported history can be brought into, and goes on to the import route of
 * the one that is pressed. Chats in which the person may not import stay in the list, with the
 * reason as a subtitle where the press would be. The error and the loading state only take over
 * while there is no chat to show, so a failed refresh does not hide rows that are already there.
 */
import { useI18n } from '@/i18n/i18n'
import { mayImport } from '@/lib/messenger/rights'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router } from '@/router/router'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListAvatar } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { avatarInset } from '@/ui/kit/list-metrics'
import { Txt } from '@/ui/kit/Txt'
import { useFirstOrder } from '@/ui/kit/useFirstOrder'
import css from './chat-import.module.css'

const AVATAR = 40

export function ImportTargetScreen() {
  const { chatImport, dbErrors } = useI18n().text
  const { items, loading, error, refresh } = useConversations()
  const titleOf = useChatTitle()
  // Only an explicit `false` drops a chat here: one whose `canPost` is not set stays in the list.
  const chats = useFirstOrder(items.filter(({ kind, canPost }) => kind !== 'channel' && canPost !== false))
  return (
    <ListScreen
      title={chatImport.pickTitle}
      rows={loading && !chats.length ? null : chats}
      error={chats.length ? null : error}
      onRetry={() => void refresh()}
      inset={avatarInset(AVATAR)}
      head={
        chats.length > 0 && (
          <Txt className={css.lead} tone="muted">
            {chatImport.pickCopy}
          </Txt>
        )
      }
      empty={<EmptyState icon="chatbubbles-outline" title={chatImport.pickEmpty} />}
    >
      {chat => (
        <ListRow
          left={
            <ListAvatar size={AVATAR}>
              <ChatAvatar chat={chat} size={AVATAR} />
            </ListAvatar>
          }
          title={titleOf(chat)}
          {...(mayImport(chat)
            ? { onPress: () => router.replace({ pathname: '/import/[id]', params: { id: chat.id } }) }
            : { subtitle: dbErrors.import_admins_only, subtitleLines: 2 })}
        />
      )}
    </ListScreen>
  )
}
