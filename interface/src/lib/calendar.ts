/** Names a day for sets of days: "2026-1-5". */
export const dayKeyOf = (date: Date) => [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')

/** Midnight here. */
export const dayStart = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate())

export const dayStartIso = (date: Date) => dayStart(date).toISOString()

export const monthOf = (date: Date, later = 0) => new Date(date.getFullYear(), date.getMonth() + later)

export const sameMonth = (a: Date, b: Date) => monthOf(a).getTime() === monthOf(b).getTime()

/** The weeks that a month touches, each from Monday to Sunday. */
export function monthGrid(date: Date): Date[][] {
  const [year, month] = [date.getFullYear(), date.getMonth()]
  const before = (new Date(year, month, 1).getDay() + 6) % 7
  const days = new Date(year, month + 1, 0).getDate()
  return Array.from({ length: Math.ceil((before + days) / 7) }, (_, week) =>
    // By day numbers and not by hours: not every day has 24.
    Array.from({ length: 7 }, (_, day) => new Date(year, month, 1 - before + 7 * week + day)),
  )
}
