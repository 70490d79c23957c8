/*
 * Turns a database row into the Profile that the screens use. Columns that are missing or null get
 * a default here, and a stored avatar path becomes a public address.
 */
import type { BackendClient } from '@/lib/backend/client'
import type { Profile } from '@/lib/messenger/records/person'
import { validNameColor } from '@/theme/tokens'

// biome-ignore lint/suspicious/noExplicitAny: the person's own row of the table of profiles
type Row = Record<string, any>

/**
 * Unset switches fall to different sides: null gives showAdult false, but showLastSeen and
 * sendReadReceipts true, since only an exact false turns those off.
 */
export const profileOf = (db: BackendClient, row: Row): Profile => ({
  id: row.id,
  velmoId: row.velmo_id,
  displayName: row.display_name,
  avatarColor: row.avatar_color,
  avatarUrl: row.avatar_path
    ? db.storage.from('velmo-avatars').getPublicUrl(row.avatar_path).data.publicUrl
    : undefined,
  decoration: row.decoration ?? null,
  links: row.links ?? [],
  showAdult: row.show_adult === true,
  nameColor: validNameColor(row.name_color),
  showLastSeen: row.show_last_seen !== false,
  sendReadReceipts: row.send_read_receipts !== false,
  whoCanMessage: row.who_can_message === 'known' ? 'known' : 'everyone',
  region: row.region ?? null,
  bio: row.bio ?? '',
})
