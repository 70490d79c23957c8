import type { CSSProperties } from 'react'

/** Endless motion is left to the page: it costs no script while it runs. */
export const CSS_LOOPS = true

/** What a thing looks like at each stop of its loop. Lengths may be custom properties of the element. */
export type LoopFrames = Record<string, { opacity?: number; transform?: string }>

const names = new Map<string, string>()

function keyframesFor(frames: LoopFrames): string {
  const stops = Object.entries(frames).map(([stop, { opacity, transform }]) => {
    const fade = opacity === undefined ? '' : `opacity: ${opacity};`
    return `${stop} { ${fade} ${transform ? `transform: ${transform};` : ''} }`
  })
  const rule = stops.join(' ')
  const known = names.get(rule)
  if (known) return known
  const name = `velmo-loop-${names.size}`
  names.set(rule, name)
  const sheet = document.createElement('style')
  sheet.textContent = `@keyframes ${name} { ${rule} }`
  document.head.append(sheet)
  return name
}

const styles = new Map<string, CSSProperties>()

/** A style that runs `frames` without end; none without frames. Equal loops share one rule and one style. */
export function useCssLoop(
  frames: LoopFrames | null,
  durationMs: number,
  easing = 'linear',
): CSSProperties | undefined {
  if (!frames) return undefined
  const name = keyframesFor(frames)
  const duration = `${Math.round(durationMs)}ms`
  const key = `${name} ${duration} ${easing}`
  const known = styles.get(key)
  if (known) return known
  const style: CSSProperties = {
    animationName: name,
    animationDuration: duration,
    animationTimingFunction: easing,
    animationIterationCount: 'infinite',
  }
  styles.set(key, style)
  return style
}

/** A fraction of a loop as the name of its stop. */
export const pct = (fraction: number) => `${Math.round(1000 * Math.min(Math.max(fraction, 0), 1)) / 10}%`

/**
 * React listens for every turn of every endless loop, and the page would wake for each snowflake. For every
 * element that views are mounted in, before React gets it.
 */
export function hearNoLoops(mount: HTMLElement) {
  const listen = mount.addEventListener
  mount.addEventListener = (...listener: Parameters<typeof listen>) => {
    if (listener[0] !== 'animationiteration') listen.apply(mount, listener)
  }
}
