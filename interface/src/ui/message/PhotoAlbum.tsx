import { useMemo } from 'react'
import type { Attachment } from '@/lib/messenger/records/message'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './media.module.css'
import { PhotoImage } from './PhotoImage'

/** Photos in a row, and its height as a part of the album's width. */
type Row = [span: number, height: number]

const LAYOUTS: Record<number, Row[]> = {
  2: [[2, 0.62]],
  3: [
    [1, 0.52],
    [2, 0.36],
  ],
  4: [
    [2, 0.44],
    [2, 0.44],
  ],
  5: [
    [2, 0.42],
    [3, 0.3],
  ],
  6: [
    [3, 0.3],
    [3, 0.3],
  ],
  7: [
    [3, 0.3],
    [2, 0.34],
    [2, 0.34],
  ],
  8: [
    [3, 0.3],
    [3, 0.3],
    [2, 0.34],
  ],
  9: [
    [3, 0.3],
    [3, 0.3],
    [3, 0.3],
  ],
}
const TEN: Row[] = [
  [3, 0.3],
  [3, 0.3],
  [2, 0.32],
  [2, 0.32],
]

/** Albums of the same size look the same everywhere. */
function albumRows(photos: readonly Attachment[], width: number) {
  let next = 0
  return (LAYOUTS[photos.length] ?? TEN).map(([span, height]) => {
    const first = next
    next += span
    return { first, height: Math.round(width * height), photos: photos.slice(first, next) }
  })
}

/** Tells the menu of a message which photo was held. */
export const photoMark = (index: number) => ({ 'data-photo': index })

export function markedPhoto(target: EventTarget | null): number | undefined {
  const photo = (target as Element | null)?.closest<HTMLElement>('[data-photo]')
  return photo ? Number(photo.dataset.photo) : undefined
}

type Props = {
  photos: readonly Attachment[]
  width: number
  pending?: boolean
  /** What every photo is called. */
  label: string
  onOpen?: (index: number) => void
}

export function PhotoAlbum({ photos, width, pending, label, onOpen }: Props) {
  const rows = useMemo(() => albumRows(photos, width), [photos, width])
  return (
    <div className={css.album} style={{ width }}>
      {rows.map(row => (
        <div key={row.first} className={css.albumRow} style={{ height: row.height }}>
          {row.photos.map(({ path, url, previewPath, previewUrl }, place) => {
            const index = row.first + place
            return (
              <Pressable
                key={`${index} ${url}`}
                className={css.cell}
                accessibilityLabel={label}
                onPress={() => onOpen?.(index)}
                {...photoMark(index)}
              >
                <PhotoImage {...{ path, url, previewPath }} preview={previewUrl} />
              </Pressable>
            )
          })}
        </div>
      ))}
      {pending && <PendingVeil />}
    </div>
  )
}

/** Lies over media that is still on its way; presses go through it. */
export const PendingVeil = () => (
  <span className={css.veil}>
    <Spinner size={28} />
  </span>
)
