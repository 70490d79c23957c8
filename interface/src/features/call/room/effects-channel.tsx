/*
 * Sends and receives the effects of a call as small data messages in its media room. While there
 * is a room, the bridge gives its parent a send function and reports each effect that passes the
 * checks; it draws nothing itself. Incoming and outgoing effects have separate gates, which start
 * afresh with each room.
 */
import { type RemoteParticipant, RoomEvent } from 'livekit-client'
import { useEffect, useEffectEvent } from 'react'
import { validEffect } from '@/lib/messenger/effects'
import { isPlain } from '@/lib/messenger/untrusted'
import { useCallRoom } from './room'

// Effects that people in a call throw at each other: a tiny message to the whole room.

const FX_TOPIC = 'velmo-fx'
const FX_GAP_MS = 1500
const FX_MAX_BYTES = 64
const MOST_SENDERS = 64

export const encodeFx = (effect: string) => new TextEncoder().encode(JSON.stringify({ e: effect }))

/** Null: no effect, whatever else it may be. */
export function decodeFx(bytes: unknown): string | null {
  // The length is checked before anything is parsed, so a large message costs no decoding.
  if (!(bytes instanceof Uint8Array) || !bytes.length || bytes.length > FX_MAX_BYTES) return null
  // Only printable ASCII passes, as in {"e":"x"}, which is 9 bytes. An effect name with other
  // letters would be sent by `encodeFx` but dropped here.
  if (bytes.some(byte => byte < 32 || byte > 126)) return null
  try {
    const message: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return isPlain(message) ? validEffect(message.e) : null
  } catch {
    return null
  }
}

/** Lets each sender through once in a while. */
export function fxGate(gapMs = FX_GAP_MS) {
  const passed = new Map<string, number>()
  return (sender: string, now: number) => {
    const before = passed.get(sender)
    // After a pass at 1000, a try at 2400 is refused and one at 2500 passes. A refusal doesn't
    // move the stored time. If the clock was set back, the sender passes instead of being locked
    // out.
    if (before !== undefined && now >= before && now - before < gapMs) return false
    // Deleting first moves the sender to the end of the map's order, so the first key is the one
    // whose last pass is oldest. The 65th sender pushes that one out.
    passed.delete(sender)
    passed.set(sender, now)
    if (passed.size > MOST_SENDERS) passed.delete(passed.keys().next().value!)
    return true
  }
}

type Props = {
  /** Answers whether the effect was sent; null while there is no room. */
  onReady: (send: ((effect: string) => boolean) | null) => void
  onReceive: (effect: string, sender: string) => void
}

export function CallFxBridge({ onReady, onReceive }: Props) {
  const room = useCallRoom()
  const hand = useEffectEvent(onReady)
  const play = useEffectEvent(onReceive)
  useEffect(() => {
    if (!room) return hand(null)
    const [mayPlay, maySend] = [fxGate(), fxGate()]
    const hear = (bytes: Uint8Array, sender?: RemoteParticipant, _kind?: unknown, topic?: string) => {
      const effect = topic === FX_TOPIC && sender ? decodeFx(bytes) : null
      if (effect && mayPlay(sender!.identity, Date.now())) play(effect, sender!.name ?? '')
    }
    room.on(RoomEvent.DataReceived, hear)
    hand(effect => {
      if (!maySend('me', Date.now())) return false
      const message = room.localParticipant.publishData(encodeFx(effect), { topic: FX_TOPIC, reliable: true })
      message.catch(() => {})
      // True means only that the message was handed over; a failed delivery is swallowed.
      return true
    })
    return () => {
      room.off(RoomEvent.DataReceived, hear)
      // Takes the send function back, so the parent can't send into a room that was left.
      hand(null)
    }
  }, [room])
  return null
}
