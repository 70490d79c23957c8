import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { watchHere } from './here'
import { avatarKey, dropPhoto, isRemote, usePhotoUri } from './media/photos'
import { later } from './timers'

export const AVATAR_PAUSES_MS = [2_000, 6_000, 20_000, 60_000, 180_000] as const
export const AVATAR_WAKE_GAP_MS = 2_000

/** What is known of one address. `mark` counts the retries started so far. */
type AvatarTrouble = { readonly mark: number; readonly failures: number; readonly waiting: boolean }

const NO_TROUBLE: AvatarTrouble = Object.freeze({ mark: 0, failures: 0, waiting: false })

type Entry = { trouble: AvatarTrouble; stopTimer?: () => void }
const entries = new Map<string, Entry>()
const listeners = new Map<string, Set<() => void>>()
let lastWake = Number.NEGATIVE_INFINITY

export const avatarPause = (failures: number) =>
  AVATAR_PAUSES_MS[Math.min(Math.max(failures, 1), AVATAR_PAUSES_MS.length) - 1]!

/** How long one attempt may take before it counts as failed. */
export const avatarLoadLimit = (failures: number) => Math.min(60_000, 15_000 * (failures + 1))

/** Each retry asks for an address of its own: the browser would answer the old one with the old failure. */
export const markedUrl = (address: string, mark: number) =>
  mark && isRemote(address) ? `${address}${address.includes('?') ? '&' : '?'}r=${mark}` : address

export const avatarTrouble = (address: string | null | undefined) =>
  (address && entries.get(address)?.trouble) || NO_TROUBLE

export function watchAvatar(address: string, changed: () => void): () => void {
  const told = listeners.get(address) ?? new Set()
  listeners.set(address, told.add(changed))
  return () => {
    told.delete(changed)
    if (!told.size && listeners.get(address) === told) listeners.delete(address)
  }
}

function change(address: string, entry: Entry, trouble: Partial<AvatarTrouble>) {
  entry.trouble = Object.freeze({ ...entry.trouble, ...trouble })
  for (const tell of [...(listeners.get(address) ?? [])]) tell()
}

/** `mark` says which attempt failed: what is heard of an earlier one no longer counts. */
export function avatarFailed(address: string, mark: number) {
  const entry = entries.get(address) ?? { trouble: NO_TROUBLE }
  entries.set(address, entry)
  if (mark !== entry.trouble.mark || entry.trouble.waiting) return
  const failures = entry.trouble.failures + 1
  entry.stopTimer = later(avatarPause(failures), () => tryAgain(address, entry))
  change(address, entry, { failures, waiting: true })
}

export function avatarLoaded(address: string, mark: number) {
  const entry = entries.get(address)
  if (!entry || mark !== entry.trouble.mark) return
  const { failures, waiting } = entry.trouble
  if (!failures && !waiting) return
  entry.stopTimer?.()
  change(address, entry, { failures: 0, waiting: false })
  if (failures) wakeAvatars()
}

function tryAgain(address: string, entry: Entry, woken = false) {
  const { waiting, mark, failures } = entry.trouble
  if (!waiting) return
  entry.stopTimer?.()
  change(address, entry, {
    waiting: false,
    mark: mark + 1,
    failures: woken ? Math.min(failures, 1) : failures,
  })
}

/** The network seems to be back: whatever waits tries again at once. */
export function wakeAvatars() {
  const now = performance.now()
  if (now - lastWake < AVATAR_WAKE_GAP_MS) return
  lastWake = now
  for (const [address, entry] of entries) tryAgain(address, entry, true)
}

let waking = false
function wakeOnReturn() {
  if (waking || typeof window === 'undefined') return
  waking = true
  watchHere(here => here && wakeAvatars())
  window.addEventListener('online', wakeAvatars)
}

type Success = { address: string; shown: string; mark: number }

/**
 * Drives one image of a person or a chat. All views of an address share its pauses, and one that has shown the
 * picture keeps it. The callbacks belong to the image; `photo` is null while a placeholder should stand there.
 */
export function useAvatarPhoto(address: string | null | undefined) {
  useEffect(wakeOnReturn, [])
  const watch = useCallback(
    (changed: () => void) => (address ? watchAvatar(address, changed) : () => {}),
    [address],
  )
  const trouble = useSyncExternalStore(watch, () => avatarTrouble(address))
  const marked = address ? markedUrl(address, trouble.mark) : null
  const key = avatarKey(address)
  const offered = usePhotoUri(key, marked, { first: true })
  const [success, setSuccess] = useState<Success | null>(null)

  const own = success?.address === address ? success : null
  const outdated = offered !== null && isRemote(offered) && offered !== marked
  const photo = own?.shown ?? (trouble.waiting || outdated ? null : offered)
  const remote = photo !== null && isRemote(photo)
  const mark = own && remote ? own.mark : trouble.mark

  const failures = trouble.failures
  const loading = remote && !own
  useEffect(() => {
    if (address && loading) return later(avatarLoadLimit(failures), () => avatarFailed(address, mark))
  }, [address, loading, failures, mark])

  return {
    photo,
    /** The placeholder still shows behind the photo. */
    pending: loading,
    onLoad() {
      if (!address || !photo) return
      if (own?.shown !== photo || own.mark !== mark) setSuccess({ address, shown: photo, mark })
      avatarLoaded(address, mark)
    },
    onError() {
      if (!address || !photo) return
      setSuccess(null)
      if (!remote) dropPhoto(key)
      avatarFailed(address, mark)
    },
  }
}
