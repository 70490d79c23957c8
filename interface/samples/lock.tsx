/*
 * Drives the orbit, the dots and the keypad of the app lock from three pieces of state, with no
 * code to compare. The pad changes how many digits are filled, and two buttons play the wrong and
 * the right answer.
 */
import { useState } from 'react'
import { startCall } from '@/features/call/entry'
import { LockOrbit } from '@/features/lock/LockOrbit'
import { PasscodeDots, PasscodePad } from '@/features/lock/pad'
import { Pressable } from '@/ui/kit/Pressable'
import css from './panel.module.css'

export const title = 'The app lock'

const TOTAL = 4

export default function Lock() {
  // The pad's handlers keep this from 0 to TOTAL: a fifth digit leaves 4, and deleting at 0 leaves
  // 0.
  const [filled, setFilled] = useState(0)
  // A count and not a flag, so that a second miss in a row is again a new value for the orbit and
  // the dots.
  const [errors, setErrors] = useState(0)
  const [right, setRight] = useState(false)
  const miss = () => {
    setFilled(0)
    setErrors(errors + 1)
  }
  return (
    <div className={css.column}>
      <div className={css.row}>
        <Pressable onPress={miss}>Wrong code</Pressable>
        <Pressable onPress={() => setRight(!right)}>Right code</Pressable>
        <Pressable onPress={() => startCall('c-aigerim', false)}>Call</Pressable>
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
