/*
 * Wraps the photo editor in a modal that is open as long as there is a photo. Its editor is keyed
 * by the photo's address, so another photo starts with fresh crop and markup.
 */
import { useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { AppModal } from '@/ui/kit/AppModal'
import { PhotoEditor, type PhotoEditorProps } from './PhotoEditor'
import type { PhotoDraft } from './photo-draft'

type Props = Omit<PhotoEditorProps, 'photo'> & {
  /** Open while there is one. */
  photo: PhotoDraft | null
}

/** The editor over the whole window. */
export function PhotoEditModal({ photo, initialMode = 'draw', ...rest }: Props) {
  const { photoEdit } = useI18n().text
  // Filled by the editor. A request to close goes through it, so that the editor can finish an
  // open text or ask about unsaved work first.
  const back = useRef<() => void>(null)
  return (
    <AppModal
      visible={photo !== null}
      transparent
      animationType="fade"
      lock="keep"
      accessibilityLabel={photoEdit.open}
      onRequestClose={() => back.current?.()}
    >
      {photo && <PhotoEditor key={photo.uri} photo={photo} initialMode={initialMode} back={back} {...rest} />}
    </AppModal>
  )
}
