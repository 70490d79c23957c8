import type { ReplyStrings } from './replies'

// What a phone's system offers an app. The desktop app and the browser have none of it; the rules that ask for it stand
// beside this module and serve every build.

/** How the system puts its answer. */
export type SystemPermission = { status: string; granted?: boolean; canAskAgain?: boolean }

/** How a notification that arrives while the app is open shows. */
export type Presentation = { banner: boolean; list: boolean; sound: boolean; badge: boolean }

/** The system's notifications on a real device. */
export type SystemNotifications = {
  permission: () => Promise<SystemPermission | null>
  /** What the server reaches this device by. */
  token: () => Promise<unknown>
  /** Asked with the data of each notification before it shows. */
  onArrival: (present: (data: unknown) => Presentation) => void
  /** Shows one of the app's own, after a while. */
  notify: (content: { title: string; body: string }, afterMs: number) => Promise<void>
  /** The buttons under a message's notification; `reply` is the one with a field. */
  setCategories: (texts: ReplyStrings, options: { reply: boolean }) => void
}

export const systemNotifications = (): SystemNotifications | null => null

/** The app's words for notifications, from the dictionary's section `settings`. */
export type PushStrings = {
  channel: string
  callsChannel: string
  device: string
  denied: string
  noProject: string
  webUnsupported: string
}

type Settings = {
  notificationsChannel: string
  notificationsCallsChannel: string
  notificationsDevice: string
  notificationsDenied: string
  notificationsNoProject: string
  notificationsWebUnsupported: string
}

export const pushStringsFrom = (settings: Settings): PushStrings => ({
  channel: settings.notificationsChannel,
  callsChannel: settings.notificationsCallsChannel,
  device: settings.notificationsDevice,
  denied: settings.notificationsDenied,
  noProject: settings.notificationsNoProject,
  webUnsupported: settings.notificationsWebUnsupported,
})

/** Whether there is anything to ask the person for. */
export const pushAskable = () => false
export const systemPushPermission = async (): Promise<SystemPermission | null> => null
export async function askPushOnce(_texts: PushStrings) {}
export async function enablePushNotifications(texts: PushStrings): Promise<void> {
  throw new Error(texts.webUnsupported)
}
export function openAppSettings() {}
/** Maker and brand of the device. */
export const deviceMaker = () => ''
