import { useEffect, useEffectEvent, useLayoutEffect, useReducer, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { latinDigits } from '@/lib/text/digits'
import { later } from '@/lib/timers'

/** Takes digits and Backspace wherever the focus is. */
function usePasscodeKeys(active: boolean, type: (digit: string) => void, erase: () => void) {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    const digit = latinDigits(event.key)
    if (/^\d$/.test(digit)) type(digit)
    else if (event.key === 'Backspace') erase()
    else return
    event.preventDefault()
  })
  // Somebody types as soon as they see the dots: on a busy computer an effect would come too late.
  useLayoutEffect(() => {
    if (!active) return
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [active])
}

type Entry = {
  total: number
  /** Whether digits are taken at all. */
  open: boolean
  /** Gets the complete code and answers whether it was right; the dots stay until then. */
  submit: (code: string) => boolean | Promise<boolean>
  onDigit?: () => void
}

/** A code on its way in, by the pad and by keyboard alike. */
export function useCodeEntry({ total, open, submit, onDigit }: Entry) {
  const [code, setCode] = useState('')
  const [busy, setBusy] = useState(false)
  /** How often a code was wrong: views shake at every change. */
  const [misses, countMiss] = useReducer((count: number) => count + 1, 0)
  const ready = open && !busy

  async function type(digit: string) {
    if (!ready || code.length >= total) return
    onDigit?.()
    const next = code + digit
    setCode(next)
    if (next.length < total) return
    setBusy(true)
    if (!(await submit(next))) {
      haptics.tap()
      countMiss()
    }
    setCode('')
    setBusy(false)
  }
  const erase = () => {
    if (ready) setCode(code.slice(0, -1))
  }
  usePasscodeKeys(ready, type, erase)
  return { filled: code.length, ready, misses, type, erase, clear: () => setCode('') }
}

/** How long no code is taken, counted down; nothing once it is over. `until` is a time of `performance.now()`. */
export function useWaitText(until: number): string | null {
  const { text, fill } = useI18n()
  const [ticks, tick] = useReducer((count: number) => count + 1, 0)
  const left = until - performance.now()
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tick sets the next one.
  useEffect(() => {
    const rest = until - performance.now()
    if (rest > 0) return later(rest % 1000 || 1000, tick)
  }, [until, ticks])
  if (left <= 0) return null
  const { wait, waitSeconds, waitMinutes } = text.passcode
  const seconds = Math.ceil(left / 1000)
  const time =
    seconds < 60 ? fill(waitSeconds, { n: seconds }) : fill(waitMinutes, { n: Math.ceil(seconds / 60) })
  return fill(wait, { time })
}
