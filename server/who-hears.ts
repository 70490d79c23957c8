// Who is told of a row change: of those who are online and want to know, the members of its conversation and the people
// whom the row names; of these the table's own row rule picks.
import type { Query, Row } from './database'

export type Change = {
  n: number
  at: string
  name: string
  event: string
  content: Row
  only_for: string | null
  /** The conversation that it is about. */
  place: string | null
}

/** Whom a row names is offered its changes also outside of a conversation. */
export const named = ({ content }: Change) => Object.values(content).flat()

async function membersAmong(query: Query, changes: Change[], people: Set<string>) {
  return query<{ at: number; person: string }>(
    `select c.at - 1 as at, m.user_id as person from unnest($1::uuid[]) with ordinality c(place, at)
      join conversation_members m on m.conversation_id = c.place
    where m.user_id = any ($2::uuid[])`,
    [changes.map(({ place }) => place), [...people]],
  )
}

/** For each change the people who hear of it. `whoWants` is asked for the changes of one table. */
export async function whoHears(
  query: Query,
  changes: Change[],
  whoWants: (changes: Change[]) => Set<string>[],
): Promise<Set<string>[]> {
  const hearers = new Map(changes.map(change => [change, new Set<string>()]))
  for (const name of new Set(changes.map(change => change.name))) {
    const some = changes.filter(change => change.name === name)
    const wanting = whoWants(some)
    const anybody = new Set(wanting.flatMap(people => [...people]))
    if (!anybody.size) continue
    const offered = some.map(
      (change, at) => new Set<string>(named(change).filter(value => wanting[at]!.has(value))),
    )
    for (const { at, person } of await membersAmong(query, some, anybody))
      if (wanting[at]!.has(person)) offered[at]!.add(person)
    const offers = offered.flatMap((people, at) => [...people].map(person => ({ person, place: at + 1 })))
    if (!offers.length) continue
    const allowed = await query('select person, place from app.readable($1, $2, $3, $4)', [
      name,
      some.map(({ content }) => JSON.stringify(content)),
      offers.map(({ person }) => person),
      offers.map(({ place }) => place),
    ])
    for (const { person, place } of allowed) hearers.get(some[place - 1]!)!.add(person)
  }
  return [...hearers.values()]
}
