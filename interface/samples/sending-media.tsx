/*
 * Tries the album composer with albums of several sizes, and the sheet from which attachments are
 * picked. A row copies one of the prepared albums into state, and the composer's callbacks then
 * remove, replace or move items there. What would be sent is printed on the page instead.
 */
import { useState } from 'react'
import { AlbumComposer } from '@/features/attach/AlbumComposer'
import { AttachSheet } from '@/features/attach/AttachSheet'
import { moveItem } from '@/features/attach/grid/geometry'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Sending photos, films and files'

/**
 * The number is drawn large, so a change of order can be seen. Hues wrap at 360: picture 12 has
 * 348, and picture 13 has 377, which is the same as 17.
 */
const picture = (n: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="hsl(${n * 29} 70% 50%)"/><text x="200" y="200" font-size="150" font-family="sans-serif" text-anchor="middle" fill="#fff">${n}</text></svg>`,
  )}`

/**
 * Photos come first and films after them, numbered in one run: `items(3, 2)` gives pictures 1 to 3
 * as photos, and 4 and 5 as films.
 */
function items(photos: number, films = 0): AlbumItem[] {
  return Array.from({ length: photos + films }, (_, n) => {
    const size = { width: 400, height: 300 }
    const photo = { uri: picture(n + 1), ...size }
    // The length grows with the place, so films can be told apart: in `items(3, 2)` they last 195
    // and 260 seconds, or 3:15 and 4:20.
    const film = { mime: 'video/mp4', size: 1, durationMs: 65_000 * n, poster: photo }
    // A film is still a photo item on the outside, with the picture as its face, and carries the
    // film's own data under `video`.
    return n < photos ? photo : { ...photo, video: { ...photo, ...film } }
  })
}

/**
 * Built once when the module loads. Removing and replacing make new arrays, so a row can open its
 * album complete again.
 */
const albums: Record<string, AlbumItem[]> = {
  'One photo': items(1),
  'Three photos and two films': items(3, 2),
  'Twelve photos': items(12),
  'Thirty photos': items(30),
}

export default function SendingMedia() {
  // Null alone means closed; an empty array still counts as open. The callbacks below assert that
  // it isn't null, so they may run only while the composer is open.
  const [album, setAlbum] = useState<AlbumItem[] | null>(null)
  const [attaching, attach] = useState(false)
  const [said, say] = useState('')
  const nothing = () => {}
  return (
    <div className={css.column}>
      <ListGroup>
        {Object.entries(albums).map(([name, all]) => (
          <ListRow key={name} title={name} onPress={() => setAlbum(all)} />
        ))}
        <ListRow title="Attach" onPress={() => attach(true)} />
      </ListGroup>
      <Txt>{said}</Txt>
      <AlbumComposer
        visible={album !== null}
        items={album ?? []}
        viewOnce
        takeCaption={() => ''}
        onCaption={nothing}
        onRemove={index => setAlbum(album!.filter((_, n) => n !== index))}
        onReplace={(item, photo) => setAlbum(album!.map(each => (each === item ? photo : each)))}
        onMove={(from, to) => setAlbum(moveItem(album!, from, to))}
        onClose={() => setAlbum(null)}
        onSchedule={caption => say(`Later: ${caption}`)}
        onSend={(caption, options) => {
          // Caption and options are printed together as a JSON pair, and then the album is
          // dropped, which closes the composer.
          say(JSON.stringify([caption, options]))
          setAlbum(null)
        }}
      />
      <AttachSheet
        visible={attaching}
        ways={{
          camera: nothing,
          gallery: nothing,
          file: nothing,
          poll: nothing,
          location: nothing,
          games: nothing,
          note: nothing,
          spreadsheet: nothing,
          table: nothing,
        }}
        onClose={() => attach(false)}
        onPicked={photos => say(`Picked: ${photos.length}`)}
      />
    </div>
  )
}
