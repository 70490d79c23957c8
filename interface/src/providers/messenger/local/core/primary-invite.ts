/*
 * Keeps the demo's invite links, one list in memory for each services object, outside the saved
 * state. The first look at a list fills it with seeds, and adding goes through the same reader, so
 * the seeds stand before any new link. A conversation's standing link is found in that list or
 * made on demand.
 */
import { inviteUrl } from '@/lib/links/invite'
import type { Invite } from '@/lib/messenger/areas/invites'
import type { DemoConversation } from './records'
import { minutesAgo } from './seed'
import { type DemoServices, isoOf } from './services'

export type DemoInvite = Omit<Invite, 'pending'> & { conversationId: string }

/** Links live as long as the API object. */
const books = new WeakMap<DemoServices, DemoInvite[]>()

/**
 * Hands out the live array and not a copy: addInvite pushes into it, and whoever holds it sees the
 * new link.
 */
export function invitesOf(services: DemoServices): DemoInvite[] {
  const known = books.get(services) ?? seeded(services)
  books.set(services, known)
  return known
}

/**
 * There are 64 characters, and 256 is 4 × 64, so the remainder of a random byte picks each equally
 * often; another length would favour the first ones. None of them needs escaping in a URL.
 */
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

const newToken = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(24)), byte => LETTERS[byte % LETTERS.length]).join('')

type Wish = Partial<DemoInvite> & { conversationId: string }

/**
 * The token is taken out of the wish first because the id and the URL are built from it; the rest
 * is spread last and so overrides the defaults.
 */
const inviteOf = ({ profile }: DemoServices, { token = newToken(), ...wish }: Wish): DemoInvite => ({
  id: `inv-${token}`,
  token,
  url: inviteUrl(token),
  title: '',
  primary: false,
  needsApproval: false,
  expiresAt: null,
  usageLimit: null,
  uses: 0,
  revokedAt: null,
  createdAt: isoOf(Date.now()),
  creatorName: profile.displayName,
  ...wish,
})

/** The link through which the demo's first requests come. */
export const TESTERS = 'Zametki_dlya_testerov_24'

function seeded(services: DemoServices): DemoInvite[] {
  const nameOf = (id: string) => services.personOf(id)?.displayName
  const notes = { conversationId: 'c-velmo' }
  // A negative argument lies ahead: minutesAgo(-10_080) is seven days from now, for a link made
  // 4320 minutes, or three days, ago.
  const wishes: Wish[] = [
    { ...notes, token: 'Zametki_velmo_postoyanno', primary: true, uses: 4, createdAt: minutesAgo(43_200) },
    {
      ...notes,
      token: 'Zametki_velmo_dlya_blog',
      title: 'Блог',
      usageLimit: 100,
      uses: 12,
      expiresAt: minutesAgo(-10_080),
      createdAt: minutesAgo(4320),
    },
    {
      ...notes,
      token: TESTERS,
      title: 'Тестеры',
      needsApproval: true,
      uses: 3,
      createdAt: minutesAgo(1440),
    },
    {
      ...notes,
      token: 'Zametki_velmo_staraya_01',
      title: 'Старая',
      uses: 9,
      revokedAt: minutesAgo(2880),
      createdAt: minutesAgo(28_800),
    },
    {
      conversationId: 'c-cosplay',
      token: 'Masterskaya_kostyuma_001',
      primary: true,
      uses: 2,
      creatorName: nameOf('p-madina'),
      createdAt: minutesAgo(12_960),
    },
    {
      conversationId: 'c-hike',
      token: 'Vyhodnye_v_gorah_subbota',
      primary: true,
      needsApproval: true,
      uses: 3,
      creatorName: nameOf('p-arman'),
      createdAt: minutesAgo(7200),
    },
  ]
  return wishes.map(wish => inviteOf(services, wish))
}

export function addInvite(services: DemoServices, wish: Wish): DemoInvite {
  const fresh = inviteOf(services, wish)
  invitesOf(services).push(fresh)
  return fresh
}

/**
 * Looks at neither expiry nor usage limit. Once a primary link is revoked it no longer counts, so
 * the next ensurePrimary makes another.
 */
export const standingInvite = (services: DemoServices, id: string) =>
  invitesOf(services).find(
    ({ conversationId, primary, revokedAt }) => conversationId === id && primary && !revokedAt,
  )

/** The standing link of a conversation, which is made when there is none. */
export const ensurePrimary = (services: DemoServices, { id }: DemoConversation): DemoInvite =>
  standingInvite(services, id) ?? addInvite(services, { conversationId: id, primary: true })
