/** How long the dot takes once around the mark when the code was right. */
export const SUCCESS_TURN_MS = 600
export const LEAVING_MS = SUCCESS_TURN_MS + 120
