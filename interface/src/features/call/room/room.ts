import type { Room, RoomEvent } from 'livekit-client'
import { createContext, useContext, useEffect, useReducer } from 'react'

export const RoomContext = createContext<Room | null>(null)

/** The room of the call around it once it is connected. */
export const useCallRoom = () => useContext(RoomContext)

/** Draws the view again on each of these events. */
export function useRoomEvents(events: readonly RoomEvent[]): Room | null {
  const room = useCallRoom()
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (!room) return
    const hear = redraw as never
    for (const event of events) room.on(event, hear)
    // What happened before this view listened.
    redraw()
    return () => {
      for (const event of events) room.off(event, hear)
    }
  }, [room, events])
  return room
}
