import { type ReactNode, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { AppModal } from '@/ui/kit/AppModal'
import type { PopoverItem } from '@/ui/kit/popover-item'
import { PhotoEditModal } from '../editor/PhotoEditModal'
import type { PhotoDraft } from '../editor/photo-draft'
import type { ViewerAlbum } from './album'
import { useEditing } from './use-editing'
import { Viewer } from './Viewer'

type PhotoViewerProps = {
  /** Open while there is one. */
  album: ViewerAlbum | null
  onClose: () => void
  /** Nothing can be saved or edited: the chat is protected. */
  locked?: boolean
  /** Further rows of a photo's menu. */
  menuFor?: (index: number) => readonly PopoverItem[]
  /** Stands below the photo. */
  footFor?: (index: number) => ReactNode
  /** Takes an edited photo and answers what to say. When it fails the edit is kept. Without it the photo is saved. */
  onEdited?: (index: number, photo: PhotoDraft) => Promise<string>
  /** What the editor's button says for that. */
  doneLabelFor?: (index: number) => string | undefined
}

/** Photos over the whole window: one leafs, zooms, saves and edits. */
export function PhotoViewer({ album, onClose, onEdited, doneLabelFor, ...rest }: PhotoViewerProps) {
  const { chat } = useI18n().text
  const { busy, draft, edit, editor } = useEditing({ album, onEdited })
  const opened = useRef<number>(0)
  return (
    <>
      <AppModal
        visible={album !== null}
        transparent
        animationType="fade"
        // The editor above keeps what is drawn, and its photo with it.
        lock={draft || busy ? 'keep' : 'close'}
        accessibilityLabel={chat.photo}
        onRequestClose={onClose}
      >
        {album && (
          <Viewer
            {...rest}
            album={album}
            editing={busy}
            onClose={onClose}
            onEdit={index => {
              opened.current = index
              void edit(index)
            }}
          />
        )}
      </AppModal>
      <PhotoEditModal photo={draft} doneLabel={doneLabelFor?.(opened.current)} {...editor} />
    </>
  )
}
