/*
 * Shows posts that wait to be sent, and below them a strip of picked photos that can grow and
 * shrink. One `busy` flag drives both: it marks the waiting posts as under way and fixes the
 * strip. The switch sets it, and the posts' actions flip it.
 */
import { useState } from 'react'
import { PickedPhotos } from '@/features/post-queue/PickedPhotos'
import { Waiting } from '@/features/post-queue/Waiting'
import { ALBUM_MAX } from '@/lib/media-kinds/albums'
import type { Attachment } from '@/lib/messenger/records/message'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import panel from './panel.module.css'

export const title = 'What waits to be sent'

/**
 * The SVG has to be encoded: a bare percent sign, as in "60%", would be read as the start of an
 * escape within a data URL.
 */
const square = (hue: number) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><path fill="hsl(${hue} 60% 55%)" d="M0 0h90v90H0z"/></svg>`)}`
const photos = [20, 90, 160, 230, 300].map(
  (hue): Attachment => ({ kind: 'image', url: square(hue), mime: 'image/svg+xml' }),
)
/**
 * The blank line in it tests how a body of two paragraphs is shown; the same text serves as the
 * copy of the question before declining.
 */
const long = 'A post with more words than fit on one line, and a second paragraph:\n\nlike this one.'

export default function PostQueue() {
  const [busy, setBusy] = useState(false)
  // The photos are reshaped from `url` to `uri` and given a size. Removal compares the objects
  // themselves and not their URLs, so of two squares with the same hue only the chosen one goes.
  // An added square takes its hue from the count: with five picked it gets 250.
  const [picked, setPicked] = useState(photos.map(({ url }) => ({ uri: url, width: 90, height: 90 })))
  const flip = () => setBusy(!busy)
  return (
    <div className={panel.column}>
      <ListGroup inset={0}>
        <ListRow title="Under way" toggle={{ value: busy, onChange: setBusy }} />
        <Waiting
          head={<Txt variant="calloutStrong">With photos</Txt>}
          body={long}
          photos={photos}
          busy={busy}
          actions={[
            { label: 'Publish', onPress: flip },
            { label: 'Schedule', onPress: flip },
            { label: 'Decline', ask: { title: 'Sure?', copy: long }, onPress: flip },
          ]}
        />
        <Waiting
          head={<Txt variant="calloutStrong">Photos alone</Txt>}
          body=""
          photos={photos.slice(0, 1)}
          busy={busy}
          actions={[{ label: 'Send now', onPress: flip }]}
        />
      </ListGroup>
      <ListGroup>
        <PickedPhotos
          photos={picked}
          limit={ALBUM_MAX}
          fixed={busy}
          onAdd={() => setPicked([...picked, { uri: square(picked.length * 50), width: 90, height: 90 }])}
          onRemove={photo => setPicked(picked.filter(each => each !== photo))}
        />
      </ListGroup>
    </div>
  )
}
