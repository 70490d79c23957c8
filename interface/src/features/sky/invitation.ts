/*
 * Decides from two stored keys and the messenger's answer whether to show a toast that leads to
 * the sky.
 */
import type { MessengerApi } from '@/lib/messenger/api'
import { storage } from '@/lib/storage/storage'
import { showToast } from '@/lib/toast'
import { router } from '@/router/router'

const FIRST_SEEN_KEY = 'velmo.sky.first-seen'
const INVITED_KEY = 'velmo.sky.invited'
const WAIT_MS = 3 * 86_400_000

let tried = false

/** Suggests a star to whoever has been here for some days and has none: once on this device. */
export async function maybeInviteToSky(api: MessengerApi, texts: { invite: string; action: string }) {
  if (tried) return
  // Set before the await, so that a second call is turned away while the first still waits.
  tried = true
  if (storage.get(INVITED_KEY)) return
  const since = Number(storage.get(FIRST_SEEN_KEY))
  // A missing or unreadable time counts as the first visit, and the wait starts now.
  if (!since) return void storage.set(FIRST_SEEN_KEY, String(Date.now()))
  if (Date.now() - since < WAIT_MS) return
  const lit = await api.hasMyStar()
  if (lit === null) return
  storage.set(INVITED_KEY, lit ? 'lit' : String(Date.now()))
  if (lit) return
  const action = { label: texts.action, onPress: () => router.push('/sky') }
  showToast({ text: texts.invite, action, patient: true })
}
