import type { AdminRight, MemberRole } from '@/lib/messenger/records/conversation'

export type Member = {
  id: string
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration: string | null
  role: MemberRole
  lastSeenAt: string | null
  /** An admin with null has every right. */
  rights: AdminRight[] | null
  isBot?: boolean
}

export type BannedMember = {
  id: string
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration: string | null
  /** Null: for ever. */
  bannedUntil: string | null
  banReason: string
}

export interface AdminApi {
  setConversationPublic: (conversationId: string, isPublic: boolean) => Promise<void>
  setConversationAdult: (conversationId: string, adult: boolean) => Promise<void>
  updateConversation: (
    conversationId: string,
    changes: { title?: string; description?: string; decoration?: string | null },
  ) => Promise<void>
  listMembers: (conversationId: string) => Promise<Member[]>
  setMemberRole: (conversationId: string, userId: string, role: 'admin' | 'member') => Promise<void>
  transferOwnership: (conversationId: string, userId: string) => Promise<void>
  setMemberRights: (conversationId: string, userId: string, rights: AdminRight[]) => Promise<void>
  removeMember: (conversationId: string, userId: string) => Promise<void>
  /** `until` null: for ever; `wipe` deletes the person's messages here as well. */
  banMember: (
    conversationId: string,
    userId: string,
    options?: { until?: string | null; reason?: string; wipe?: boolean },
  ) => Promise<void>
  unbanMember: (conversationId: string, userId: string) => Promise<void>
  listBans: (conversationId: string) => Promise<BannedMember[]>
  /** Answers the handle as it was stored. */
  setConversationHandle: (conversationId: string, handle: string) => Promise<string>
  /** Answers the handle of what is open now, the invite token of what is closed. */
  setConversationPrivacy: (
    conversationId: string,
    isPublic: boolean,
    handle?: string | null,
  ) => Promise<string>
  /** Groups and channels alike. */
  leaveGroup: (conversationId: string) => Promise<void>
}
