import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { AssetRecord } from '@/lib/stickers/catalogue'
import type { OrbitId } from './ids'

/** What circles an avatar, with the colours of the sky behind whoever wears it. */
export type OrbitDecoration = {
  id: OrbitId
  /** The sky's upper and lower colour. */
  space: readonly [string, string]
  ring: string
  dot: string
  /** How long one turn takes. */
  seconds: number
  planet: AssetRecord
  /** The sky itself, drawn tall. */
  background: AssetRecord
}

const addresses = import.meta.glob<string>('../../../assets/{orbits,space}/*.webp', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

const picturesOf = (id: OrbitId) => ({
  planet: { uri: addresses[`../../../assets/orbits/${id}.webp`]!, width: 256, height: 256 },
  background: { uri: addresses[`../../../assets/space/${id}.webp`]!, width: 896, height: 1568 },
})

const withPictures = <T extends { id: OrbitId }>(orbit: T) => ({ ...orbit, ...picturesOf(orbit.id) })
type Table<T> = readonly Omit<T, 'planet' | 'background'>[]

/** An orbit for those who brought `need` people along, or whom the server granted it. */
export type RewardOrbit = OrbitDecoration & {
  look: 'comet' | 'constellation' | 'crown' | 'builder'
  need?: number
  grant?: true
}

const OPEN: Table<OrbitDecoration> = [
  { id: 'velmo', space: ['#0B1330', '#1B2A6B'], ring: 'rgba(43,78,255,0.85)', dot: '#2B4EFF', seconds: 7 },
  { id: 'teal', space: ['#04211B', '#0C4E3E'], ring: 'rgba(22,199,154,0.9)', dot: '#16C79A', seconds: 8 },
  { id: 'mint', space: ['#0A2419', '#186B44'], ring: 'rgba(127,227,176,0.9)', dot: '#7FE3B0', seconds: 10 },
  { id: 'amber', space: ['#2A1703', '#6B4310'], ring: 'rgba(255,180,67,0.9)', dot: '#FFB443', seconds: 6 },
  { id: 'rose', space: ['#2A0812', '#6B1B33'], ring: 'rgba(240,71,91,0.85)', dot: '#F0475B', seconds: 5 },
  { id: 'indigo', space: ['#0A0C2E', '#252A78'], ring: 'rgba(43,78,255,0.85)', dot: '#2B4EFF', seconds: 9 },
  { id: 'violet', space: ['#1E0A2E', '#4E1B78'], ring: 'rgba(176,82,230,0.9)', dot: '#B052E6', seconds: 8 },
  { id: 'red', space: ['#2A0606', '#6E1414'], ring: 'rgba(232,44,52,0.9)', dot: '#E82C34', seconds: 6 },
]

const REWARDS: Table<RewardOrbit> = [
  {
    id: 'comet',
    look: 'comet',
    need: 5,
    space: ['#05172B', '#0E3D66'],
    ring: 'rgba(120,220,255,0.45)',
    dot: '#7FE3FF',
    seconds: 4,
  },
  {
    id: 'constellation',
    look: 'constellation',
    need: 10,
    space: ['#1E0A2E', '#4E1B78'],
    ring: 'rgba(199,155,255,0.75)',
    dot: '#D9B8FF',
    seconds: 8,
  },
  {
    id: 'crown',
    look: 'crown',
    need: 100,
    space: ['#2A1703', '#6B4310'],
    ring: 'rgba(245,192,74,0.95)',
    dot: '#F5C04A',
    seconds: 10,
  },
  {
    id: 'builder',
    look: 'builder',
    grant: true,
    space: ['#2A0F02', '#7A2E06'],
    ring: 'rgba(255,140,40,0.75)',
    dot: '#FF9A3C',
    seconds: 5,
  },
]

/** In the order to choose from, as the next ones. */
export const ORBITS: readonly OrbitDecoration[] = OPEN.map(withPictures)
export const REWARD_ORBITS: readonly RewardOrbit[] = REWARDS.map(withPictures)

const orbits = new Map<string, OrbitDecoration | RewardOrbit>(
  [...ORBITS, ...REWARD_ORBITS].map(orbit => [orbit.id, orbit]),
)

export const findOrbit = (id: string | null | undefined) => (id ? orbits.get(id) : undefined)

const DEFAULTS = { dm: null, group: 'teal', channel: 'velmo' }

/** The orbit to draw for a chat. Older servers keep none for groups and channels: they get their kind's own. */
export function orbitForConversation(
  chat: Pick<ConversationRow, 'kind' | 'decoration'> | null | undefined,
): string | null {
  if (!chat) return null
  if (chat.decoration === undefined) return DEFAULTS[chat.kind]
  return findOrbit(chat.decoration)?.id ?? null
}
