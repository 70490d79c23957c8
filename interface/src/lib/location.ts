import { config } from '@/lib/config'

export type LatLng = { lat: number; lng: number }

const BASE = `📍 https://${config.webHost}/l/`
const DEGREES = /^(-?\d{1,2}\.\d{1,7}),(-?\d{1,3}\.\d{1,7})$/

/** The place that a message is, when it is nothing else. */
export function parseLocation(text?: string | null): LatLng | null {
  const body = text?.trim() ?? ''
  const degrees = body.startsWith(BASE) && DEGREES.exec(body.slice(BASE.length))
  if (!degrees) return null
  const [lat, lng] = [Number(degrees[1]), Number(degrees[2])]
  return Math.abs(lat) <= 85 && Math.abs(lng) <= 180 ? { lat, lng } : null
}
