/*
 * Hooks attaching into the chat: its rows, its sheets, the album's bar and what the composer's
 * buttons do.
 */
import { chatPart } from '@/ui/chat/parts'
import { AlbumBar } from './AlbumBar'
import { ownWays } from './adding'
import { Sheets } from './Sheets'
import { sheetIn, useStaged } from './staged'

export const part = chatPart({
  actions: body => ({ onCancelUpload: id => body.now().session.cancelUpload(id) }),
  attachRows: ownWays,
  useComposer(body, { editing, onSendMenu }) {
    // With items staged, sending opens the album instead. An edit is submitted as usual, and a
    // missing `onSendMenu` stays missing.
    const waiting = useStaged(body.chatKey).length > 0 && !editing
    const openAlbum = () => sheetIn(body).set('album')
    return {
      onAttach: () => sheetIn(body).set('ways'),
      // What was written becomes their caption.
      ...(waiting && { onSubmit: openAlbum, onSendMenu: onSendMenu && openAlbum }),
    }
  },
  Bar: {
    album: {
      when: ({ editing, selection, layers }) => !editing && !selection && !layers.has('album'),
      View: AlbumBar,
    },
  },
  Over: Sheets,
})
