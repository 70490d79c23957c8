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

/** The address to draw. */
export function usePhotoUri(
  _key: string | null,
  address: string | null | undefined,
  { download = true }: PhotoOptions = {},
): string | null {
  return (download && address) || null
}

// A page keeps no copies of its own beside the browser's, so these have nothing to find, to keep or to forget.

export const cachedPhoto = (_key: string | null): string | null => null
export const keepPhoto = async (
  _key: string | null,
  _address: string,
  _options?: PhotoOptions,
): Promise<string | null> => null
export const adoptPhoto = (_key: string | null, _localAddress: string) => {}
export const dropPhoto = (_key: string | null) => {}
export const forgetPhotos = () => {}
