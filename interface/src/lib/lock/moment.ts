import { randomLetters } from '@/lib/random-letters'

/** A time by two clocks: `wall` can be set by the person, `mono` can't, but counts from when its run began. */
export type LockMoment = { wall: number; mono: number; run: string }

const run = `${Date.now().toString(36)}-${randomLetters(6)}`

export const moment = (): LockMoment => ({ wall: Date.now(), mono: performance.now(), run })
