import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { useMessenger } from '@/providers/messenger/context'
import { Avatar } from '@/ui/kit/Avatar'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './Chat.module.css'
import { useBody } from './chat-body'
import measures from './metrics.module.css'

/** In place of the posts of a channel that one has to follow to read. */
export function JoinWall() {
  const api = useMessenger()
  const { browse, channels, common } = useI18n().text
  const body = useBody()
  const conversation = body.use(now => now.conversation)
  const [busy, setBusy] = useState(false)
  if (!conversation) return null
  const { handle = '', title, description, initials, avatarColor, avatarUrl } = conversation

  async function subscribe() {
    setBusy(true)
    try {
      await api.subscribeChannel(handle)
      haptics.success()
      const { session } = body.now()
      await session.refreshConversation()
      session.reloadMessages()
    } catch (error) {
      notice(common.error, errorText(error, browse.failed))
    } finally {
      setBusy(false)
    }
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
        <PrimaryButton label={browse.subscribe} loading={busy} onPress={subscribe} />
      </div>
    </div>
  )
}
