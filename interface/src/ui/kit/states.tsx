import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import { useErrorText } from '@/providers/messenger/answers'
import { EmptyState } from './EmptyState'
import { ListGroup } from './ListGroup'
import { ListRow } from './ListRow'
import { TILE_COLOR } from './list-metrics'
import { Spinner } from './Spinner'
import css from './states.module.css'
import { Txt } from './Txt'

/** While nothing is known yet. A quick answer shows no spinner at all. `copy`: why one had better wait. */
export const Loading = ({ copy }: { copy?: string }) => (
  <div className={css.loading} role="status">
    <Spinner size={28} />
    {copy && <Txt tone="muted">{copy}</Txt>}
  </div>
)

type FailedProps = {
  error: unknown
  onRetry: () => void
  /** What was known before still shows below. */
  small?: boolean
}

/** Why something could not be read, with the way to try again. */
export function Failed({ error, onRetry, small }: FailedProps) {
  const { common, crash } = useI18n().text
  const text = useErrorText(error, common.retry) ?? ''
  const icon = isNetworkError(error) ? 'cloud-offline' : 'alert-circle'
  if (!small) return <EmptyState icon={icon} title={text} action={{ label: crash.again, onPress: onRetry }} />
  return (
    <ListGroup>
      <ListRow
        icon={icon}
        tint={TILE_COLOR.gray}
        title={text}
        titleLines={2}
        value={crash.again}
        chevron={false}
        onPress={onRetry}
      />
    </ListGroup>
  )
}
