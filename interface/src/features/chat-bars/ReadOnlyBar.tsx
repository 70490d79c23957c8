import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import { useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import css from './bars.module.css'

/** In place of the composer, in a channel of others and in a topic where only admins write. */
export function ReadOnlyBar() {
  const body = useBody()
  const { channels, topics } = useI18n().text
  const isChannel = body.use(({ conversation }) => conversation?.kind === 'channel')
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return (
    <div className={measures.composer} style={{ paddingInline: composerEdge, paddingBottom: barPad }}>
      <div className={css.readOnly}>
        <Icon name={isChannel ? 'megaphone-outline' : 'lock-closed-outline'} size={16} />
        <Txt variant="callout" tone="muted">
          {isChannel ? channels.readOnly : topics.closedBar}
        </Txt>
      </div>
    </div>
  )
}
