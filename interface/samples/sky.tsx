/*
 * Draws the star map twice: crowded, where a picked point becomes one's own, and empty and faint
 * with a fixed point.
 */
import { useState } from 'react'
import { SkyPicture } from '@/features/sky/SkyPicture'
import type { SkyPoint, SkyStar } from '@/lib/messenger/areas/sky'
import css from './panel.module.css'

export const title = 'The star map'

/**
 * The stars wind outwards by 2.4 radians each. The square root spreads them evenly over the disc,
 * with n = 750 at half the radius.
 */
const starOf = (_: unknown, n: number): SkyStar => ({
  x: Math.cos(n * 2.4) * Math.sqrt(n / 3000),
  y: Math.sin(n * 2.4) * Math.sqrt(n / 3000),
  handle: `${n}`,
  joined: '2026-01-31',
  activity: ((n * 7) % 50) / 50,
})
/**
 * Leaves out the innermost fifty, so the middle is empty up to a radius of about 0.13.
 */
const crowd = Array.from({ length: 3000 }, starOf).slice(50)

export default function Skies() {
  const [picked, pick] = useState<SkyPoint | null>(null)
  return (
    <div className={css.column}>
      <SkyPicture stars={crowd} mine={picked} faint={false} onPick={pick} />
      <SkyPicture stars={[]} mine={{ x: 0.5, y: -0.5 }} faint onPick={() => {}} />
    </div>
  )
}
