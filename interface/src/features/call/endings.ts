import type { CallNow, CallOutcome } from './call-now'

/** Where I am in a call. */
type Stage = 'calling' | 'coming' | 'waiting' | 'talking' | 'left alone' | 'cut off'

function stageOf({ joining, peerSeen, remote }: CallNow): Stage {
  if (remote.count) return 'talking'
  // While my line is broken, whom I have seen may still be there.
  if (peerSeen) return remote.connected ? 'left alone' : 'cut off'
  if (!joining) return 'calling'
  return remote.connected ? 'waiting' : 'coming'
}

export type Patience = { ms: number; reads: CallOutcome }

const unanswered: Patience = { ms: 45_000, reads: 'noAnswer' }
/** Who called may have hung up just before I came. */
const nobodyThere: Patience = { ms: 45_000, reads: 'ended' }
const gone: Patience = { ms: 20_000, reads: 'ended' }
/** Whoever closes the page may only load it anew. */
const reloading: Patience = { ms: 8000, reads: 'ended' }
/** In a group others may come back. But whoever forgets an empty call would miss all others. */
const forgotten: Patience = { ms: 600_000, reads: 'ended' }

type Ending = {
  /** How long I wait for somebody, in a call of two and in a group. */
  two: Patience | null
  group: Patience | null
  /** Whether a group's call is over for all when I go. One of two always is. */
  last: boolean
}

/** How a call ends, by where I am in it. */
const endings: Record<Stage, Ending> = {
  calling: { two: unanswered, group: unanswered, last: true },
  coming: { two: nobodyThere, group: null, last: false },
  waiting: { two: nobodyThere, group: gone, last: false },
  talking: { two: null, group: null, last: false },
  'left alone': { two: gone, group: forgotten, last: true },
  'cut off': { two: gone, group: null, last: false },
}

export function patienceOf(now: CallNow, isOfTwo: boolean): Patience | null {
  const patience = endings[stageOf(now)][isOfTwo ? 'two' : 'group']
  return patience === gone && now.remote.left ? reloading : patience
}

export const isLastOne = (now: CallNow) => endings[stageOf(now)].last
