/*
 * Lays out an add button followed by one thumbnail for each picture, in the order of items. It
 * keeps no state: busy swaps the plus for a spinner and disables adding, while the thumbnails can
 * still be opened.
 */
import { useI18n } from '@/i18n/i18n'
import type { AvatarItem } from '@/lib/messenger/areas/account'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import css from './gallery.module.css'

type Props = {
  items: readonly AvatarItem[]
  /** A new picture is on its way. */
  busy: boolean
  /**
   * Called without arguments, so nothing of the press event gets through to the caller.
   */
  onAdd: () => void
  /**
   * Gets the position in items, not the picture's id; whoever opens a viewer with it must use the
   * same list in the same order.
   */
  onOpen: (index: number) => void
}

/** One's pictures side by side, after the way to add one. */
export function AvatarStrip({ items, busy, onAdd, onOpen }: Props) {
  const { avatars, person } = useI18n().text
  return (
    <TabStop className={css.strip}>
      <Pressable className={css.add} disabled={busy} accessibilityLabel={avatars.add} onPress={() => onAdd()}>
        {busy ? <Spinner /> : <Icon name="add" size={26} />}
      </Pressable>
      {items.map(({ id, url, videoUrl, main }, at) => (
        <Pressable
          key={id}
          className={`${css.thumb} ${main ? css.main : ''}`}
          accessibilityLabel={[videoUrl ? avatars.video : person.openPhoto, main && avatars.main]
            .filter(Boolean)
            .join(' · ')}
          onPress={() => onOpen(at)}
        >
          <Picture src={url} />
          {videoUrl && (
            <span className={css.plays}>
              <Icon name="play" size={11} />
            </span>
          )}
        </Pressable>
      ))}
    </TabStop>
  )
}
