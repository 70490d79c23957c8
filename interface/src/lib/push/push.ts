import { type BackendClient, backendClient } from '@/lib/backend/client'
import { keepHidePushPreview } from './preview'
import type { Registration } from './registration'
import { systemNotifications } from './system'

let loading: Promise<Registration | null> | undefined

async function load(): Promise<Registration | null> {
  const system = systemNotifications()
  if (!system || !backendClient) return null
  const [{ createRegistration }, { presentNotification }] = await Promise.all([
    import('./registration'),
    import('./presentation'),
  ])
  system.onArrival(presentNotification)
  return createRegistration(backendClient, system)
}

/** Null where the system has no notifications: then none of it loads. */
const registration = () => {
  loading ??= load().catch(() => {
    loading = undefined
    return null
  })
  return loading
}

export const refreshPushToken = async () => (await registration())?.refresh()

/** After the account's other sessions were ended, and with them perhaps this device's registration. */
export const reclaimPushTokens = async () => (await registration())?.reclaim()

/** What the server reaches this device by. */
export const ownPushTokens = async (): Promise<string[]> => (await registration())?.own() ?? []

export const forgetPushToken = async (signedIn: Promise<BackendClient | null>) =>
  (await registration())?.forget(signedIn)

export const setPushLanguage = async (language: string) => (await registration())?.setLanguage(language)

export async function setHidePushPreview(hide: boolean) {
  keepHidePushPreview(hide)
  await refreshPushToken()
}
