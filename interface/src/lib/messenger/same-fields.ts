/** Whether two records hold the same values. Lists inside them are compared by identity. */
export function sameFields<T extends object>(a: T, b: T): boolean {
  if (a === b) return true
  let fields = 0
  // No lists of keys: this runs for every field of every chat at each answer.
  for (const key in a) {
    if (a[key] !== b[key] || (a[key] === undefined && !(key in b))) return false
    fields += 1
  }
  for (const _ in b) fields -= 1
  return fields === 0
}

const isPlain = (value: unknown): value is Record<string, unknown> =>
  Array.isArray(value) || (value instanceof Object && Object.getPrototypeOf(value) === Object.prototype)

/** Whether two answers say the same, down to the lists in their lists; "absent" and "null" are two things. */
export function sameData(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isPlain(a) || !isPlain(b) || Array.isArray(a) !== Array.isArray(b)) return false
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every(key => key in b && sameData(a[key], b[key]))
}

type Row = { id: string | null }

/**
 * A fresh list made of the objects that were shown already, wherever nothing changed: rows that compare by identity
 * then stay as they are drawn. The shown list itself comes back when all of it is the same.
 */
export function keepSame<T extends Row>(
  shown: readonly T[],
  fresh: readonly T[],
  same: (a: T, b: T) => boolean = sameFields,
): readonly T[] {
  const known = new Map(shown.map(row => [row.id, row]))
  const list = fresh.map(row => {
    const old = known.get(row.id)
    return old && same(old, row) ? old : row
  })
  return list.length === shown.length && list.every((row, i) => row === shown[i]) ? shown : list
}
