/*
 * Tries the photo viewer and the photo editor on pictures painted in the browser. A row fills
 * either `album` or `photo`, which opens the matching part, and null closes it again. What the
 * editor hands back is kept apart, so it stays on the page after the editor has closed.
 */
import { useState } from 'react'
import { PhotoEditModal, PhotoViewer } from '@/features/photos/entry'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'
import { paint } from './parts/paint'

export const title = 'Photos: the viewer and the editor'

type Open = { uri: string; width: number; height: number }
type Photos = { photos: { url: string }[]; index: number }

export default function PhotoSamples() {
  const [album, show] = useState<Photos | null>(null)
  const [photo, edit] = useState<Open | null>(null)
  // The editor is opened with a width and height of 0, so the size shown under the list is the one
  // it returns.
  const [result, keep] = useState<Open | null>(null)
  const [fails, fail] = useState(false)
  const [locked, lock] = useState(false)
  // Both pictures are painted before the album is set, so the viewer gets its URLs complete from
  // the start.
  const open = async (count: number, index = 0) => {
    const one = await paint(1600, 1200)
    const tall = await paint(900, 1600, 15)
    // Even places take the wide picture and odd ones the tall, so a thousand photos need only two
    // blobs. `open(5, 2)` starts at the third photo, a wide one.
    show({ photos: Array.from({ length: count }, (_, n) => ({ url: n % 2 ? tall : one })), index })
  }
  return (
    <div className={css.column}>
      <ListGroup>
        <ListRow title="One photo" onPress={() => void open(1)} />
        <ListRow title="Five photos" onPress={() => void open(5, 2)} />
        <ListRow title="A thousand photos" onPress={() => void open(1000, 700)} />
        <ListRow
          title="One that is gone"
          onPress={() => show({ photos: [{ url: 'https://gone.example/1.jpg' }], index: 0 })}
        />
        <ListRow
          title="Edit 4000 × 3000"
          onPress={async () => edit({ uri: await paint(4000, 3000), width: 0, height: 0 })}
        />
        <ListRow title="Edits fail" value={fails ? 'Yes' : 'No'} onPress={() => fail(!fails)} />
        <ListRow title="Protected" value={locked ? 'Yes' : 'No'} onPress={() => lock(!locked)} />
      </ListGroup>
      {result && (
        <>
          <Txt>{`${result.width} × ${result.height}`}</Txt>
          <img data-result alt="" src={result.uri} style={{ width: 300 }} />
        </>
      )}
      <PhotoViewer
        album={album}
        locked={locked}
        onClose={() => show(null)}
        onEdited={async () => {
          // Inside an async function this becomes a rejected promise, which is how the viewer
          // learns of the failure.
          if (fails) throw new Error('Nobody is there')
          return 'Edited'
        }}
      />
      <PhotoEditModal
        photo={photo}
        onClose={() => edit(null)}
        onDone={edited => {
          keep(edited)
          edit(null)
        }}
      />
    </div>
  )
}
