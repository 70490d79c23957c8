import type { ComponentProps, ReactNode } from 'react'
import { LongList } from './LongList'
import { Screen, type ScreenProps } from './Screen'
import { Failed, Loading } from './states'

type Props<Row> = Omit<ScreenProps, 'children'> &
  Omit<ComponentProps<typeof LongList<Row>>, 'rows'> & {
    /** Null: not known yet. */
    rows: readonly Row[] | null
    /** Why the last question failed; what was known before still shows. */
    error?: unknown
    onRetry: () => void
    /** In place of an empty list. */
    empty: ReactNode
  }

/** A screen whose content is one list, short or endless, with all that it may be instead. */
export function ListScreen<Row>(props: Props<Row>) {
  const { rows, error = null, onRetry, empty, children, head, tail, inset, ...screen } = props
  const instead = rows?.length ? null : error !== null ? (
    <Failed error={error} onRetry={onRetry} />
  ) : rows ? (
    empty
  ) : (
    <Loading />
  )
  const failed = rows?.length && error !== null ? <Failed small error={error} onRetry={onRetry} /> : null
  return (
    <Screen {...screen}>
      <LongList
        rows={rows ?? []}
        head={
          (head || failed) && (
            <>
              {head}
              {failed}
            </>
          )
        }
        tail={instead ?? tail}
        inset={inset}
      >
        {children}
      </LongList>
    </Screen>
  )
}
