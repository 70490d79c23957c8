import { copyText, onCopied } from './clipboard'
import { later } from './timers'

const CLEAR_DELAY_MS = 60_000
/** The secret's own copy comes as an event too. */
const COPY_GRACE_MS = 1500

type SecretGuard = {
  words: string
  /** This app put it on the clipboard. */
  own: boolean
  armedAt: number
  /** The person was elsewhere, and may have copied something there. */
  left: boolean
  /** Something else was copied in the page. */
  changed: boolean
}

let current: SecretGuard | null = null
let stop = () => {}

const plain = (text: string) => text.toLowerCase().split(/\s+/).filter(Boolean).join(' ')
const inFront = () => document.visibilityState === 'visible' && document.hasFocus()

async function mayRead(): Promise<boolean> {
  try {
    const name = 'clipboard-read' as PermissionName
    return (await navigator.permissions.query({ name })).state === 'granted'
  } catch {
    return false
  }
}

async function holdsSecret(words: string): Promise<boolean> {
  if (!(await mayRead())) return false
  return plain(await navigator.clipboard.readText()).includes(words)
}

/** Empties the clipboard only where that can't destroy what the person has copied since. */
async function check(guard: SecretGuard) {
  if (guard !== current) return
  if (!inFront()) {
    const comeBack = new AbortController()
    addEventListener('focus', () => void check(guard), { once: true, signal: comeBack.signal })
    const before = stop
    stop = () => {
      before()
      comeBack.abort()
    }
    return
  }
  const { words, own, left, changed } = guard
  stop()
  current = null
  const sure = own && !left
  if (!changed && (sure || (await holdsSecret(words).catch(() => false)))) await copyText('')
}

/** A minute later the clipboard no longer holds the secret. `own`: this app has put it there. */
export function forgetSecretLater(text: string, { own = true } = {}) {
  const words = plain(text)
  if (!words) return
  stop()
  const guard: SecretGuard = { words, own, armedAt: Date.now(), left: false, changed: false }
  current = guard
  const listening = new AbortController()
  const { signal } = listening
  const leave = () => {
    guard.left = true
  }
  const copied = () => {
    guard.changed ||= Date.now() - guard.armedAt > COPY_GRACE_MS
  }
  addEventListener('blur', leave, { signal })
  document.addEventListener('visibilitychange', () => document.hidden && leave(), { signal })
  const stopHearing = onCopied(copied)
  const callOff = later(CLEAR_DELAY_MS, () => void check(guard))
  stop = () => {
    listening.abort()
    stopHearing()
    callOff()
  }
}

/** False when the browser refuses, as it does without a press before. */
export async function copySecret(text: string): Promise<boolean> {
  const copied = await copyText(text)
  if (copied) forgetSecretLater(text)
  return copied
}
