/*
 * Loads the map of stars together with the user's own, and lights or removes that one. The user's
 * star comes as a list of rows, of which the first counts.
 */
import type { SkyApi, SkyPoint, SkyStar } from '@/lib/messenger/areas/sky'
import { answerOf } from './core/answer'
import type { Remote } from './core/remote'

export const sky = ({ db }: Remote) =>
  ({
    async loadSky() {
      const [stars, [mine]] = await Promise.all([
        answerOf<SkyStar[] | null>(db.rpc('star_map')),
        answerOf<SkyPoint[] | null>(db.rpc('my_star')),
      ])
      return { stars, mine: mine ?? null }
    },
    async lightStar({ x, y }) {
      await answerOf(db.rpc('set_my_star', { p_x: x, p_y: y }))
    },
    async removeStar() {
      await answerOf(db.rpc('remove_my_star'))
    },
    // A failure gives null, so false is said only when the backend answered with no star.
    hasMyStar: () =>
      answerOf<SkyPoint[] | null>(db.rpc('my_star')).then(
        rows => rows.length > 0,
        () => null,
      ),
  }) satisfies SkyApi
