/*
 * Joins a fixed set of stars with the one point that the person has lit. Lighting again replaces
 * the former point, and removing it leaves just the fixed stars.
 */
import type { SkyApi, SkyPoint, SkyStar } from '@/lib/messenger/areas/sky'

const others: readonly SkyStar[] = [
  { x: -0.42, y: -0.3, handle: 'alma', joined: '2025-03-14', activity: 0.9 },
  { x: 0.36, y: -0.52, handle: 'tulip', joined: '2025-08-02', activity: 0.55 },
  { x: 0.61, y: 0.33, handle: 'nomad', joined: '2026-01-20', activity: 0.25 },
  { x: -0.7, y: 0.48, handle: 'comet', joined: '2026-06-09', activity: 0.1 },
]

/** A small sky, for as long as the page lives. */
export function sky(): SkyApi {
  let mine: SkyPoint | null = null
  return {
    loadSky: async () => ({
      stars: mine ? [...others, { ...mine, handle: 'demo', joined: '2026-10-27', activity: 0.5 }] : others,
      mine,
    }),
    async lightStar({ x, y }) {
      // Takes the two coordinates alone, so later changes to the caller's object don't reach the
      // sky.
      mine = { x, y }
    },
    async removeStar() {
      mine = null
    },
    hasMyStar: async () => mine !== null,
  }
}
