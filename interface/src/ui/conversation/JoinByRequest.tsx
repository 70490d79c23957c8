import { useI18n } from '@/i18n/i18n'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

type Props = { on: boolean; onChange: (on: boolean) => void }

/** Whether those who come by a link have to be let in. */
export function JoinByRequest({ on, onChange }: Props) {
  const { joinLinks } = useI18n().text
  return (
    <ListGroup footer={joinLinks.approveCopy}>
      <ListRow
        icon="person-add"
        tint={TILE_COLOR.orange}
        title={joinLinks.approve}
        titleLines={2}
        toggle={{ value: on, onChange }}
      />
    </ListGroup>
  )
}
