/*
 * Shows the photos staged for this chat in a bar at the composer's edge, from which the album
 * sheet opens or all of them are discarded; with none staged nothing is rendered.
 */
import { useComposerInsets } from '@/lib/layout'
import { useBody } from '@/ui/chat/chat-body'
import { AlbumDraftBar } from '@/ui/composer/bars'
import { discard, sheetIn, useStaged } from './staged'

/** What waits in the chat to be sent, over the composer. */
export function AlbumBar() {
  const body = useBody()
  const photos = useStaged(body.chatKey)
  const { composerEdge } = useComposerInsets(body.embedded)
  return (
    photos.length > 0 && (
      <AlbumDraftBar
        photos={photos}
        edge={composerEdge}
        onOpen={() => sheetIn(body).set('album')}
        onDrop={() => discard(body, photos)}
      />
    )
  )
}
