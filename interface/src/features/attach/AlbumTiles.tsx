/*
 * Lays out the album as a sortable grid of four columns and offers a menu for each tile. The
 * measured width of the area gives the tile size, the grid reports moves to the owner, and the
 * owner's new list comes back as items. Tile callbacks keep their identity across renders and
 * reach the current handlers through a ref. They all share the time of the last drag, so that the
 * click following a drop neither removes, edits nor opens anything.
 */
import { memo, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { passedSince } from '@/lib/timers'
import { SmallPhoto } from '@/ui/composer/SmallPhoto'
import { Icon } from '@/ui/kit/Icon'
import { usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { Pressable } from '@/ui/kit/Pressable'
import type { PopoverItem } from '@/ui/kit/popover-item'
import { TabStop } from '@/ui/kit/TabStop'
import css from './AlbumTiles.module.css'
import { type GridSpec, uniqueKeys } from './grid/geometry'
import { SortableGrid } from './grid/SortableGrid'

const COLUMNS = 4
const GAP = 12
const PAD_X = 16
/**
 * Width assumed for the first render, before the area exists to be measured.
 */
const UNMEASURED = 320
/** The click that ends a drag is none. */
const AFTER_DRAG_MS = 400

function useGrid() {
  const area = useRef<HTMLDivElement>(null)
  const [width, measure] = useState(UNMEASURED)
  useLayoutEffect(() => {
    // clientWidth includes the padding, so it is taken off on both sides: 352 leaves 320 for tiles
    // and gaps.
    const look = () => measure(area.current!.clientWidth - 2 * PAD_X)
    // Measured in a layout effect, so the real size is in place before the first paint; the
    // observer takes care of later changes.
    look()
    const observer = new ResizeObserver(look)
    observer.observe(area.current!)
    return () => observer.disconnect()
  }, [])
  const grid = useMemo((): GridSpec => {
    // At a width of 320, three gaps take 36 and the remaining 284 make four tiles of 71. Rounding
    // down keeps a row from growing wider than its area, and the lower bound of 1 covers an area
    // without width.
    const tile = Math.max(1, Math.floor((width - (COLUMNS - 1) * GAP) / COLUMNS))
    return { columns: COLUMNS, tile, gap: GAP, padX: PAD_X, padY: 8 }
  }, [width])
  return { area, grid }
}

type Props = {
  items: readonly AlbumItem[]
  onRemove: (index: number) => void
  onMove: (from: number, to: number) => void
  onEdit: (photo: AlbumItem) => void
}

/** What is about to be sent, to be put in order. Writing the caption draws none of it. */
export const AlbumTiles = memo(function AlbumTiles({ items, onRemove, onMove, onEdit }: Props) {
  const { chat, photoEdit } = useI18n().text
  const { area, grid } = useGrid()
  const menu = usePopoverMenu(chat.photo, rowsOf)
  // A ref and not state: writing the time must not draw the tiles again. 0 stands for a drag long
  // past.
  const draggedAt = useRef(0)
  const latest = useRef({ onRemove, onEdit, open: menu.open })
  // Has no dependency list on purpose: it refreshes the handlers after each render, so the
  // callbacks below can have empty ones.
  useLayoutEffect(() => {
    latest.current = { onRemove, onEdit, open: menu.open }
  })

  function rowsOf(index: number): PopoverItem[] {
    const item = items[index]
    // The list may have become shorter than the index asked for; the menu then has no rows.
    if (!item) return []
    // Rows that do not apply are false and filtered out at the end. Films cannot be edited, the
    // first item has no earlier place and the last no later one, so a single film is left with
    // removal alone.
    const rows: (PopoverItem | false)[] = [
      !item.video && {
        key: 'edit',
        icon: 'brush-outline',
        label: photoEdit.open,
        onPress: () => onEdit(item),
      },
      index > 0 && {
        key: 'earlier',
        icon: 'arrow-back',
        label: chat.albumMoveEarlier,
        onPress: () => onMove(index, index - 1),
      },
      index < items.length - 1 && {
        key: 'later',
        icon: 'arrow-forward',
        label: chat.albumMoveLater,
        onPress: () => onMove(index, index + 1),
      },
      {
        key: 'remove',
        icon: 'trash-outline',
        label: chat.albumRemove,
        danger: true,
        onPress: () => onRemove(index),
      },
    ]
    return rows.filter(row => row !== false)
  }

  // Waits out the drag: a click 50 ms after the drop is dropped, one after 401 ms counts. The menu
  // and the editor below follow the same rule.
  const remove = useCallback((index: number) => {
    if (passedSince(draggedAt.current) > AFTER_DRAG_MS) latest.current.onRemove(index)
  }, [])
  const openMenu = useCallback((index: number, tile: HTMLElement) => {
    if (passedSince(draggedAt.current) > AFTER_DRAG_MS) latest.current.open(tile, index)
  }, [])
  const edit = useCallback((photo: AlbumItem) => {
    if (passedSince(draggedAt.current) > AFTER_DRAG_MS) latest.current.onEdit(photo)
  }, [])
  // Gets a new identity when the items change, and so makes the grid's tiles follow the list. The
  // index finds the item, while the place is just the position shown to the user.
  const render = useCallback(
    (index: number, place: number) => (
      <Tile
        item={items[index]!}
        index={index}
        place={place}
        onEdit={edit}
        onMenu={openMenu}
        onRemove={remove}
      />
    ),
    [items, edit, openMenu, remove],
  )
  // The same photo can be in the list twice with one uri, so the uris alone would not do as keys.
  const keys = useMemo(() => uniqueKeys(items.map(({ uri }) => uri)), [items])
  return (
    <TabStop ref={area} className={css.area}>
      <SortableGrid
        keys={keys}
        grid={grid}
        maxHeight={2 * grid.tile + 3 * grid.gap}
        renderItem={render}
        onMove={onMove}
        onDragEnd={() => {
          draggedAt.current = Date.now()
        }}
      />
      {menu.element}
    </TabStop>
  )
})

type TileProps = {
  item: AlbumItem
  index: number
  place: number
  onEdit: (photo: AlbumItem) => void
  onMenu: (index: number, tile: HTMLElement) => void
  onRemove: (index: number) => void
}

/**
 * Pressing a photo opens the editor; pressing a film, or any tile by keyboard, where the click
 * detail is 0, opens the menu. Handlers get the index, labels and the badge the place plus one. A
 * film's length is rounded to whole seconds, so 1600 ms is shown as 2, and one of 0 ms shows the
 * icon alone.
 */
function Tile({ item, index, place, onEdit, onMenu, onRemove }: TileProps) {
  const { chat } = useI18n().text
  const { callDuration } = useFormat()
  const { video } = item
  const picture = useRef<HTMLElement>(null)
  const open = () => onMenu(index, picture.current!)
  return (
    <div className={css.tile}>
      <Pressable
        ref={picture}
        className={`${css.picture} ${video ? css.film : ''}`}
        accessibilityLabel={`${video ? chat.videoTitle : chat.photo} ${place + 1}`}
        title={chat.albumReorderHint}
        // By keyboard the menu has it all: nothing else there moves or removes a photo.
        onPress={({ detail }) => (video || !detail ? open() : onEdit(item))}
        onMenu={open}
      >
        <SmallPhoto className={css.photo} item={item} />
      </Pressable>
      <span className={css.place}>{place + 1}</span>
      <span className={css.mark}>
        <Icon name={video ? 'play' : 'pencil'} size={10} />
        {video && video.durationMs > 0 && callDuration(Math.round(video.durationMs / 1000))}
      </span>
      <Pressable
        className={css.remove}
        hitSlop={5}
        focusable={false}
        accessibilityLabel={chat.albumRemove}
        onPress={() => onRemove(index)}
      >
        <Icon name="close" size={14} />
      </Pressable>
    </div>
  )
}
