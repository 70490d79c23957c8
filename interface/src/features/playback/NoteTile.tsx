/*
 * Floats the current note above the screens as a tile that can be dragged. `useDrag` turns pointer
 * events into a place: `drag` while the tile moves, otherwise the last `rest` fitted into the
 * present window. The click that follows a drag also reaches `open`, which asks `wasDragged` and
 * ignores it.
 */
import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useBottomEdge, useSplitChats, useWindowSize } from '@/lib/layout'
import { useStore } from '@/lib/store'
import { router } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { showFilm } from './film'
import css from './NoteTile.module.css'
import { playback } from './playing'
import { inside, restAt, SIDE } from './tile-place'

type Point = { x: number; y: number }

/**
 * In pixels along either axis; a smaller movement is still a press.
 */
const DRAG_FROM = 3

/** Follows the finger, and comes to rest at one of the sides. */
function useDrag() {
  const room = { ...useWindowSize(), bottom: useBottomEdge() }
  const [rest, setRest] = useState<ReturnType<typeof restAt>>()
  const [drag, setDrag] = useState<Point>()
  // Where pointer and tile were at the press. Null means that no press is being followed, and
  // moves are ignored.
  const from = useRef<{ pointer: Point; tile: Point } | null>(null)
  /** Where it is dragged to, also before that is drawn. */
  const at = useRef<Point>(undefined)
  // Wherever it was left, a smaller window has it inside.
  const place = drag ?? inside(rest, room)
  // Leaves `at` as it is, because the click comes after the pointer is lifted and still has to see
  // that there was a drag. The next press clears it. A cancelled drag sets no new rest, so the
  // tile goes back to where it was.
  const end = (lifted: boolean) => {
    from.current = null
    if (at.current && lifted) setRest(restAt(at.current, room))
    setDrag(undefined)
  }
  const handlers = {
    onPointerDown({ button, currentTarget, pointerId, clientX: x, clientY: y }: PointerEvent) {
      at.current = undefined
      if (button !== 0) return
      // A quick hand has left it by its first move.
      currentTarget.setPointerCapture(pointerId)
      // Each move is measured from here and not from the last one, so nothing adds up. With the
      // pointer at 100, 100 and the tile at 20, 300, a move to 110, 95 puts the tile at 30, 295.
      from.current = { pointer: { x, y }, tile: place }
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      if (!from.current) return
      const { pointer, tile } = from.current
      const by = { x: clientX - pointer.x, y: clientY - pointer.y }
      // Counts only until the drag has begun: after that, the tile also follows back to within
      // these pixels.
      if (!at.current && Math.max(Math.abs(by.x), Math.abs(by.y)) <= DRAG_FROM) return
      at.current = { x: tile.x + by.x, y: tile.y + by.y }
      setDrag(at.current)
    },
    onPointerUp: () => end(true),
    onPointerCancel: () => end(false),
  }
  return { place, held: drag !== undefined, handlers, wasDragged: () => at.current !== undefined }
}

/** The playing note, above all screens; a press leads back to its chat. */
export function NoteTile() {
  const { chat } = useI18n().text
  const film = useRef<HTMLDivElement>(null)
  const split = useSplitChats()
  const { place, held, handlers, wasDragged } = useDrag()
  const rests = useStore(playback, ({ playing, loading }) => !playing && !loading)
  // Claims the film for as long as the tile is mounted; what `showFilm` returns is the cleanup.
  useLayoutEffect(() => showFilm('tile', film.current!), [])

  const open = () => {
    // Read at the press, since the component itself follows only whether it rests. The note may
    // have ended by then.
    const { current } = playback.get()
    if (wasDragged() || !current) return
    haptics.select()
    const { conversationId: id, where: topic } = current
    // The split layout takes the chat as parameters of its tab; otherwise the chat is a screen of
    // its own.
    if (split) router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id, openTopic: topic } })
    else router.push({ pathname: '/chat/[id]', params: { id, topic } })
  }
  return (
    <Pressable
      className={css.tile}
      style={{ width: SIDE, height: SIDE, translate: `${place.x}px ${place.y}px` }}
      data-held={held || undefined}
      accessibilityLabel={chat.videoNote}
      onPress={open}
      {...handlers}
    >
      <div ref={film} className={css.film} />
      {rests && (
        <span className={css.veil}>
          <Icon name="play" size={26} />
        </span>
      )}
    </Pressable>
  )
}
