import type { CSSProperties } from 'react'
import { haptics } from '@/lib/haptics'
import css from './StepSlider.module.css'

type Props = {
  /** As they stand from start to end. */
  steps: readonly number[]
  value: number
  onChange: (value: number) => void
  label: string
  /** What is read aloud of a step. */
  describe: (value: number) => string
}

/** A slider that knows only these steps. */
export function StepSlider({ steps, value, onChange, label, describe }: Props) {
  const last = Math.max(1, steps.length - 1)
  const at = Math.max(0, steps.indexOf(value))
  function report(input: HTMLInputElement) {
    const next = steps[input.valueAsNumber]
    if (next === undefined || next === value) return
    haptics.select()
    onChange(next)
  }
  return (
    <div className={css.slider} style={{ '--at': at / last } as CSSProperties}>
      <span className={css.track} data-contrast="share" />
      {steps.map((step, i) => (
        <span
          key={step}
          className={`${css.tick} ${i <= at ? css.passed : ''}`}
          style={{ '--at': i / last } as CSSProperties}
        />
      ))}
      <input
        type="range"
        className={css.input}
        min={0}
        max={last}
        value={at}
        aria-label={label}
        aria-valuetext={describe(value)}
        onChange={event => report(event.currentTarget)}
        // Where the value is none of the steps, a press on the first one changes nothing that the browser knows of.
        onPointerUp={event => report(event.currentTarget)}
      />
    </div>
  )
}
