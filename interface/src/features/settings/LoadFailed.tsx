/*
 * Shows a failed load as one row that tells the reason and runs the caller's retry when pressed.
 */
import { useI18n } from '@/i18n/i18n'
import { errorText } from '@/lib/errors/errors'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

type Props = { title?: string; error: unknown; onRetry: () => void }

/** Stands over what was known before, or in its place. */
export function LoadFailed({ title, error, onRetry }: Props) {
  const { privacy, common } = useI18n().text
  // Without a title this text becomes the title itself, and the subtitle stays undefined, so the
  // reason isn't shown twice.
  const why = errorText(error, common.retry)
  return (
    <ListRow
      icon="cloud-offline"
      tint={TILE_COLOR.gray}
      title={title ?? why}
      titleLines={0}
      subtitle={title && why}
      subtitleLines={0}
      value={privacy.devicesRetry}
      chevron={false}
      onPress={onRetry}
    />
  )
}
