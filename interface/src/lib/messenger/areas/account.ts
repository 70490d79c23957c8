import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import type { Profile } from '@/lib/messenger/records/person'

/** A place where one is signed in. */
export type Device = { id: string; device: string; current: boolean; startedAt: string; seenAt: string }

export type AvatarItem = {
  id: string
  url: string
  videoUrl: string | null
  durationMs: number | null
  main: boolean
  createdAt: string
}

export type AvatarVideo = { uri: string; mime: string; durationMs: number; file?: Blob }

/** What is left out stays as it is. */
export type PrivacyChoices = Partial<Pick<Profile, 'showLastSeen' | 'sendReadReceipts' | 'whoCanMessage'>>

export type ProfileChanges = Partial<
  Pick<Profile, 'displayName' | 'avatarColor' | 'bio' | 'decoration' | 'links' | 'showAdult' | 'nameColor'>
>

/** An avatar's `target` is "me" or a conversation's id. */
export interface AccountApi {
  listDevices: () => Promise<Device[]>
  revokeDevice: (deviceId: string) => Promise<void>
  /** Answers how many were signed out. */
  revokeOtherDevices: (keepPushTokens?: string[] | null) => Promise<number>
  setPrivacy: (choices: PrivacyChoices) => Promise<void>
  /** Answers the new picture's address, as the next one. */
  setAvatar: (target: string, photo: PhotoToSend) => Promise<string>
  addAvatar: (target: string, photo: PhotoToSend, video?: AvatarVideo | null) => Promise<string>
  listAvatars: (of: { person: string } | { conversation: string }) => Promise<AvatarItem[]>
  /** Answers the address of what is the main picture now, as the next one. */
  setMainAvatar: (target: string, avatarId: string) => Promise<string>
  removeAvatar: (target: string, avatarId: string) => Promise<string | null>
  /** Answers the ID as it was stored. */
  setVelmoId: (velmoId: string) => Promise<string>
  /** Who may add me to groups. */
  groupInvites: () => Promise<'everyone' | 'contacts'>
  setGroupInvites: (who: 'everyone' | 'contacts') => Promise<void>
  updateProfile: (changes: ProfileChanges) => Promise<Profile>
  /** Says at once that I am here. Never fails. */
  touchPresence: () => void
  /** How many people came through my link. Never fails, as the next two. */
  inviteCount: () => Promise<number>
  /** Ids of the avatar decorations I was given as a reward. */
  orbitGrants: () => Promise<string[]>
  /** I may still say who invited me. */
  inviterPending: () => Promise<boolean>
  /** False: nobody has that handle, or it is too late. */
  setInviter: (handle: string) => Promise<boolean>
  /** The same without an answer. Never fails. */
  claimInviter: (handle: string) => Promise<void>
}
