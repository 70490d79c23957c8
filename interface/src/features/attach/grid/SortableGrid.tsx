import { memo, type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { startDrag } from './drag'
import { type GridSpec, gridHeight, slotOrigin } from './geometry'
import css from './SortableGrid.module.css'

type Props = {
  /** One for each tile, all different. */
  keys: readonly string[]
  grid: GridSpec
  /** Beyond it the grid scrolls. */
  maxHeight: number
  /** `place`: where the tile would stand if it were dropped now. Another function draws all tiles anew. */
  renderItem: (index: number, place: number) => ReactNode
  /** At the end of a drag that has changed something. */
  onMove: (from: number, to: number) => void
  /** At the end of every drag, before `onMove`. */
  onDragEnd: () => void
}

/** Tiles that are put in order by dragging. A drag draws only the tiles that change places. */
export function SortableGrid({ keys, grid, maxHeight, renderItem, onMove, onDragEnd }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const [drag, setDrag] = useState<{ key: string; order: readonly string[] } | null>(null)
  const stop = useRef(() => {})
  const latest = useRef({ keys, onMove, onDragEnd })
  useLayoutEffect(() => {
    latest.current = { keys, onMove, onDragEnd }
  })
  useEffect(() => () => stop.current(), [])

  const press = useCallback(
    (event: PointerEvent, key: string, tile: HTMLElement) => {
      if (event.button !== 0 || !event.isPrimary) return
      const { keys: order } = latest.current
      stop.current()
      stop.current = startDrag(event, {
        key,
        tile,
        scroller: scroller.current!,
        grid,
        order,
        onLift: () => setDrag({ key, order }),
        onOrder: next => setDrag({ key, order: next }),
        onDrop(from, to) {
          setDrag(null)
          latest.current.onDragEnd()
          if (from !== to) latest.current.onMove(from, to)
        },
      })
    },
    [grid],
  )
  const order = drag?.order ?? keys
  return (
    // Browsers make a stop of Tab of whatever scrolls.
    <div ref={scroller} className={css.grid} style={{ maxHeight }} tabIndex={-1}>
      <div style={{ height: gridHeight(keys.length, grid) }} />
      {keys.map((key, index) => (
        <Tile
          key={key}
          name={key}
          index={index}
          place={Math.max(0, order.indexOf(key))}
          grid={grid}
          lifted={drag?.key === key}
          onDown={press}
          render={renderItem}
        />
      ))}
    </div>
  )
}

type TileProps = {
  name: string
  index: number
  place: number
  grid: GridSpec
  lifted: boolean
  onDown: (event: PointerEvent, key: string, tile: HTMLElement) => void
  render: Props['renderItem']
}

const Tile = memo(function Tile({ name, index, place, grid, lifted, onDown, render }: TileProps) {
  const tile = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (lifted) return
    const { x, y } = slotOrigin(place, grid)
    tile.current!.style.translate = `${x}px ${y}px`
  }, [place, grid, lifted])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: by keyboard the tile's menu moves it
    <div
      ref={tile}
      className={`${css.tile} ${lifted ? css.lifted : ''}`}
      style={{ width: grid.tile, height: grid.tile }}
      onPointerDown={event => onDown(event.nativeEvent, name, tile.current!)}
      // Pictures and links have a drag of their own.
      onDragStart={event => event.preventDefault()}
    >
      {render(index, place)}
    </div>
  )
})
