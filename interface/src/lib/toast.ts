import { createStore } from './store'

export type ToastRequest = {
  text: string
  /** A later toast with the same id takes this one's place without a new entrance. */
  id?: string
  /** Stays until another toast or its action ends it. */
  sticky?: boolean
  /** Waits while a toast with another id is shown, so that it takes no "Undo" away. */
  patient?: boolean
  action?: { label: string; onPress: () => void }
}

type ToastHost = (request: ToastRequest | null) => void
let host: ToastHost | null = null

/** Said before the host had loaded, which it does for the first of them. */
export const earlyToasts = createStore<readonly ToastRequest[]>([])

export function setToastHost(next: ToastHost | null) {
  host = next
  if (!next) return
  for (const request of earlyToasts.get()) next(request)
  earlyToasts.set([])
}

/** One line near the bottom of the window; null hides it at once. */
export const showToast: ToastHost = request => {
  if (host) host(request)
  else if (request) earlyToasts.set([...earlyToasts.get(), request])
}
