/*
 * Puts the orbit picker into a titled list group, shows the orbit its caller holds and hands only
 * real changes back through `choose`.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { ListGroup } from '@/ui/kit/ListGroup'
import { OrbitPicker } from '@/ui/orbits/OrbitPicker'
import type { OrbitOf } from './useOrbit'

/** What circles its picture, for all to see. */
export function Orbits({ isChannel, orbit, choose }: OrbitOf & { isChannel: boolean }) {
  const { about, profile } = useI18n().text
  return (
    <ListGroup header={profile.orbit} footer={isChannel ? about.orbitCopyChannel : about.orbitCopyGroup}>
      <OrbitPicker
        value={orbit}
        onChange={next => {
          // Picking the orbit already shown ends here, with neither haptics nor another request.
          if (next === orbit) return
          haptics.tap()
          choose(next)
        }}
        label={profile.orbit}
        noneLabel={profile.orbitNone}
      />
    </ListGroup>
  )
}
