/*
 * Shows a list of pictures in the photo viewer and, where an edit target is given, lets the
 * picture in front be made the main one or removed. A change goes to the messenger, then onChanged
 * tells the owner, who is expected to pass new items. The viewer then moves its album to the new
 * list while keeping its place, using the position that each foot records in a shared ref. An
 * empty list closes the viewer.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { PhotoViewer } from '@/features/photos/entry'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { AvatarItem } from '@/lib/messenger/areas/account'
import { PLACEHOLDER } from '@/providers/messenger/avatar-gallery'
import { useMessenger } from '@/providers/messenger/context'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './gallery.module.css'

type Changes = {
  /** "me" or a conversation's id: its pictures can be changed. */
  editTarget?: string
  /** Gets the address of what is the main picture now, or null. Load the items again. */
  onChanged?: (mainUrl: string | null) => void
}

type AvatarViewerProps = Changes & {
  items: readonly AvatarItem[]
  /** Where it begins. */
  index: number
  onClose: () => void
}

/**
 * What the viewer is given as one value: index is a position in these photos, and turn grows by
 * one whenever the list is exchanged.
 */
type Album = { photos: readonly AvatarItem[]; index: number; turn: number }

/** The same picture in the changed list; where it was deleted, the one that took its place. */
function follow({ photos, turn }: Album, front: number, items: readonly AvatarItem[]): Album {
  // With a, b, c and b in front (1), deleting b leaves a, c: b is not found, min(1, 1) gives 1,
  // and c is shown. Deleting c from the front (2) gives min(2, 1) = 1, which is b. An empty list
  // gives -1, which is harmless only because no album is passed on then.
  const moved = items.findIndex(({ id }) => id === photos[front]?.id)
  return { photos: items, index: moved < 0 ? Math.min(front, items.length - 1) : moved, turn: turn + 1 }
}

/** Somebody's pictures over the whole window. */
export function AvatarViewer({ items, index, onClose, ...changes }: AvatarViewerProps) {
  const [album, setAlbum] = useState<Album>({
    photos: items,
    index: Math.max(0, Math.min(index, items.length - 1)),
    turn: 0,
  })
  // A ref, because recording which picture is in front must not cause another drawing.
  const front = useRef(album.index)
  // The feet still show the old album when new items arrive, so the ref still counts in
  // known.photos, as follow needs. On the first run the lists are the same object and the state
  // stays untouched.
  useLayoutEffect(() => {
    setAlbum(known => (known.photos === items ? known : follow(known, front.current, items)))
  }, [items])
  // Covers both a list that starts empty and the removal of the last picture.
  useEffect(() => {
    if (!items.length) onClose()
  }, [items, onClose])
  return (
    <PhotoViewer
      locked
      album={album.photos.length ? album : null}
      onClose={onClose}
      footFor={at => (
        <Foot
          item={album.photos[at]}
          onFront={() => {
            front.current = at
          }}
          {...changes}
        />
      )}
    />
  )
}

type FootProps = Changes & { item: AvatarItem | undefined; onFront: () => void }

function Foot({ item, onFront, editTarget, onChanged }: FootProps) {
  // Has no dependency list, so it runs after every drawing of a foot, and it stands before the
  // early return so that pictures without edit buttons are recorded too.
  useLayoutEffect(onFront)
  const api = useMessenger()
  const { avatars } = useI18n().text
  const { attempt, busy } = useAttempt()
  // Holds the id of the picture the question was asked about, so the answer applies to that one
  // even if this foot is given another item meanwhile.
  const [asking, ask] = useState<string | null>(null)
  if (!item || !editTarget || item.id === PLACEHOLDER) return null

  const change = (run: () => Promise<string | null>) =>
    attempt(
      async () => {
        // A failed request throws here, which skips both the haptic and onChanged; the owner hears
        // only of changes that went through.
        const url = await run()
        haptics.tap()
        onChanged?.(url)
      },
      { mark: 'change' },
    )
  return (
    <div className={css.edit}>
      {item.main ? (
        <span className={`${css.chip} ${css.isMain}`}>
          <Icon name="checkmark" size={18} />
          {avatars.main}
        </span>
      ) : (
        <Pressable
          className={css.chip}
          disabled={busy !== null}
          onPress={() => void change(() => api.setMainAvatar(editTarget, item.id))}
        >
          {avatars.makeMain}
        </Pressable>
      )}
      <Pressable
        className={`${css.chip} ${css.remove}`}
        disabled={busy !== null}
        onPress={() => ask(item.id)}
      >
        {busy ? <Spinner /> : avatars.remove}
      </Pressable>
      <ActionSheet
        visible={asking !== null}
        title={avatars.removeAsk}
        copy={avatars.removeAskCopy}
        actions={[
          {
            key: 'remove',
            label: avatars.remove,
            icon: 'trash-outline',
            danger: true,
            onPress: () => void (asking && change(() => api.removeAvatar(editTarget, asking))),
          },
        ]}
        onClose={() => ask(null)}
      />
    </div>
  )
}
