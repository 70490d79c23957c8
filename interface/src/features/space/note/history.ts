import type { Blocks } from './blocks'

const MOST_STEPS = 200
/** What is typed without such a pause is one step. */
const PAUSE_MS = 700

/** What a note was before, and what was undone. */
export function createHistory(now = () => Date.now()) {
  let done: Blocks[] = []
  let undone: Blocks[] = []
  let typedAt = 0

  return {
    /** `before`: the note as it was until this change. */
    record(before: Blocks, typing: boolean) {
      const goesOn = typing && now() - typedAt < PAUSE_MS && done.length > 0
      if (!goesOn) done = [...done.slice(1 - MOST_STEPS), before]
      typedAt = typing ? now() : 0
      undone = []
    },
    forget() {
      done = []
      undone = []
      typedAt = 0
    },
    /** Null: there is nothing to go to. */
    go(step: 'undo' | 'redo', present: Blocks): Blocks | null {
      const [from, to] = step === 'undo' ? [done, undone] : [undone, done]
      const found = from.pop()
      if (!found) return null
      to.push(present)
      typedAt = 0
      return found
    },
  }
}
