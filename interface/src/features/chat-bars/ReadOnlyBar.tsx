import { useI18n } from '@/i18n/i18n'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import css from './bars.module.css'

type Props = {
  isChannel: boolean
  /** What stays free below it and at its sides. */
  pad: number
  edge: number
}

/** In place of the composer, in a channel of others and in a topic where only admins write. */
export function ReadOnlyBar({ isChannel, pad, edge }: Props) {
  const { channels, topics } = useI18n().text
  return (
    <div className={measures.composer} style={{ paddingInline: edge, paddingBottom: pad }}>
      <div className={css.readOnly}>
        <Icon name={isChannel ? 'megaphone-outline' : 'lock-closed-outline'} size={16} />
        <Txt variant="callout" tone="muted">
          {isChannel ? channels.readOnly : topics.closedBar}
        </Txt>
      </div>
    </div>
  )
}
