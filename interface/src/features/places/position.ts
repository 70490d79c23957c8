import { isDesktopApp } from '@/lib/desktop/desktop'
import type { LatLng } from '@/lib/location'

/** `accuracy`: in metres, where the device tells it. */
export type Place = LatLng & { accuracy: number | null }

/** The desktop shell refuses every page the position. */
export const locationAvailable = () => !isDesktopApp() && Boolean(globalThis.navigator?.geolocation)

/** Asks the device where it is; `denied`: the person or the system doesn't allow it. */
export function currentPlace(): Promise<Place | 'denied'> {
  if (!locationAvailable()) return Promise.reject(new Error('no_location'))
  return new Promise((answer, fail) =>
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy } }) =>
        answer({ lat: latitude, lng: longitude, accuracy: accuracy ?? null }),
      error => (error.code === error.PERMISSION_DENIED ? answer('denied') : fail(new Error('no_fix'))),
      { enableHighAccuracy: true, timeout: 20_000, maximumAge: 30_000 },
    ),
  )
}
