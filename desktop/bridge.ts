/*
 * Builds the object through which the page and the shell exchange messages on the `velmo:`
 * channels. What comes in is checked and handed to a single subscriber, or to every watcher in the
 * case of the window state; what goes out is first forced into a plain text, number or boolean.
 * The state and the subscribers live inside one `createBridge` call, and its listeners are
 * attached before the object is returned.
 */
import type { IpcRenderer } from 'electron'
import type { DownloadEvent, VelmoDesktop, WindowState } from '@/lib/desktop/bridge'
import { isAppPath } from './addresses'

/**
 * `satisfies` checks the words against the type, while a set of `unknown` can be asked about
 * whatever arrives.
 */
const WINDOW_STATES = new Set<unknown>(['shown', 'background', 'hidden'] satisfies WindowState[])
const REASON_LENGTH = 40

/** One subscriber at most. Cancelling an old subscription leaves a newer one alone. */
function createSlot<T>() {
  let current: ((value: T) => void) | null = null
  return {
    taken: () => current !== null,
    tell: (value: T) => current?.(value),
    subscribe(callback: (value: T) => void) {
      // The caller gets a cancel function even here, so it can call it without a check, and the
      // current subscriber stays.
      if (typeof callback !== 'function') return () => {}
      current = callback
      return () => {
        if (current === callback) current = null
      }
    },
  }
}

type Messages = Pick<IpcRenderer, 'invoke' | 'send' | 'on'>

/**
 * The page's one way to the shell: plain values in both directions, never an object of the host. `open`
 * loads a path from scratch when the page isn't listening for paths yet.
 */
export function createBridge(messages: Messages, open: (path: string) => void): VelmoDesktop {
  // Because this is assumed from the start, a first message of `shown` counts as a repeat and
  // wakes no watcher.
  let state: WindowState = 'shown'
  const watchers = new Set<(state: WindowState) => void>()
  const paths = createSlot<string>()
  const zooms = createSlot<number>()
  const resets = createSlot<string>()
  const downloads = createSlot<DownloadEvent>()

  messages.on('velmo:window-state', (_, next) => {
    if (!WINDOW_STATES.has(next) || next === state) return
    // Set before the watchers run, so one that calls `windowState()` already sees the new value.
    state = next
    // Goes through a copy, since a set also visits entries added during the loop; a watcher that
    // subscribes from inside another waits for the next change.
    for (const watcher of [...watchers]) {
      try {
        watcher(state)
      } catch (error) {
        console.error('velmo:window-state', error)
      }
    }
  })
  messages.on('velmo:open-path', (_, value) => {
    const path = String(value)
    if (!isAppPath(path)) return
    if (paths.taken()) paths.tell(path)
    else open(path)
  })
  messages.on('velmo:zoom-changed', (_, value) => {
    if (Number.isFinite(Number(value))) zooms.tell(Number(value))
  })
  messages.on('velmo:network-reset', (_, reason) => resets.tell(String(reason)))
  messages.on('velmo:download', (_, event) => {
    if (typeof event === 'object' && event !== null) downloads.tell(event)
  })

  return {
    secretKey: {
      get: name => messages.invoke('velmo:secret-key-get', String(name)),
      set: (name, value) => messages.invoke('velmo:secret-key-set', String(name), String(value)),
      remove: name => messages.invoke('velmo:secret-key-remove', String(name)),
    },
    setZoom: factor => messages.invoke('velmo:set-zoom', Number(factor)),
    // `|| 0` catches NaN, which `Math.max` would pass on: `many` gives 0, -3 gives 0 and 7.9 gives
    // 7.
    setUnread: count => messages.send('velmo:unread', Math.max(0, Math.trunc(Number(count)) || 0)),
    // Only a real `true` switches it on; other truthy values, such as the text `yes`, count as
    // off.
    setInCall: on => messages.send('velmo:in-call', on === true),
    show: () => messages.send('velmo:show'),
    setContentProtection: on => messages.send('velmo:content-protection', on === true),
    windowState: () => state,
    resetNetwork: why => messages.send('velmo:reset-network', String(why).slice(0, REASON_LENGTH)),
    onNetworkReset: resets.subscribe,
    onWindowState(callback) {
      if (typeof callback !== 'function') return () => {}
      // In a set the same function is held once, so subscribing it twice gives one call, and
      // either cancel function ends both.
      watchers.add(callback)
      return () => void watchers.delete(callback)
    },
    onOpenPath: paths.subscribe,
    onDownload: downloads.subscribe,
    revealDownload: path => messages.send('velmo:download-reveal', String(path)),
    onZoomChanged: zooms.subscribe,
  }
}
