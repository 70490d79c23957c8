/*
 * Shows the large avatar with dots for its gallery, and opens the viewer over it. The items come
 * from `useAvatarGallery`; a press sets `at` to 0, which mounts the viewer, and closing it sets
 * `at` back to null.
 */
import { type ComponentProps, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { type GalleryOf, useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { Pressable } from '@/ui/kit/Pressable'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import { AvatarDots } from '../gallery/AvatarDots'
import { AvatarViewer } from '../gallery/AvatarViewer'
import css from './profile.module.css'

type Props = ComponentProps<typeof AvatarDecor> & {
  /** Whose pictures a press shows. */
  of: GalleryOf
  /** Where the pictures can be changed. */
  editTarget?: string
  onChanged?: () => void
}

/** The large picture over a name, with the others behind it. */
export function ProfileAvatar({ of, editTarget, onChanged, ...avatar }: Props) {
  const { person } = useI18n().text
  const { items, reload } = useAvatarGallery(of, avatar.url)
  const [at, show] = useState<number | null>(null)
  // Undefined for an empty gallery: the picture is then no button and has no press.
  const [first] = items
  // The video is passed on only if the first item is the main picture.
  const video = first?.main ? first.videoUrl : null
  return (
    <div className={css.pictures}>
      <Pressable
        className={css.picture}
        accessibilityRole={first ? 'button' : 'none'}
        accessibilityLabel={first && person.openPhoto}
        onPress={first && (() => show(0))}
      >
        <AvatarDecor {...avatar} url={avatar.url ?? first?.url} video={video} />
      </Pressable>
      <AvatarDots count={items.length} />
      {at !== null && (
        <AvatarViewer
          items={items}
          index={at}
          editTarget={editTarget}
          onChanged={() => {
            // The gallery here is read again first, then the parent is told, which may show the
            // picture elsewhere.
            reload()
            onChanged?.()
          }}
          onClose={() => show(null)}
        />
      )}
    </div>
  )
}
