import type { IconName } from '@/ui/kit/glyphs'
import { ListRow } from '@/ui/kit/ListRow'

type Props = {
  icon: IconName
  tint: string
  title: string
  on: boolean
  /** The change that is on its way; this row's is called `mark`. */
  busy: string | null
  mark: string
  onFlip: () => unknown
}

/** A setting that the server has to agree to: until then it shows what it will be. */
export const SwitchRow = ({ on, busy, mark, onFlip, ...row }: Props) => (
  <ListRow
    {...row}
    titleLines={2}
    loading={busy === mark}
    toggle={{ value: busy === mark ? !on : on, onChange: () => void onFlip() }}
  />
)
