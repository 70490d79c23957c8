import { type ComponentProps, type ComponentType, useEffect } from 'react'
import { isOrbit, type OrbitId } from '@/lib/orbits/ids'
import { createStore, useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { Avatar } from '@/ui/kit/Avatar'
import { AvatarVideo } from '@/ui/kit/AvatarVideo'
import css from './AvatarDecor.module.css'

type Props = Omit<ComponentProps<typeof Avatar>, 'children'> & {
  size: number
  /** Id of the orbit that is worn, if there is such an orbit. */
  decoration?: string | null
  /** Where the avatar's place may not grow: how large it is in an orbit. Otherwise the orbit stands around `size`. */
  worn?: number
  /** Plays over the picture. */
  video?: string | null
}

/** An avatar, in the orbit of whoever wears one. */
export function AvatarDecor({ decoration, size, worn, video, ...look }: Props) {
  const orbit = isOrbit(decoration) ? decoration : null
  const avatar = orbit && worn ? worn : size
  const ring = Math.round(1.3 * avatar)
  const slot = orbit && !worn ? ring : size
  return (
    <span className={css.slot} style={{ width: slot, height: slot }}>
      {orbit && <Ring id={orbit} size={ring} planet={Math.max(10, Math.round(0.2 * avatar))} />}
      <Avatar {...look} size={avatar}>
        {video && <AvatarVideo uri={video} />}
      </Avatar>
    </span>
  )
}

export type RingProps = { id: OrbitId; size: number; planet: number }

/** The first chat list is painted by then. */
const LATE_MS = 200

const view = createStore<ComponentType<RingProps> | null>(null)
let asked = false

function load() {
  if (asked) return
  asked = true
  later(LATE_MS, () =>
    import('./Orbit').then(
      ({ OrbitRing }) => view.set(OrbitRing),
      () => {
        // The next avatar tries again.
        asked = false
      },
    ),
  )
}

function Ring(props: RingProps) {
  const View = useStore(view)
  useEffect(load, [])
  return View && <View {...props} />
}
