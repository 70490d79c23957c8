/*
 * Turns a raw socket message into a Frame, whether it came as a JSON array or in the binary
 * layout, so callers handle one shape. What can't be parsed throws.
 */
import type { RawData } from 'ws'
import type { Row } from './database'

export type Frame = { join: string | null; ref: string | null; topic: string; event: string; payload: Row }

/** A frame of the client library: JSON, or for broadcasts a small head with the lengths of its five texts. */
export function readFrame(data: RawData, binary: boolean): Frame {
  const bytes = Buffer.isBuffer(data)
    ? data
    : Buffer.concat([data].flat().map(part => Buffer.from(part as never)))
  if (!binary) {
    const [join, ref, topic, event, payload] = JSON.parse(bytes.toString())
    if (typeof topic !== 'string' || typeof event !== 'string') throw new Error('no frame')
    return { join, ref, topic, event, payload: payload ?? {} }
  }
  if (bytes[0] !== 3) throw new Error('no frame')
  // Byte 0 is the kind, bytes 1 to 5 are lengths and byte 6 goes unread. With lengths 1, 1, 4 the
  // topic is bytes 9 to 12.
  let at = 7
  const texts = [...bytes.subarray(1, 6)].map(length => {
    at += length
    return bytes.subarray(at - length, at).toString()
  })
  const [join = '', ref = '', topic = '', event = ''] = texts
  const payload = JSON.parse(bytes.subarray(at).toString())
  return { join, ref, topic, event: 'broadcast', payload: { type: 'broadcast', event, payload } }
}
