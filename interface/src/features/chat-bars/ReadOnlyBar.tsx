import { useI18n } from '@/i18n/i18n'
import type { ConversationKind } from '@/lib/messenger/records/conversation'
import measures from '@/ui/chat/metrics.module.css'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import css from './bars.module.css'

type Props = {
  kind?: ConversationKind
  /** What stays free below it and at its sides. */
  pad: number
  edge: number
}

/** In place of the composer: in a channel of others, a topic where only admins write, and where nobody would read it. */
export function ReadOnlyBar({ kind, pad, edge }: Props) {
  const { channels, chat, topics } = useI18n().text
  const [icon, words]: [IconName, string] =
    kind === 'channel'
      ? ['megaphone-outline', channels.readOnly]
      : kind === 'dm'
        ? ['person-outline', chat.peerGone]
        : ['lock-closed-outline', topics.closedBar]
  return (
    <div className={measures.composer} style={{ paddingInline: edge, paddingBottom: pad }}>
      <div className={css.readOnly}>
        <Icon name={icon} size={16} />
        <Txt variant="callout" tone="muted">
          {words}
        </Txt>
      </div>
    </div>
  )
}
