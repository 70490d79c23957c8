import type { CSSProperties } from 'react'

const NOTE_INK = '#C98A1B'

/** The colour of what can be pressed in a note. */
export const NOTE_STYLE = { '--note-ink': NOTE_INK } as CSSProperties
