import { useSmallCopy } from '@/lib/media/small-copies'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { Picture } from '@/ui/kit/Picture'

/** What waits to be sent, as a small picture. */
export function SmallPhoto({ item: { uri, video }, className }: { item: AlbumItem; className?: string }) {
  const copy = useSmallCopy(video ? video.poster?.uri : uri)
  return copy ? <Picture className={className} src={copy} /> : <span className={className} />
}
