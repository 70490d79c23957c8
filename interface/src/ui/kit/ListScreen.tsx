import type { ComponentProps, ReactNode } from 'react'
import { LongGroup } from './LongGroup'
import { Screen, type ScreenProps } from './Screen'
import { Failed, Loading } from './states'

type Props<Row extends { id: string }> = Omit<ScreenProps, 'children'> &
  Omit<ComponentProps<typeof LongGroup<Row>>, 'rows'> & {
    /** Null: not known yet. */
    rows: readonly Row[] | null
    /** Why the last question failed; what was known before still shows. */
    error?: unknown
    onRetry: () => void
    /** In place of an empty list. */
    empty: ReactNode
    /** Scroll with the rows, above and below them. */
    head?: ReactNode
    tail?: ReactNode
  }

/** A screen whose content is one list, short or endless, with all that may stand in its place. */
export function ListScreen<Row extends { id: string }>(props: Props<Row>) {
  const { rows, error = null, onRetry, empty, head, tail, inset, children, ...screen } = props
  const some = rows !== null && rows.length > 0
  return (
    <Screen {...screen}>
      {head}
      {error !== null && <Failed small={some} error={error} onRetry={onRetry} />}
      {some && (
        <LongGroup rows={rows} inset={inset}>
          {children}
        </LongGroup>
      )}
      {some && tail}
      {error === null && (rows ? !some && empty : <Loading />)}
    </Screen>
  )
}
