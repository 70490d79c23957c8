/** Touches that are felt, on devices that can; elsewhere nothing happens. */
const buzz = (pattern: number | number[]) => () => void globalThis.navigator?.vibrate?.(pattern)

export const haptics = {
  tap: buzz(12),
  select: buzz(6),
  success: buzz([10, 60, 14]),
}
