type Fields = Record<string, unknown>

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/** Whether two plain values hold the same. A field that is null counts as one that is absent. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a ?? undefined, b ?? undefined)) return true
  if (!isRecord(a) || !isRecord(b)) return false
  for (const field in a) if (!sameValue(a[field], b[field])) return false
  for (const field in b) if (!(field in a) && b[field] != null) return false
  return true
}
