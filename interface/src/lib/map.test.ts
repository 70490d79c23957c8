/*
 * Checks that a place survives the trip through message text, that the tiles around it leave no
 * gap, and that each map service gets latitude and longitude in its own order.
 */
import { expect, it } from 'vitest'
import { locationBody, parseLocation } from './location'
import { mapLinks, mapTiles } from './map'

it('writes a place as the text that it reads back', () => {
  const place = { lat: -55.75, lng: 37.6166667 }
  expect(parseLocation(locationBody(place))).toEqual({ lat: -55.75, lng: 37.616667 })
})

it('covers the view around the place, without gaps, also where the map ends', () => {
  const tiles = mapTiles({ lat: 0, lng: 0 }, 300, 100)
  expect(tiles[0]).toEqual({
    key: '16/32766/32767',
    url: '/tiles/16/32766/32767.png',
    left: -106,
    top: -78,
    size: 128,
  })
  expect(tiles.map(({ left, top }) => `${left},${top}`).join(' ')).toBe(
    '-106,-78 22,-78 150,-78 278,-78 -106,50 22,50 150,50 278,50',
  )
  // Near 180° the view spans columns 65535 and 65536: the url wraps the second to 0, while its key
  // stays unwrapped.
  const [west, east] = mapTiles({ lat: 0.001, lng: 179.9999 }, 100, 10)
  expect([west!.url, east!.url].map(url => url.split('/').at(-2))).toEqual(['65535', '0'])
  expect(east!.key).toBe('16/65536/32767')
  // At zoom 0 this height asks for rows -16 to 16, of which only row 0 exists.
  expect(mapTiles({ lat: 0, lng: 0 }, 100, 4000, 0).map(({ key }) => key)).toEqual(['0/0/0'])
})

it('names each service its coordinates in the order that it reads', () => {
  const links = mapLinks({ lat: 43.25, lng: 76.9 })
  expect([links.yandex, links.twoGis].every(link => link.includes('76.900000,43.250000'))).toBe(true)
  expect([links.google, links.apple].every(link => link.includes('43.250000,76.900000'))).toBe(true)
  expect(links.osm).toMatch('/?mlat=43.250000&mlon=76.900000#map=17/43.250000/76.900000')
})
