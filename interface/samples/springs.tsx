import { animate } from 'motion'
import { useEffect, useRef } from 'react'
import css from './panel.module.css'

export const title = 'A spring that a script moves, frame by frame'

export default function Springs() {
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const { style } = box.current!
    const spring = animate(0, 240, {
      type: 'spring',
      stiffness: 40,
      repeat: Number.POSITIVE_INFINITY,
      repeatType: 'mirror',
      onUpdate: way => {
        style.translate = `${way}px`
      },
    })
    return () => spring.stop()
  }, [])
  return (
    <div className={css.column}>
      <div
        ref={box}
        data-spring
        style={{ width: 48, height: 48, borderRadius: 14, background: 'var(--brand)' }}
      />
    </div>
  )
}
