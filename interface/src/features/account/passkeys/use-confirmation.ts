/*
 * Remembers for a limited time that the password was verified, and drives the prompt that asks for
 * it. A caller first asks `confirmed()`, does its work if that is true, and calls `spend()` once
 * the work has succeeded.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { later } from '@/lib/timers'
import { verifyPassword } from '@/providers/auth/credentials'

/**
 * Five minutes, counted from the moment the password was accepted.
 */
const PASSWORD_FRESH_MS = 300_000

/** The access code, asked for before a passkey is made. It counts for some minutes and for one passkey. */
export function useConfirmation() {
  const { reauth } = useI18n().text
  const [freshUntil, setFreshUntil] = useState(0)
  const [prompt, setPrompt] = useState({ visible: false, busy: false, error: '' })
  // Sets the state back to 0 when time runs out, so that `isFresh` changes on screen without a
  // press. At 0 there is no timer to set.
  useEffect(
    () => (freshUntil ? later(freshUntil - Date.now(), () => setFreshUntil(0)) : undefined),
    [freshUntil],
  )

  const refusals = { wrong: reauth.wrong, limited: reauth.tooMany }
  async function check(password: string) {
    setPrompt(now => ({ ...now, busy: true, error: '' }))
    try {
      const { verdict } = await verifyPassword(password)
      if (verdict !== 'ok') return setPrompt(now => ({ ...now, busy: false, error: refusals[verdict] }))
      setFreshUntil(Date.now() + PASSWORD_FRESH_MS)
      setPrompt({ visible: false, busy: false, error: '' })
    } catch {
      // The updater keeps `visible` as it is by now, so a failure that arrives after the prompt
      // was closed doesn't open it again.
      setPrompt(now => ({ ...now, busy: false, error: reauth.failed }))
    }
  }
  return {
    isFresh: freshUntil > 0,
    /** False: the person is asked now, and presses once more afterwards. */
    confirmed() {
      // Compared with the clock and not with `isFresh`, so a timer that fires late can't stretch
      // the time.
      if (freshUntil > Date.now()) return true
      setPrompt(now => ({ ...now, visible: true, error: '' }))
      return false
    },
    spend: () => setFreshUntil(0),
    prompt: {
      ...prompt,
      copy: reauth.passkeyCopy,
      onSubmit: (password: string) => void check(password),
      onClose: () => setPrompt(now => ({ ...now, visible: false })),
    },
  }
}
