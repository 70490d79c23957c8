import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { TabStop } from '@/ui/kit/TabStop'
import css from './gifs.module.css'

/** Left and right of the pictures. */
const SIDES = 28
/** Smaller moves draw nothing anew. */
const STEP = 48
const NEAR_END = 240

/** The part of a grid that can be seen. */
export type Sight = {
  /** Of the whole area; 0 until it is known. */
  width: number
  /** For pictures. */
  room: number
  from: number
  height: number
}

type Props = {
  height: number
  /** Another one begins at its top. */
  name: string
  /** Told whenever the end is near. */
  onEnd?: () => void
  children: (sight: Sight) => ReactNode
}

export function GifScroll({ height, name, onEnd, children }: Props) {
  const area = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(0)
  const [from, setFrom] = useState(0)
  useLayoutEffect(() => {
    const node = area.current!
    const measure = () => setWidth(node.clientWidth)
    const observer = new ResizeObserver(measure)
    measure()
    observer.observe(node)
    return () => observer.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `name`
  useLayoutEffect(() => {
    area.current!.scrollTop = 0
    setFrom(0)
  }, [name])
  const tellEnd = () => {
    const { scrollTop, scrollHeight } = area.current!
    if (width && scrollTop + height > scrollHeight - NEAR_END) onEnd?.()
  }
  // A page may leave room for the next one.
  useEffect(tellEnd)
  return (
    <TabStop
      ref={area}
      scrolls
      className={css.area}
      style={{ height }}
      onScroll={({ currentTarget: { scrollTop } }) => {
        if (Math.abs(scrollTop - from) > STEP) setFrom(scrollTop)
        tellEnd()
      }}
    >
      {children({ width, room: width - SIDES, from, height })}
    </TabStop>
  )
}
