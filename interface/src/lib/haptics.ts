// Before the first touch, as when an address opens a message, the browser refuses with an error.
const isTouched = () => globalThis.navigator?.userActivation?.hasBeenActive !== false

/** Touches that are felt, on devices that can; elsewhere nothing happens. */
const buzz = (pattern: number | number[]) => () => {
  if (isTouched()) globalThis.navigator?.vibrate?.(pattern)
}

export const haptics = {
  tap: buzz(12),
  select: buzz(6),
  success: buzz([10, 60, 14]),
}
