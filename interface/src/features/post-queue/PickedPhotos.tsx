import { useI18n } from '@/i18n/i18n'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { SmallPhoto } from '@/ui/composer/SmallPhoto'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './picked.module.css'
import waiting from './waiting.module.css'

type Props = {
  photos: readonly AlbumItem[]
  limit: number
  /** They are on their way. */
  fixed: boolean
  onAdd: () => void
  onRemove: (photo: AlbumItem) => void
}

/** What was picked for a post, to be taken out again or added to. */
export function PickedPhotos({ photos, limit, fixed, onAdd, onRemove }: Props) {
  const { common, postQueue } = useI18n().text
  return (
    <div className={`${waiting.tiles} ${css.photos}`}>
      {photos.map(photo => (
        <span key={photo.uri} className={waiting.tile}>
          <SmallPhoto className={waiting.photo} item={photo} />
          {!fixed && (
            <Pressable
              className={css.remove}
              hitSlop={6}
              accessibilityLabel={common.cancel}
              onPress={() => onRemove(photo)}
            >
              <Icon name="close" size={14} />
            </Pressable>
          )}
        </span>
      ))}
      {!fixed && photos.length < limit && (
        <Pressable className={css.add} accessibilityLabel={postQueue.addPhotos} onPress={onAdd}>
          <Icon name="add" size={24} />
          {photos.length}/{limit}
        </Pressable>
      )}
    </div>
  )
}
