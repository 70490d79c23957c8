import { cards, dropHeld, frontOf, holdFront } from './cards'
import { router } from './router'
import { lookOf } from './routes'

/** How near the edge a finger has to start. */
const EDGE = { x: 28, y: 64 }
/** The part of the way after which letting go means going back, and the speed that means it sooner. */
const ENOUGH = 0.35
const FLICK_PX_PER_MS = 0.5

/** A finger from the left edge pulls the front screen away, one from the top edge a screen that rose. */
export const watchBackSwipes = () => addEventListener('touchstart', start, { passive: true })

function start(event: TouchEvent) {
  const [finger] = event.touches
  const front = frontOf(cards.get())
  const element = (event.target as Element).closest<HTMLElement>('[data-phase]')
  if (!finger || event.touches.length > 1 || !front || !element) return
  const { transition, backSwipe = true } = lookOf(front.screen.route)
  const axis = transition === 'rise' ? 'y' : 'x'
  const box = element.getBoundingClientRect()
  const from = axis === 'x' ? finger.clientX - box.left : finger.clientY - box.top
  if (!backSwipe || from > EDGE[axis]) return

  const startedAt = event.timeStamp
  const touch = new AbortController()
  let way = 0
  let held = false

  const move = (event: TouchEvent) => {
    const now = event.touches[0]!
    const x = now.clientX - finger.clientX
    const y = now.clientY - finger.clientY
    const [along, across] = axis === 'x' ? [x, y] : [y, x]
    if (!held && (along <= Math.abs(across) || !holdFront())) return touch.abort()
    held = true
    event.preventDefault()
    way = Math.max(0, along)
    element.style.translate = axis === 'x' ? `${way}px` : `0 ${way}px`
  }
  const end = (event: TouchEvent) => {
    touch.abort()
    if (!held) return
    const size = axis === 'x' ? box.width : box.height
    const speed = way / (event.timeStamp - startedAt)
    const enough = way > size * ENOUGH || (speed > FLICK_PX_PER_MS && way > EDGE.x)
    if (event.type === 'touchend' && enough) router.back()
    if (frontOf(cards.get())?.phase !== 'held') return
    // Too short a pull, or the screen asks before it goes.
    element.animate({ translate: [element.style.translate, '0'] }, 200).onfinish = dropHeld
    element.style.translate = ''
  }
  const { signal } = touch
  element.addEventListener('touchmove', move, { passive: false, signal })
  element.addEventListener('touchend', end, { signal })
  element.addEventListener('touchcancel', end, { signal })
}
