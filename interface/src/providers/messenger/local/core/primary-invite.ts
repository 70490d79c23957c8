import { inviteUrl } from '@/lib/links/invite'
import type { Invite } from '@/lib/messenger/areas/invites'
import type { DemoConversation } from './records'
import { type DemoServices, isoOf } from './services'

export type DemoInvite = Omit<Invite, 'pending'> & { conversationId: string }

/** Links live as long as the API object. */
const books = new WeakMap<DemoServices, DemoInvite[]>()

export function invitesOf(services: DemoServices): DemoInvite[] {
  const known = books.get(services) ?? []
  books.set(services, known)
  return known
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

const newToken = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(24)), byte => LETTERS[byte % LETTERS.length]).join('')

/** The standing link of a conversation, which is made when there is none. */
export function ensurePrimary(services: DemoServices, { id }: DemoConversation): DemoInvite {
  const invites = invitesOf(services)
  const standing = invites.find(
    ({ conversationId, primary, revokedAt }) => conversationId === id && primary && !revokedAt,
  )
  if (standing) return standing
  const token = newToken()
  const fresh: DemoInvite = {
    id: `inv-${token}`,
    conversationId: id,
    token,
    url: inviteUrl(token),
    title: '',
    primary: true,
    needsApproval: false,
    expiresAt: null,
    usageLimit: null,
    uses: 0,
    revokedAt: null,
    createdAt: isoOf(Date.now()),
    creatorName: services.profile.displayName,
  }
  invites.push(fresh)
  return fresh
}
