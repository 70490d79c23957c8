/*
 * Keeps track of whether notifications are allowed and drives the line that offers to turn them on
 * again. `usePushOff` reads the permission when it mounts, when the app becomes active, and
 * whenever `changes` rises. Asking, at the start or through `turnOn`, ends by raising that
 * counter, so the mounted lines read afresh. Hiding the line is stored with its time and holds for
 * thirty days.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { appActive } from '@/lib/app-active'
import { storage } from '@/lib/storage/storage'
import { createStore } from '@/lib/store'
import { refreshPushToken } from './push'
import {
  askPushOnce,
  enablePushNotifications,
  openAppSettings,
  type PushStrings,
  pushAskable,
  type SystemPermission,
  systemPushPermission,
} from './system'

/** `none`: the platform can't ask. `blocked`: only the system's settings can change it. */
export type PushPermission = 'none' | 'granted' | 'ask' | 'denied' | 'blocked'

export const PUSH_OFF_HIDE_MS = 30 * 24 * 3_600_000
const HIDDEN_KEY = 'velmo.push.offRow'

export function permissionOf(answer?: SystemPermission | null): PushPermission {
  if (!answer) return 'none'
  if (answer.granted || answer.status === 'granted') return 'granted'
  if (answer.status === 'undetermined') return 'ask'
  return answer.canAskAgain ? 'denied' : 'blocked'
}

export async function readPushPermission(): Promise<PushPermission> {
  if (!pushAskable()) return 'none'
  // A failed question to the system ends as `none`, which also keeps the line away.
  return permissionOf(await systemPushPermission().catch(() => null))
}

/** Rises when the permission may have changed, so that everybody reads it again. */
const changes = createStore(0)
/**
 * The listener here ignores the number; that it differs is what matters.
 */
const tellChange = () => changes.set(changes.get() + 1)

let asked = false

/** Whoever comes first in a run asks the person. */
export async function askPushAtStart(texts: PushStrings) {
  if (asked) return
  // Set before the wait, so that a second caller meanwhile doesn't ask too. It stays set even if
  // asking fails.
  asked = true
  await askPushOnce(texts)
  tellChange()
}

/** A time that can't be read counts as never. */
export const isPushRowHidden = (now = Date.now()) =>
  now - Number(storage.get(HIDDEN_KEY) ?? Number.NaN) < PUSH_OFF_HIDE_MS

/** For the line that asks to turn notifications on again. */
export function usePushOff(texts: PushStrings) {
  const [permission, setPermission] = useState<PushPermission>('none')
  const [hidden, setHidden] = useState(isPushRowHidden)
  const latest = useRef(texts)
  // Lets `turnOn` use the current texts without being rebuilt whenever they change.
  latest.current = texts

  useEffect(() => {
    if (!pushAskable()) return
    let known: PushPermission | undefined
    const read = async () => {
      const next = await readPushPermission()
      // `known` is unset on the first read, so a permission that was there from the start
      // refreshes nothing. Only a turn to "granted" while mounted does.
      if (next === 'granted' && known && known !== next) void refreshPushToken()
      known = next
      setPermission(next)
    }
    // Catches a change made in the system's settings, once the person comes back.
    const readWhenActive = () => {
      if (appActive.get()) void read()
    }
    void read()
    const stops = [appActive.subscribe(readWhenActive), changes.subscribe(() => void read())]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])

  const turnOn = useCallback(async () => {
    if (permission === 'blocked') return openAppSettings()
    await enablePushNotifications(latest.current).catch(() => {})
    // Still "denied" after asking: what remains is the way through the settings.
    if ((await readPushPermission()) === 'denied') openAppSettings()
    tellChange()
  }, [permission])

  const hide = () => {
    storage.set(HIDDEN_KEY, String(Date.now()))
    // Storage is read only at mounting, so the state must change too for the line to vanish now.
    setHidden(true)
  }

  return { show: !hidden && (permission === 'denied' || permission === 'blocked'), turnOn, hide }
}
