export const isRemote = (address: string) => /^https?:/i.test(address)

/** The name under which an avatar's copy is kept; null for pictures that do not come from the avatar store. */
export function avatarKey(address: string | null | undefined): string | null {
  const [, path] = address && isRemote(address) ? address.split('/velmo-avatars/') : []
  return path ? `avatar/${path.split('?')[0]}` : null
}

type PhotoOptions = {
  /** False: only a copy that is there already. */
  download?: boolean
  /** Before the others that wait. */
  first?: boolean
}

/** The address to draw. A page keeps no copies of its own beside the browser's. */
export function usePhotoUri(
  _key: string | null,
  address: string | null | undefined,
  { download = true }: PhotoOptions = {},
): string | null {
  return (download && address) || null
}

/** Forgets the kept copy of a photo that turned out to be broken; a page keeps none. */
export function dropPhoto(_key: string | null) {}
