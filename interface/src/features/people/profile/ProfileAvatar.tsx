import { type ComponentProps, type CSSProperties, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { type GalleryOf, useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { Avatar } from '@/ui/kit/Avatar'
import { AvatarVideo } from '@/ui/kit/AvatarVideo'
import { Pressable } from '@/ui/kit/Pressable'
import { AvatarDots } from '../gallery/AvatarDots'
import { AvatarViewer } from '../gallery/AvatarViewer'
import css from './profile.module.css'

type Props = ComponentProps<typeof Avatar> & {
  size: number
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
  const [first] = items
  const video = first?.main && first.videoUrl
  return (
    <div className={css.pictures}>
      <Pressable
        className={css.picture}
        style={{ '--corner': `${Math.round(0.28 * avatar.size)}px` } as CSSProperties}
        accessibilityRole={first ? 'button' : 'none'}
        accessibilityLabel={first && person.openPhoto}
        onPress={first && (() => show(0))}
      >
        <Avatar {...avatar} url={avatar.url ?? first?.url} />
        {video && <AvatarVideo uri={video} />}
      </Pressable>
      <AvatarDots count={items.length} />
      {at !== null && (
        <AvatarViewer
          items={items}
          index={at}
          editTarget={editTarget}
          onChanged={() => {
            reload()
            onChanged?.()
          }}
          onClose={() => show(null)}
        />
      )}
    </div>
  )
}
