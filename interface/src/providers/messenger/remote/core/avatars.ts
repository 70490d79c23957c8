import type { BackendClient } from '@/lib/backend/client'

/** The bucket of everybody's avatars; its links need no signature. */
export const AVATARS = 'velmo-avatars'

export const avatarUrl = (db: BackendClient, path: string | null | undefined): string | undefined =>
  path ? db.storage.from(AVATARS).getPublicUrl(path).data.publicUrl : undefined
