import { type ComponentType, type CSSProperties, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Sight } from './GifScroll'
import css from './gifs.module.css'
import { columnsIn, layColumns, layRows } from './layout'

/** Far ones hold no picture, near ones a still one. */
type Distance = 'seen' | 'near' | 'far'

function distanceOf(top: number, bottom: number, { from, height }: Sight): Distance {
  if (bottom > from && top < from + height) return 'seen'
  return bottom > from - height && top < from + 2 * height ? 'near' : 'far'
}

type Shape = { id: string; width: number; height: number }
export type TileProps<Gif, Acts> = { gif: Gif; acts: Acts; distance: Distance; style: CSSProperties }

type Props<Gif, Acts> = {
  gifs: readonly Gif[]
  /** More aren't shown. */
  most?: number
  sight: Sight
  /** In rows of one height instead of columns of one width. */
  justified?: boolean
  /** Draws one; it is drawn anew only when its properties change. */
  Tile: ComponentType<TileProps<Gif, Acts>>
  acts: Acts
}

export function Tiles<Gif extends Shape, Acts>(props: Props<Gif, Acts>) {
  const { gifs, most, sight, justified, Tile, acts } = props
  const { width, room } = sight
  const block = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  const { styles, boxes, height } = useMemo(() => {
    if (room <= 0) return { boxes: [], styles: [], height: 0 }
    const shown = gifs.slice(0, most)
    const laid = justified ? layRows(shown, room) : layColumns(shown, room, columnsIn(width))
    // The same objects while one scrolls.
    return { ...laid, styles: laid.boxes.map(({ left, ...box }) => ({ ...box, insetInlineStart: left })) }
  }, [gifs, most, justified, room, width])
  useLayoutEffect(() => {
    const now = block.current!.offsetTop
    if (Math.abs(now - top) > 1) setTop(now)
  })
  return (
    <div ref={block} className={css.tiles} style={{ height }}>
      {boxes.map((box, n) => (
        <Tile
          key={gifs[n]!.id}
          gif={gifs[n]!}
          acts={acts}
          distance={distanceOf(top + box.top, top + box.top + box.height, sight)}
          style={styles[n]!}
        />
      ))}
    </div>
  )
}
