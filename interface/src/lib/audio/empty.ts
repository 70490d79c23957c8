/** Of sound alone: a recording with less a second holds silence. */
export const EMPTY_BYTES_PER_SEC = 1000
/** Shorter ones may well be that small. */
const JUDGED_FROM_MS = 2000

const isJudged = (declaredMs = 0) => declaredMs >= JUDGED_FROM_MS

/** By the size that it was sent with. */
export const voiceLooksEmpty = (bytes = 0, declaredMs = 0) =>
  bytes > 0 && isJudged(declaredMs) && (bytes * 1000) / declaredMs < EMPTY_BYTES_PER_SEC

/** By what the player has found in the file. */
export const voicePlayedEmpty = (loadedSeconds: number, declaredMs?: number) =>
  isJudged(declaredMs) && loadedSeconds > 0 && loadedSeconds < 0.5

/** By how much of it was heard before it ended. */
export const voiceEndedEmpty = (heardMs: number, declaredMs?: number) =>
  isJudged(declaredMs) && heardMs >= 0 && heardMs < 1000
