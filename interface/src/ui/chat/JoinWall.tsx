/*
 * Shows who a channel is and lets one subscribe in order to read it. After subscribing, the
 * conversation is refreshed and the messages are loaded anew, so the chat's own state decides what
 * replaces the wall.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useMessenger } from '@/providers/messenger/context'
import { Avatar } from '@/ui/kit/Avatar'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './Chat.module.css'
import { useBody } from './chat-body'
import measures from './metrics.module.css'

/** In place of the posts of a channel that one has to follow to read. */
export function JoinWall() {
  const api = useMessenger()
  const { browse, channels } = useI18n().text
  const body = useBody()
  const conversation = body.use(now => now.conversation)
  const { attempt, busy } = useAttempt()
  // Has to stay below the hooks, which must run in the same order in each render.
  if (!conversation) return null
  const { handle = '', title, description, initials, avatarColor, avatarUrl } = conversation

  // Runs inside `attempt`, so a failed step skips the rest, and a refused subscription gives no
  // success tap and reloads nothing.
  async function subscribe() {
    await api.subscribeChannel(handle)
    haptics.success()
    const { session } = body.now()
    // Waited for, so that messages are asked for after the conversation has been refreshed.
    await session.refreshConversation()
    session.reloadMessages()
  }
  return (
    <div className={css.centre}>
      <Avatar size={72} label={initials} color={avatarColor} url={avatarUrl} channel />
      <Txt variant="headline" numberOfLines={2}>
        {title}
      </Txt>
      <Txt variant="callout" tone="muted">
        @{handle}
      </Txt>
      {description && (
        <Txt className={measures.joinAbout} variant="callout" numberOfLines={4}>
          {description}
        </Txt>
      )}
      <Txt variant="callout" tone="muted">
        {channels.subscribeToRead}
      </Txt>
      <div className={measures.joinButton}>
        <PrimaryButton
          label={browse.subscribe}
          loading={busy !== null}
          onPress={() => void attempt(subscribe, { otherwise: browse.failed, mark: 'join' })}
        />
      </div>
    </div>
  )
}
