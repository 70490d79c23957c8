/** Of the emoji in the sheet of a new sticker: what the window leaves beside the rest. */
export function gridHeight(window: number, { naming, sound }: { naming: boolean; sound: boolean }): number {
  const rest = (window < 700 ? 476 : 520) + (naming ? 52 : 0) + (sound ? 46 : 0)
  return Math.max(window < 600 ? 64 : 96, Math.min(240, Math.round(0.24 * window), window - rest))
}
