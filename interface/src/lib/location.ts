import { config } from '@/lib/config'

export type LatLng = { lat: number; lng: number }

const BASE = `📍 https://${config.webHost}/l/`
const DEGREES = /^(-?\d{1,2}\.\d{1,7}),(-?\d{1,3}\.\d{1,7})$/

const degrees = (value: number) => value.toFixed(6)

/** A place travels as a text: who can't show a map gets a link. */
export const locationBody = ({ lat, lng }: LatLng) => `${BASE}${degrees(lat)},${degrees(lng)}`

/** The place that a message is, when it is nothing else. */
export function parseLocation(text?: string | null): LatLng | null {
  const body = text?.trim() ?? ''
  const found = body.startsWith(BASE) && DEGREES.exec(body.slice(BASE.length))
  if (!found) return null
  const [lat, lng] = [Number(found[1]), Number(found[2])]
  return Math.abs(lat) <= 85 && Math.abs(lng) <= 180 ? { lat, lng } : null
}
