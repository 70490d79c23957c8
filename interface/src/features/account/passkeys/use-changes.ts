import { useCallback, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { type PasskeyStep, passkeyProblem } from '@/lib/passkeys/problems'
import { secondStepNeeded } from '@/providers/auth/second-step'
import { useFocusEffect, useStillHere } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'

type Change = {
  step: PasskeyStep
  /** What shows that it waits. */
  mark: string
  run: () => Promise<unknown>
}

/** Changes to one's passkeys. From whoever has an authenticator app they first want its code. */
export function useChanges() {
  const { common, passkeys } = useI18n().text
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const [isWaiting, setIsWaiting] = useState(false)
  // Read when the code has been checked: the person may have given up or left by then.
  const waiting = useRef<Change>(undefined)
  const wait = (change?: Change) => {
    waiting.current = change
    setIsWaiting(change !== undefined)
  }
  useEffect(
    () => () => {
      waiting.current = undefined
    },
    [],
  )
  // Known before the press: browsers open the system's dialog only shortly after it.
  const needsCode = useRef(false)
  const look = useCallback(() => {
    void secondStepNeeded().then(needed => {
      needsCode.current = needed
    })
    return undefined
  }, [])
  useFocusEffect(look)

  const carryOut = (change: Change) =>
    attempt(
      async () => {
        try {
          await change.run()
        } catch (error) {
          const problem = passkeyProblem(error, change.step)
          if (problem === 'needsCode') wait(change)
          else if (problem !== 'cancelled') throw new Error(passkeys.errors[problem])
        }
      },
      { title: common.error, mark: change.mark },
    )

  return {
    busy,
    /** Whether one waits for the code. */
    waiting: isWaiting,
    start(change: Change) {
      if (needsCode.current) wait(change)
      else void carryOut(change)
    },
    goOn() {
      needsCode.current = false
      const change = waiting.current
      wait()
      // Too long after the press no dialog would open: the person presses again.
      const tooLate =
        change?.step === 'create' && !(stillHere() && navigator.userActivation?.isActive !== false)
      if (change && !tooLate) void carryOut(change)
    },
    giveUp: () => wait(),
  }
}
