import { config } from '@/lib/config'
import type { LatLng } from '@/lib/location'

export const TILE_BASE = config.tilesUrl
export const MAP_ZOOM = 16

const TILE = 256
/** Drawn at half their size, tiles are sharp on every screen. */
const SHOWN = TILE / 2

export type MapTile = { key: string; url: string; left: number; top: number; size: number }

/** Where a place lies on the flat world map of this zoom, in its pixels. */
function worldPoint({ lat, lng }: LatLng, zoom: number) {
  const world = TILE * 2 ** zoom
  const sine = Math.sin((lat * Math.PI) / 180)
  return {
    x: ((lng + 180) / 360) * world,
    y: (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * world,
  }
}

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i)

/** The pictures that cover a view of this size with the place in its middle. */
export function mapTiles(place: LatLng, width: number, height: number, zoom = MAP_ZOOM): MapTile[] {
  const count = 2 ** zoom
  const { x, y } = worldPoint(place, zoom)
  const [left, top] = [x - width, y - height]
  const tilesFrom = (start: number, length: number) =>
    range(Math.floor(start / TILE), Math.floor((start + 2 * length) / TILE))
  const columns = tilesFrom(left, width)
  const rows = tilesFrom(top, height).filter(row => row >= 0 && row < count)
  return rows.flatMap(row =>
    columns.map(column => ({
      key: `${zoom}/${column}/${row}`,
      // The map goes on east and west of its edges.
      url: `${TILE_BASE}/${zoom}/${((column % count) + count) % count}/${row}.png`,
      left: (TILE * column - left) / 2,
      top: (TILE * row - top) / 2,
      size: SHOWN,
    })),
  )
}

/** The same place in outside map services. */
export function mapLinks(place: LatLng) {
  const [yandex, twoGis, google, apple, osm] = config.mapHosts
  const [lat, lng] = [place.lat.toFixed(6), place.lng.toFixed(6)]
  return {
    yandex: `https://${yandex}/maps/?pt=${lng},${lat}&z=17&l=map`,
    twoGis: `https://${twoGis}/geo/${lng},${lat}`,
    google: `https://${google}/maps/search/?api=1&query=${lat},${lng}`,
    apple: `https://${apple}/?ll=${lat},${lng}&q=${lat},${lng}`,
    osm: `https://${osm}/?mlat=${lat}&mlon=${lng}#map=17/${lat}/${lng}`,
  }
}
