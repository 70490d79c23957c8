import { type Flag, flags } from './flags'
import { descend, type Refusal, schemaError } from './refusals'

/** One select of a ladder, which goes from the richest to the poorest. */
export type Rung = {
  select: string
  /** Sent only while all of these are on. */
  needs?: readonly Flag[]
  /** Sent only once this one is off. */
  without?: Flag
  /** Switched off when the backend's refusal ("code message") looks like this. */
  blames?: readonly [Flag, RegExp]
}

/** Columns that any select can do with or without. */
export type Extra = {
  flag: Flag
  add(select: string): string
  /** The backend refuses just these. */
  unknown(error: Refusal | null): boolean
}

type Answer = { error: Refusal | null }

/**
 * Sends one select after the other until the backend knows all that one asks for. Answers the last answer, which may
 * be a refusal.
 */
export async function climbDown<T extends Answer>(
  rungs: readonly Rung[],
  send: (select: string) => PromiseLike<T>,
  extras: readonly Extra[] = [],
): Promise<T> {
  let answer: T | undefined
  for (const { select, needs = [], without, blames } of rungs) {
    if (!needs.every(flag => flags[flag]) || (without && flags[without])) continue
    answer = await sendWith(extras, select, send)
    const { error } = answer
    if (!descend(error)) return answer
    if (blames && schemaError(error) && blames[1].test(`${error!.code} ${error!.message}`))
      flags[blames[0]] = false
  }
  if (!answer) throw new Error('A ladder needs a select that can always be sent')
  return answer
}

async function sendWith<T extends Answer>(
  extras: readonly Extra[],
  select: string,
  send: (select: string) => PromiseLike<T>,
): Promise<T> {
  const known = extras.filter(({ flag }) => flags[flag])
  const answer = await send(known.reduce((text, { add }) => add(text), select))
  const refused = known.findLast(({ unknown }) => unknown(answer.error))
  if (!refused) return answer
  flags[refused.flag] = false
  return sendWith(extras, select, send)
}
