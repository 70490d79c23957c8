/** Another person as one sees them. Lists and searches fill only a part of the optional fields. */
export type Person = {
  id: string
  /** The public user ID. */
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration?: string | null
  links?: string[]
  bio?: string
  lastSeenAt?: string | null
  isBot?: boolean
  /** Index of a name colour, 0 to 8. */
  nameColor?: number | null
  /** Only from the backend. */
  badge?: string | null
}

/** The signed-in person. A guest and a demo account have the first four fields alone. */
export type Profile = {
  id: string
  /** The public user ID. */
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration?: string | null
  links?: string[]
  showAdult?: boolean
  /** Index of a name colour, 0 to 8. */
  nameColor?: number | null
  showLastSeen?: boolean
  sendReadReceipts?: boolean
  whoCanMessage?: 'known' | 'everyone'
  region?: string | null
  bio?: string
}
