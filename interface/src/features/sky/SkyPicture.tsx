/*
 * Draws other people's stars on a canvas and one's own as a separate element, and turns a click
 * into a sky point. Both layers map the same coordinates onto the box: -1 to 1 on each axis, with
 * 0, 0 in the middle. The canvas part is memoised, so picking a spot doesn't redraw it as long as
 * the stars array stays the same object.
 */
import { type MouseEvent, memo, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { SkyPoint, SkyStar } from '@/lib/messenger/areas/sky'
import css from './Sky.module.css'
import { SKY_ASPECT, spotAt } from './spots'

type Props = {
  /** Everybody's but one's own. */
  stars: readonly SkyStar[]
  mine: SkyPoint | null
  /** One's own is only picked and not yet lit. */
  faint: boolean
  onPick: (spot: SkyPoint) => void
}

/**
 * Percentages hold at any size of the picture: x 0.5 gives left 75%, y -1 gives top 0%.
 */
const placeOf = ({ x, y }: SkyPoint) => ({ left: `${(x + 1) * 50}%`, top: `${(y + 1) * 50}%` })

/** The whole sky; a press picks a spot in it. */
export function SkyPicture({ stars, mine, faint, onPick }: Props) {
  const { sky } = useI18n().text
  function pick({ currentTarget, clientX, clientY }: MouseEvent) {
    const box = currentTarget.getBoundingClientRect()
    onPick(spotAt(clientX - box.left, clientY - box.top, box))
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a spot has no name by which keys could reach it
    <div
      className={css.picture}
      data-contrast="colours"
      style={{ aspectRatio: SKY_ASPECT }}
      role="img"
      aria-label={sky.pickHint}
      onClick={pick}
    >
      <Stars stars={stars} />
      <span className={css.centre} />
      {mine && <span className={`${css.mine} ${faint ? css.faint : ''}`} style={placeOf(mine)} />}
    </div>
  )
}

function draw(canvas: HTMLCanvasElement, stars: readonly SkyStar[]) {
  const { clientWidth: width, clientHeight: height } = canvas
  const scale = window.devicePixelRatio
  // At a ratio of 2, 300 CSS pixels become 600 canvas pixels. Setting the size also clears the
  // canvas and resets its transform, so the scale below doesn't add up over redraws.
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d')!
  context.scale(scale, scale)
  context.fillStyle = '#e8eeff'
  for (const { x, y, activity } of stars) {
    // Activity 0 gives opacity 0.45 and radius 1; activity 1 gives opacity 1 and radius 3.
    context.globalAlpha = 0.45 + 0.55 * activity
    context.beginPath()
    context.arc(((x + 1) / 2) * width, ((y + 1) / 2) * height, 1 + 2 * activity, 0, 2 * Math.PI)
    context.fill()
  }
}

const Stars = memo(function Stars({ stars }: { stars: readonly SkyStar[] }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    // It tells the first size too.
    const watch = new ResizeObserver(() => draw(canvas.current!, stars))
    watch.observe(canvas.current!)
    return () => watch.disconnect()
  }, [stars])
  return <canvas ref={canvas} className={css.stars} />
})
