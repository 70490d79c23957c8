import { useEffect, useState } from 'react'
import { LockOrbit } from '@/features/lock/LockOrbit'
import { PasscodeDots, PasscodePad } from '@/features/lock/pad'
import { holdCallOverLock } from '@/lib/lock/lock'
import { setActiveCall } from '@/providers/messenger/shown-call'
import { router, stack } from '@/router/router'
import { topOf } from '@/router/stack'
import { Pressable } from '@/ui/kit/Pressable'
import css from './panel.module.css'

export const title = 'The app lock'

const TOTAL = 4

/** In place of a call: its screen holds the lock open while it is in front. */
function useCall() {
  useEffect(() => {
    let release: (() => void) | null = null
    const look = () => {
      const shown = topOf(stack.get()).route === 'call/[id]'
      if (shown) release ??= holdCallOverLock()
      else {
        release?.()
        release = null
      }
    }
    return stack.subscribe(look)
  }, [])
  return () => {
    setActiveCall({
      conversationId: 'c-aigerim',
      title: 'Айгерим',
      video: false,
      joining: false,
      since: Date.now(),
    })
    router.push({ pathname: '/call/[id]', params: { id: 'c-aigerim' } })
  }
}

export default function Lock() {
  const [filled, setFilled] = useState(0)
  const [errors, setErrors] = useState(0)
  const [right, setRight] = useState(false)
  const call = useCall()
  const miss = () => {
    setFilled(0)
    setErrors(errors + 1)
  }
  return (
    <div className={css.column}>
      <div className={css.row}>
        <Pressable onPress={miss}>Wrong code</Pressable>
        <Pressable onPress={() => setRight(!right)}>Right code</Pressable>
        <Pressable onPress={call}>Call</Pressable>
      </div>
      <LockOrbit
        size={56}
        filled={right ? TOTAL : filled}
        total={TOTAL}
        errors={errors}
        mood={right ? 'success' : 'idle'}
      />
      <PasscodeDots total={TOTAL} filled={filled} shake={errors} />
      <PasscodePad
        onDigit={() => setFilled(Math.min(TOTAL, filled + 1))}
        onDelete={() => setFilled(Math.max(0, filled - 1))}
        disabled={right}
      />
    </div>
  )
}
