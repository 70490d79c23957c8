/** A hold whose release is lost ends by itself. */
const LIMIT_MS = 5000

let holds = 0
let deadline = 0

/** While a drag inside a message goes sideways, the message itself must not follow it. */
export function holdSeek() {
  holds++
  deadline = Date.now() + LIMIT_MS
}

export function releaseSeek() {
  holds = Math.max(0, holds - 1)
}

export const seekHeld = () => holds > 0 && Date.now() <= deadline
