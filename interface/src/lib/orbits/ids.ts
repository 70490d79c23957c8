/** In the order to choose from; the last four are rewards. The start knows no more of them. */
const IDS = [
  'velmo',
  'teal',
  'mint',
  'amber',
  'rose',
  'indigo',
  'violet',
  'red',
  'comet',
  'constellation',
  'crown',
  'builder',
] as const

export type OrbitId = (typeof IDS)[number]

export const isOrbit = (id: string | null | undefined): id is OrbitId => IDS.includes(id as OrbitId)
