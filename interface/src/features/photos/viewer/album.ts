import type { Attachment } from '@/lib/messenger/records/message'

export type ViewerPhoto = Pick<Attachment, 'url' | 'path' | 'previewUrl' | 'previewPath'> & {
  /** Plays silently over the photo while that is in front. */
  videoUrl?: string | null
  /** Its name before it had arrived. */
  draft?: string
}

/** What the viewer leafs through, and where it begins. Another object is another album. */
export type ViewerAlbum = {
  photos: readonly ViewerPhoto[]
  index: number
  /** Another value leads to `index` once more. */
  turn?: number
}

/** Names a photo, whatever link it has at the moment. */
export const keyOf = ({ path, url }: ViewerPhoto) => path || url

/** Names it for what was drawn on it, maybe while it was still being sent. */
export const editKeyOf = (photo: ViewerPhoto) => photo.draft ?? keyOf(photo)
