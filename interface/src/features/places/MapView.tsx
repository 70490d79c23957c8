/*
 * Lays map tiles into a box of the given size, with a pin and the credit above them. `useSeen`
 * watches the box and turns true at its first sight; only then are the tiles worked out and
 * requested. They stay when the box scrolls away again, as `seen` never turns back.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from 'react'
import type { LatLng } from '@/lib/location'
import { mapTiles } from '@/lib/map'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import css from './places.module.css'

/** Once it has been in view. */
function useSeen() {
  const box = useRef<HTMLDivElement>(null)
  const [seen, see] = useState(false)
  useEffect(() => {
    const watch = new IntersectionObserver(entries => {
      // The observer also reports once right after it starts, even for a box out of view, so the
      // call alone proves nothing.
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      see(true)
      watch.disconnect()
    })
    // The box is drawn whether seen or not, so the ref is filled by the time this effect runs.
    watch.observe(box.current!)
    return () => watch.disconnect()
  }, [])
  return { box, seen }
}

/** The plain ground shows in its place. */
const hide = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) => {
  // Set on the element itself, so one failed tile disappears without a redraw and the others stay.
  currentTarget.style.visibility = 'hidden'
}

type Props = { place: LatLng; width: number; height: number }

/** A small map with a pin. It asks for nothing before somebody sees it. */
export function MapView({ place, width, height }: Props) {
  const { box, seen } = useSeen()
  return (
    <div ref={box} className={css.map} style={{ width, height }}>
      {seen &&
        mapTiles(place, width, height).map(({ key, url, left, top, size }) => (
          <Picture
            key={key}
            className={css.tile}
            src={url}
            width={size}
            height={size}
            style={{ left, top }}
            referrerPolicy="no-referrer"
            onError={hide}
          />
        ))}
      <span className={css.pin}>
        <Icon name="location" size={36} />
      </span>
      <span className={css.credit}>© OpenStreetMap</span>
    </div>
  )
}
