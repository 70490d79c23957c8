/*
 * Shows my pictures in a strip, with a sheet for adding one and a viewer for those there are.
 * usePictures holds the state and the actions, and Pictures draws from what it returns, so that a
 * parent can hand the same object to other parts too. A new picture is picked, uploaded, put into
 * the profile and then fetched with the gallery.
 */
import { useState } from 'react'
import { AvatarStrip, AvatarViewer } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { Profile } from '@/lib/messenger/records/person'
import { useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { useMessenger } from '@/providers/messenger/context'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { ListFooter, ListHeader } from '@/ui/kit/ListGroup'
import { useAttempt } from '@/ui/kit/useAttempt'
import { usePickAvatar } from '@/ui/kit/usePickAvatar'
import css from './profile.module.css'
import { takeOver } from './take-over'

/**
 * Taken from the hook's result, so the props of Pictures follow whatever the hook returns.
 */
export type PicturesOf = ReturnType<typeof usePictures>

/** My pictures, and what is open of them. Every change is sent at once. */
export function usePictures({ id, avatarUrl }: Profile) {
  const api = useMessenger()
  const { items, reload } = useAvatarGallery({ person: id }, avatarUrl)
  const pickAvatar = usePickAvatar()
  const { attempt, busy } = useAttempt()
  // Whether the sheet for adding is open.
  const [asking, ask] = useState(false)
  // The index of the picture open in the viewer. As 0 is a valid index, closed is null and has to
  // be tested as such.
  const [at, show] = useState<number | null>(null)

  /** Everybody's picture of me is the first one now. */
  const changed = async (url: string | null) => {
    // The picture was changed on the server before this runs, so the change given to takeOver
    // sends nothing and just names the new address. Null, for no picture left, becomes undefined,
    // as in a profile without one.
    await takeOver(api, async () => ({ avatarUrl: url ?? undefined }))
    reload()
  }
  async function add(camera: boolean) {
    // Closing the picker without a picture ends here, with no upload and no tap.
    const picked = await pickAvatar({ camera })
    if (!picked) return
    await changed(await api.addAvatar('me', picked.photo, picked.video))
    haptics.tap()
  }
  return {
    items,
    busy: busy !== null,
    asking,
    ask,
    at,
    show,
    changed,
    // Wraps the inner add in an attempt, so busy covers the picking as well as the upload, and a
    // failure of either ends up there.
    add: (camera: boolean) => void attempt(() => add(camera), { mark: 'add' }),
  }
}

export function Pictures({ items, busy, asking, ask, at, show, changed, add }: PicturesOf) {
  const { avatars, chat, person, profile } = useI18n().text
  return (
    <>
      <div className={css.photos}>
        <ListHeader>{avatars.photos}</ListHeader>
        <div className={css.strip}>
          <AvatarStrip items={items} busy={busy} onAdd={() => ask(true)} onOpen={show} />
        </div>
        <ListFooter>{avatars.copy}</ListFooter>
      </div>
      <ActionSheet
        visible={asking}
        title={profile.setPhoto}
        actions={[
          ...(items.length
            ? [
                {
                  key: 'open',
                  icon: 'image-outline',
                  label: person.openPhoto,
                  // The first picture is the one others see. The entry is offered only when there
                  // are items, so index 0 exists.
                  onPress: () => show(0),
                } as const,
              ]
            : []),
          { key: 'camera', icon: 'camera-outline', label: chat.photoCamera, onPress: () => add(true) },
          { key: 'library', icon: 'images-outline', label: avatars.library, onPress: () => add(false) },
        ]}
        onClose={() => ask(false)}
      />
      {at !== null && (
        <AvatarViewer
          items={items}
          index={at}
          editTarget="me"
          onChanged={url => void changed(url)}
          onClose={() => show(null)}
        />
      )}
    </>
  )
}
