import { useMemo, useState } from 'react'

/** Rows to choose from, in the order in which each first came: none moves away under the finger. */
export function useFirstOrder<Row extends { id: string }>(rows: readonly Row[]): readonly Row[] {
  const [places] = useState(() => new Map<string, number>())
  return useMemo(() => {
    for (const { id } of rows) if (!places.has(id)) places.set(id, places.size)
    return rows.toSorted((a, b) => places.get(a.id)! - places.get(b.id)!)
  }, [rows, places])
}
