import { pause } from './timers'

/** Whoever pauses for longer isn't in the middle of a sentence. */
const MOMENT_MS = 3000
const LOOK_MS = 250

let letterAt = Number.NEGATIVE_INFINITY

/** Whatever opens next was asked for. */
export const turnFromTyping = () => {
  letterAt = Number.NEGATIVE_INFINITY
}

/** What follows these was asked for; a letter, or a new line in a field, tells of itself right after. */
function onKey({ key, ctrlKey, metaKey, target }: KeyboardEvent) {
  const inField = target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]')
  if (!inField || ctrlKey || metaKey || ['Enter', 'Escape', 'Tab'].includes(key)) turnFromTyping()
}

globalThis.addEventListener?.('pointerdown', turnFromTyping, true)
globalThis.addEventListener?.('keydown', onKey as EventListener, true)
globalThis.addEventListener?.(
  'input',
  () => {
    letterAt = performance.now()
  },
  true,
)

/** For what opens by itself and can't do without the keys. */
export async function typingRests() {
  while (isTyping()) await pause(LOOK_MS)
}

/** Whether a letter was the last that the person did, a moment ago. What opens now opens by itself. */
export const isTyping = () => performance.now() - letterAt < MOMENT_MS
