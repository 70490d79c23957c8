/*
 * Leads a photo of the album into the editor and its result to `onEdited`, or to a saved file
 * without that. `edit` prepares a readable copy and opens the editor; `handOver` closes it and
 * keeps the result in `kept` until it has been delivered. That map lives outside the hook, so a
 * failed edit outlasts the viewer and is offered again for the same photo. Object addresses are
 * released once nobody needs them.
 */
import { useEffect, useRef, useState } from 'react'
import { datedName, readableCopy, saveFile } from '@/features/files/entry'
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import { haptics } from '@/lib/haptics'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { showToast } from '@/lib/toast'
import type { PhotoDraft } from '../editor/photo-draft'
import { editKeyOf, type ViewerAlbum, type ViewerPhoto } from './album'

/** Edits that haven't arrived, by their photo. */
const kept = new Map<string, PhotoDraft>()

function forget(key: string) {
  const edit = kept.get(key)
  if (edit) URL.revokeObjectURL(edit.uri)
  kept.delete(key)
}

// The edits belong to the account that is left, so they and their addresses go with it.
onAccountLeft(() => [...kept.keys()].forEach(forget))

type Wish = {
  album: ViewerAlbum | null
  onEdited?: (index: number, photo: PhotoDraft) => Promise<string>
}

type Editing = {
  index: number
  photo: ViewerPhoto
  draft: PhotoDraft
  /** As it was for this album: the viewer may be closed under the editor. */
  deliver: Wish['onEdited']
}

/** From the viewer's photo through the editor to whoever takes the result. */
export function useEditing({ album, onEdited }: Wish) {
  const { photoEdit, viewer, common } = useI18n().text
  const [busy, setBusy] = useState(false)
  const [open, setOpen] = useState<Editing | null>(null)
  // Lets a preparation that ends late see the album of that moment; it is null once the viewer is
  // closed or gone.
  const shown = useRef(album)
  useEffect(() => {
    shown.current = album
    return () => {
      shown.current = null
    }
  }, [album])

  async function edit(index: number) {
    const photo = album?.photos[index]
    if (!photo || busy) return
    haptics.select()
    const earlier = kept.get(editKeyOf(photo))
    // Goes on from the unsent edit rather than from the photo, with no copy to prepare.
    if (earlier) return setOpen({ index, photo, draft: earlier, deliver: onEdited })
    setBusy(true)
    const prepare = async () => {
      const uri = await readableCopy(photo.url)
      const draft = { uri, width: 0, height: 0 }
      // Still this one: another photo of the album may have arrived meanwhile.
      if (shown.current?.photos.some(each => editKeyOf(each) === editKeyOf(photo)))
        setOpen({ index, photo, draft, deliver: onEdited })
      else if (uri !== photo.url) URL.revokeObjectURL(uri)
    }
    await attempt(prepare, { title: photoEdit.failed, otherwise: common.retry })
    setBusy(false)
  }

  function close() {
    // An unsent draft is still in `kept` and needs its address, and the photo's own link was never
    // a copy to release.
    if (open && !open.draft.unsent && open.draft.uri !== open.photo.url) URL.revokeObjectURL(open.draft.uri)
    setOpen(null)
  }

  async function handOver(result: PhotoDraft) {
    if (!open) return
    const { index, photo, deliver } = open
    close()
    // Until it has arrived, this is all there is of it.
    if (kept.get(editKeyOf(photo))?.uri !== result.uri) forget(editKeyOf(photo))
    // The mark keeps `close` from releasing the address when this edit is reopened. An earlier
    // edit was dropped above, unless it has the same address, which would have been released with
    // it.
    kept.set(editKeyOf(photo), { ...result, unsent: true })
    setBusy(true)
    const pass = async () => {
      if (deliver) {
        const text = await deliver(index, result)
        return text && showToast({ text })
      }
      await saveFile({ url: result.uri, name: `${datedName()}.jpg` })
      showToast({ text: viewer.saved })
    }
    // After a failure the edit stays in `kept`, where the next `edit` of this photo finds it.
    if (await attempt(pass, { title: viewer.editFailed, otherwise: common.retry })) forget(editKeyOf(photo))
    setBusy(false)
  }

  return { busy, draft: open?.draft ?? null, edit, editor: { onClose: close, onDone: handOver } }
}
