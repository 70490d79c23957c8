/** On the shared star map: from -1 to 1 both ways, (0, 0) in its middle, `y` growing downwards. */
export type SkyPoint = { x: number; y: number }

export type SkyStar = SkyPoint & {
  /** The Velmo ID of whoever has lit it. */
  handle: string
  /** The day of their sign-up, as "2026-01-31". */
  joined: string
  /** How much they write, from 0 to 1. */
  activity: number
}

export type SkyMap = {
  stars: readonly SkyStar[]
  /** Null: one has no star. */
  mine: SkyPoint | null
}

export interface SkyApi {
  loadSky: () => Promise<SkyMap>
  /** Or moves it. Refused with `SK001` or `SK002` where the spot isn't free, and with `SK003` after too many moves. */
  lightStar: (spot: SkyPoint) => Promise<void>
  removeStar: () => Promise<void>
  /** Null: nobody knows. It never fails. */
  hasMyStar: () => Promise<boolean | null>
}
