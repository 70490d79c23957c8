/*
 * Plays one effect at a time in a box over the chat. A call to `play` through the ref measures the
 * box, settles the starting point and stores a shot; its new key mounts a fresh `Playing`, which
 * draws the particles and hands all their motion to the browser at once. When the first animation
 * finishes, the shot is cleared, everything unmounts, and the function that `onPlaying` returned
 * runs. A wish for less motion refuses new effects and clears a running one.
 */
import {
  type CSSProperties,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { effectMs } from '@/lib/messenger/effects'
import { reduceMotion, useReduceMotion } from '@/theme/motion'
import {
  BeamShape,
  BillShape,
  DotShape,
  FlakeShape,
  FrameShape,
  HeartShape,
  RibbonShape,
  VeilShape,
} from './art/shapes'
import { VelmiFly } from './art/Velmi'
import css from './EffectLayer.module.css'
import { CAPTION, framesOf, SHAKE, SHAKE_MS } from './frames'
import type { EffectParticle, Shape } from './particles/particle'
import { particlesFor } from './particles/particles'

/** In the window. */
export type Point = { x: number; y: number }

export type EffectLayerHandle = {
  /** `calm`: the person wants no motion. `unready`: nobody can see the layer now. */
  play: (effect: string, from?: Point, caption?: string) => 'played' | 'calm' | 'unready'
}

/**
 * Here `x` and `y` count from the layer's corner, no longer from the window's. The size is the one
 * measured at the start, so a later resize does not move the particles.
 */
type Shot = Point & { effect: string; key: number; w: number; h: number; caption?: string }

type Props = {
  ref?: Ref<EffectLayerHandle>
  /** What an earthquake shakes. */
  shaken: RefObject<HTMLElement | null>
  /** The answer runs when the last one has ended. */
  onPlaying?: () => () => void
}

const clamp = (value: number, from: number, to: number) => Math.min(Math.max(value, from), to)

/** Effects play here, one at a time, over what fills the same box. Whatever lies under it can be used meanwhile. */
export function EffectLayer({ ref, shaken, onPlaying }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const played = useRef(0)
  const [shot, setShot] = useState<Shot | null>(null)
  const calm = useReduceMotion()
  useEffect(() => {
    if (calm) setShot(null)
  }, [calm])
  const playing = shot !== null
  // Runs when playing starts or stops, so a shot that replaces another does not call `onPlaying`
  // again. A new `onPlaying` does run it again, so owners should pass a stable one.
  useEffect(() => (playing ? onPlaying?.() : undefined), [playing, onPlaying])
  useImperativeHandle(ref, () => ({
    play(effect, from, caption) {
      if (reduceMotion.get()) return 'calm'
      const { left, top, width: w, height: h } = box.current!.getBoundingClientRect()
      if (!w || !h) return 'unready'
      // One sum tests both: NaN or an infinity in either makes it not finite.
      const given = from && Number.isFinite(from.x + from.y)
      played.current += 1
      // A given point is kept off the edges: with the layer's left at 100, a window x of 110 gives
      // 10, which becomes 24. Without a point the effect starts in the middle, at 72% of the
      // height.
      setShot({
        effect,
        key: played.current,
        x: given ? clamp(from.x - left, 24, w - 24) : w / 2,
        y: given ? clamp(from.y - top, 60, h - 24) : 0.72 * h,
        w,
        h,
        caption,
      })
      return 'played'
    },
  }))
  return (
    <div ref={box} className={css.layer}>
      {shot && <Playing key={shot.key} shot={shot} shaken={shaken} onEnd={() => setShot(null)} />}
    </div>
  )
}

type PlayingProps = { shot: Shot; shaken: Props['shaken']; onEnd: () => void }

function Playing({ shot, shaken, onEnd }: PlayingProps) {
  const { effect, caption, key } = shot
  // Made once for each mount. A new array on a later render would make the effect below cancel its
  // animations and start over.
  const [particles] = useState(() => particlesFor(effect, shot, key))
  const box = useRef<HTMLDivElement>(null)
  const pill = useRef<HTMLDivElement>(null)
  const end = useRef(onEnd)

  // From here on the browser moves it all by itself.
  useLayoutEffect(() => {
    const timing = { duration: effectMs(effect), fill: 'both' } as const
    // `Particle` renders exactly one element, so child `i` belongs to particle `i`. An extra
    // sibling in this box would break that.
    const elements = box.current!.children
    const motions = particles.map((particle, i) => elements[i]!.animate(framesOf(particle), timing))
    for (const [i, { at, wave }] of particles.entries()) {
      if (!wave) continue
      const arm = elements[i]!.querySelector('[data-arm]')!
      arm.animate({ rotate: wave.map(angle => `${angle}deg`), offset: [...at] }, timing)
    }
    if (pill.current) motions.push(pill.current.animate(CAPTION, timing))
    // All end at once. An animation of its own for that would wake the page for every picture.
    const [first] = motions
    if (first) first.onfinish = () => end.current()
    // The shake lasts `SHAKE_MS`, whatever the length of the effect itself.
    const shake = effect === 'quake' ? shaken.current?.animate(SHAKE, SHAKE_MS) : undefined
    return () => {
      // It would end the effect that has taken its place.
      first?.cancel()
      shake?.cancel()
    }
  }, [effect, particles, shaken])

  return (
    <>
      <div ref={box} aria-hidden>
        {particles.map((particle, i) => (
          <Particle key={i} {...particle} />
        ))}
      </div>
      {caption && (
        <div ref={pill} className={css.caption}>
          {caption}
        </div>
      )}
    </>
  )
}

type Drawn = EffectParticle & { color: string; w: number; h: number }

const SHAPES: Record<Shape, (particle: Drawn) => React.ReactNode> = {
  velmi: ({ size }) => <VelmiFly size={size} mood="wave" wave={0} />,
  'velmi-laser': ({ size }) => <VelmiFly size={size} mood="laser" />,
  heart: HeartShape,
  flake: ({ size }) => <FlakeShape size={size} star={false} />,
  star: ({ size }) => <FlakeShape size={size} star />,
  bill: ({ w, h }) => <BillShape width={w} height={h} />,
  ribbon: ({ w, h, color, color2 = color, curve = 0 }) => (
    <RibbonShape width={w} height={h} color={color} color2={color2} phase={curve} />
  ),
  veil: VeilShape,
  beam: BeamShape,
  frame: FrameShape,
  dot: ({ size, color }) => <DotShape size={size} color={color} ring={false} />,
  ring: ({ size, color }) => <DotShape size={size} color={color} ring />,
}

function boxOf({ glyph, shape, size, w = size, h = size, x, y }: EffectParticle): CSSProperties {
  if (shape) return { left: x - w / 2, top: y - h / 2, width: w, height: h }
  const corner = { left: x - size / 2, top: y - size / 2 }
  if (!glyph) return { ...corner, width: 0.6 * size, height: size }
  // A glyph of size 20 at x 100 gets a box from 86 to 114, with the point still in its middle.
  const side = 1.4 * size
  return { left: x - side / 2, top: y - side / 2, width: side, height: side, fontSize: size }
}

function Particle(particle: EffectParticle) {
  const { glyph, shape, size, w = size, h = size, color } = particle
  const drawn = shape && SHAPES[shape]({ ...particle, w, h, color: color ?? '#fff' })
  const kind = shape ? '' : glyph ? css.glyph : css.strip
  // A glyph takes the colour as text, a strip as background; a shape paints itself, and spreading
  // `false` adds nothing.
  const paint = !shape && { [glyph ? 'color' : 'background']: color }
  return (
    <div className={`${css.particle} ${kind}`} style={{ ...boxOf(particle), ...paint }}>
      {drawn ?? glyph}
    </div>
  )
}
