// Who is told of a row change: the members of its conversation and the people whom the row names are found once, and
// of those who are online and want to know, the table's own row rule picks.
import type { Query, Row } from './database'

export type Change = {
  n: number
  at: string
  name: string
  event: string
  content: Row
  only_for: string | null
}

type Online = ReadonlyMap<string, unknown>

async function concernedBy(query: Query, changes: Change[], online: Online): Promise<Set<string>[]> {
  const concerned = changes.map(({ content }) => {
    const named = Object.values(content).flat()
    return new Set<string>(named.filter(value => online.has(value)))
  })
  const members = await query(
    `select c.place, m.user_id from unnest($1::text[], $2::jsonb[]) with ordinality c(name, content, place)
      join conversation_members m on m.conversation_id = app.place_of(c.name, c.content)
    where m.user_id = any ($3::uuid[])`,
    [
      changes.map(({ name }) => name),
      changes.map(({ content }) => JSON.stringify(content)),
      [...online.keys()],
    ],
  )
  for (const { place, user_id } of members) concerned[place - 1]!.add(user_id)
  return concerned
}

/** For each change the people who hear of it. */
export async function whoHears(
  query: Query,
  changes: Change[],
  online: Online,
  wanted: (person: string, change: Change) => boolean,
): Promise<Set<string>[]> {
  const concerned = await concernedBy(query, changes, online)
  const hearers = changes.map(() => new Set<string>())
  for (const name of new Set(changes.map(change => change.name))) {
    const places = [...changes.keys()].filter(place => changes[place]!.name === name)
    const offers = places.flatMap((place, at) =>
      [...concerned[place]!]
        .filter(person => wanted(person, changes[place]!))
        .map(person => ({ person, at: at + 1 })),
    )
    if (!offers.length) continue
    const allowed = await query('select person, place from app.readable($1, $2, $3, $4)', [
      name,
      places.map(place => JSON.stringify(changes[place]!.content)),
      offers.map(({ person }) => person),
      offers.map(({ at }) => at),
    ])
    for (const { person, place } of allowed) hearers[places[place - 1]!]!.add(person)
  }
  return hearers
}
