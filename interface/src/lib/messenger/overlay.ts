const laidOver = new WeakMap<object, object>()

/**
 * The record with some fields replaced. The record itself when they are the same already, and otherwise the same new
 * one each time: views that compare by identity then draw nothing anew. Name all fields that the caller ever replaces.
 */
export function layOver<T extends object>(record: T, fields: Partial<T>): T {
  const keys = Object.keys(fields) as (keyof T)[]
  const agrees = (other: T) => keys.every(key => other[key] === fields[key])
  if (agrees(record)) return record
  const known = laidOver.get(record) as T | undefined
  if (known && agrees(known)) return known
  const next = { ...record, ...fields }
  laidOver.set(record, next)
  return next
}

/** The list itself when every record in it stays the same. */
export function mapSame<List extends readonly unknown[]>(
  list: List,
  change: (item: List[number]) => unknown,
): List {
  const next = list.map(change)
  return next.every((item, i) => item === list[i]) ? list : (next as never)
}
