/** Whether two records hold the same values. Lists inside them are compared by identity. */
export function sameFields<T extends object>(a: T, b: T): boolean {
  if (a === b) return true
  const keys = Object.keys(a) as (keyof T)[]
  return (
    keys.length === Object.keys(b).length && keys.every(key => Object.hasOwn(b, key) && a[key] === b[key])
  )
}

export const sameRows = <T extends object>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((row, i) => sameFields(row, b[i]!))

type Row = { id: string }

/**
 * A fresh list made of the objects that were shown already, wherever nothing changed: rows that compare by identity
 * then stay as they are drawn. The shown list itself comes back when all of it is the same.
 */
export function keepSame<T extends Row>(shown: readonly T[], fresh: readonly T[]): readonly T[] {
  const known = new Map(shown.map(row => [row.id, row]))
  const list = fresh.map(row => {
    const old = known.get(row.id)
    return old && sameFields(old, row) ? old : row
  })
  return list.length === shown.length && list.every((row, i) => row === shown[i]) ? shown : list
}
