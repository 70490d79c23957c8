import { useState } from 'react'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { ListRow, type ListRowProps } from '@/ui/kit/ListRow'

type Props<T> = Pick<ListRowProps, 'icon' | 'tint' | 'title'> & {
  /** Says in the sheet what the choice means. */
  lead?: string
  options: readonly { value: T; label: string }[]
  /** Undefined: not known yet. */
  chosen: T | undefined
  /** In place of the chosen option's own label. */
  value?: string
  onChoose: (value: T) => void
}

/** A row that opens a sheet with its options. */
export function ChoiceRow<T extends string | number>(props: Props<T>) {
  const { lead, options, chosen, onChoose, value, ...row } = props
  const [open, setOpen] = useState(false)
  return (
    <>
      <ListRow
        {...row}
        titleLines={0}
        value={value ?? options.find(option => option.value === chosen)?.label}
        onPress={() => setOpen(true)}
      />
      <ActionSheet
        visible={open}
        title={row.title}
        copy={lead}
        actions={options.map(option => ({
          key: String(option.value),
          label: option.label,
          selected: option.value === chosen,
          onPress: () => onChoose(option.value),
        }))}
        onClose={() => setOpen(false)}
      />
    </>
  )
}
