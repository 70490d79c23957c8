const TIME = /^\s*(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d:\d\d)(?:\.(\d+))?(?:Z|([+-]\d\d)(?::?(\d\d))?)?\s*$/i

/** Microseconds since 1970, or null for a text that is no time. */
export function microsOf(time: string): number | null {
  const match = TIME.exec(time)
  if (!match) return null
  const [, day, clock, fraction = '', hours = '+00', minutes = '00'] = match
  const ms = Date.parse(`${day}T${clock}${hours}:${minutes}`)
  return Number.isNaN(ms) ? null : ms * 1000 + Number(fraction.slice(0, 6).padEnd(6, '0'))
}

/** The later one of two times; no time is earlier than any. */
export function laterOf(a: string | null, b: string | null): string | null {
  if (a === null || b === null) return a ?? b
  return (microsOf(a) ?? 0) < (microsOf(b) ?? 0) ? b : a
}

/** The earlier one of two times; no time counts for nothing. */
export function earlierOf(a: string | null, b: string | null): string | null {
  if (a === null || b === null) return a ?? b
  return laterOf(a, b) === a ? b : a
}

type Placed = { id: string; createdAt: string }

/**
 * The one order of a chat's messages, by time and then by id. Comparing the texts instead would part "…123Z" of the
 * page from the same moment as the server writes it, "…123+00:00".
 */
export function compareMessages(a: Placed, b: Placed): number {
  if (a.createdAt !== b.createdAt) {
    const difference = (microsOf(a.createdAt) ?? 0) - (microsOf(b.createdAt) ?? 0)
    if (difference) return difference
  }
  return a.id < b.id ? -1 : a.id > b.id ? 1 : 0
}

/** The stretch of a list, made longer where it would part messages of the same time: the next page starts there. */
export function wholeTimes<T extends { createdAt: string }>(
  list: readonly T[],
  from: number,
  to: number,
): T[] {
  let start = Math.max(0, from)
  let end = Math.min(list.length, to)
  while (start > 0 && list[start - 1]!.createdAt === list[start]?.createdAt) start -= 1
  while (end > 0 && list[end]?.createdAt === list[end - 1]!.createdAt) end += 1
  return list.slice(start, end)
}
