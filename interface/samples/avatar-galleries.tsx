/*
 * Shows the avatar gallery of a person or a group as a strip, as dots and in a viewer, and adds
 * pictures to it. The chosen name decides both which gallery is read and where a new picture goes.
 * All three views take the same items, and reload fetches them again after an addition or a change
 * in the viewer.
 */
import { useState } from 'react'
import { AvatarStrip, AvatarViewer } from '@/features/people/entry'
import { AvatarDots } from '@/features/people/gallery/AvatarDots'
import { useAvatarGallery } from '@/providers/messenger/avatar-gallery'
import { useMessenger } from '@/providers/messenger/context'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { useAttempt } from '@/ui/kit/useAttempt'
import { usePickAvatar } from '@/ui/kit/usePickAvatar'
import css from './panel.module.css'

export const title = 'Avatars: galleries, their viewer and the picker'

/**
 * The keys are what the row shows, the values are the targets given to the api.
 */
const whose = { Me: 'me', Group: 'c-product' } as const

export default function AvatarGalleries() {
  const pickAvatar = usePickAvatar()
  const api = useMessenger()
  const [name, choose] = useState<keyof typeof whose>('Me')
  const target = whose[name]
  // 'me' is a target for writing only; to read that gallery it has to be turned into a person's
  // id.
  const { items, reload } = useAvatarGallery(
    target === 'me' ? { person: 'demo-user' } : { conversation: target },
  )
  // The index of the picture in the viewer. Compare it with null, since 0 is the first picture and
  // falsy.
  const [open, show] = useState<number | null>(null)
  const [editable, edit] = useState(true)
  const { attempt, busy } = useAttempt()

  // A pick that comes back empty ends it before anything is sent. The gallery is reloaded only if
  // the attempt gives a truthy result.
  async function add(camera: boolean) {
    const pick = await pickAvatar({ camera })
    if (!pick) return
    // Wrapped in a function so that attempt starts the request itself and can be busy meanwhile,
    // which the strip shows.
    const send = () => api.addAvatar(target, pick.photo, pick.video)
    if (await attempt(send, { mark: 'add' })) reload()
  }
  return (
    <div className={css.column}>
      <ListGroup>
        <ListRow title="Whose" value={name} onPress={() => choose(name === 'Me' ? 'Group' : 'Me')} />
        <ListRow title="May be changed" value={editable ? 'Yes' : 'No'} onPress={() => edit(!editable)} />
        <ListRow title="Take one with the camera" onPress={() => void add(true)} />
      </ListGroup>
      <AvatarStrip items={items} busy={busy !== null} onAdd={() => void add(false)} onOpen={show} />
      <AvatarDots count={items.length} />
      {open !== null && (
        <AvatarViewer
          items={items}
          index={open}
          editTarget={editable ? target : undefined}
          onChanged={reload}
          onClose={() => show(null)}
        />
      )}
    </div>
  )
}
