export type Invite = {
  id: string
  token: string
  url: string
  title: string
  /** The standing link: it can be reset, but not revoked. */
  primary: boolean
  needsApproval: boolean
  expiresAt: string | null
  usageLimit: number | null
  uses: number
  revokedAt: string | null
  createdAt: string
  creatorName: string
  /** People who wait for approval through this link. */
  pending: number
}

export type InviteSettings = {
  title?: string
  needsApproval: boolean
  expiresAt?: string | null
  usageLimit?: number | null
}

/** What a link shows before one joins. */
export type InvitePreview = {
  conversationId: string
  kind: 'group' | 'channel'
  title: string
  description: string
  /** Only from the backend. */
  avatarUrl?: string
  subscribers: number
  adult: boolean
  needsApproval: boolean
  joined: boolean
  requested: boolean
}

export type JoinResult = { outcome: 'joined' | 'requested' | 'already'; conversationId: string }

export type JoinRequest = {
  userId: string
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration: string | null
  bio?: string
  requestedAt: string
  /** Title of the link; empty when it has none. */
  viaTitle: string
}

export interface InvitesApi {
  primaryInvite: (conversationId: string) => Promise<Invite>
  /** Answers the new token. */
  resetPrimaryInvite: (conversationId: string) => Promise<string>
  listInvites: (conversationId: string) => Promise<Invite[]>
  /** Answers the token. */
  createInvite: (conversationId: string, settings: InviteSettings) => Promise<string>
  updateInvite: (inviteId: string, settings: InviteSettings) => Promise<void>
  revokeInvite: (inviteId: string) => Promise<void>
  /** Null: the link leads nowhere. */
  peekInvite: (token: string) => Promise<InvitePreview | null>
  joinByInvite: (token: string) => Promise<JoinResult>
  cancelJoinRequest: (conversationId: string) => Promise<void>
  listJoinRequests: (conversationId: string) => Promise<JoinRequest[]>
  decideJoinRequest: (conversationId: string, userId: string, approve: boolean) => Promise<void>
  /** Answers how many were decided. */
  decideAllJoinRequests: (conversationId: string, approve: boolean) => Promise<number>
  /** Never fails. */
  countJoinRequests: (conversationId: string) => Promise<number>
  watchJoinRequests: (conversationId: string, listener: () => void) => () => void
}
