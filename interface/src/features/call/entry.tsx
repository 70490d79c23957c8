import type { ReactNode } from 'react'
import { lateAct } from '@/lib/late-code'
import { useStore } from '@/lib/store'
import { incomingCall, watchIncomingCall } from '@/providers/messenger/incoming-call'
import { useActiveCall } from '@/providers/messenger/shown-call'
import { usePathname } from '@/router/router'
import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'
import css from './entry.module.css'
import { runningCall } from './running'

// A call lives in its screen, which goes on beneath the others when it is left. The media library loads with that
// screen or with the first ring, never with the chats. A call is one object, `createCall`, whose views read its
// stores: `way-in` has how it starts, `endings` how it ends. What it asks of the backend is its `line`, and its media
// stand in `room/`, sealed by `call-encryption.js`, which the build puts at the root of the page.

/** Puts the screen of the running call in front. */
export const returnToCall = () => runningCall()?.show()

const starting = lateAct(() => import('./starting'))

/** What every call button does. */
export const startCall = (conversationId: string, video: boolean) =>
  void starting(({ startCall }) => startCall(conversationId, video))

/** The routes `call/[id]` and `(tabs)/calls`. */
export const CallScreen = lazyScreen(() => import('./CallScreen').then(({ CallScreen }) => CallScreen))
export const CallsTab = lazyScreen(() => import('./CallsTab').then(({ CallsTab }) => CallsTab))

const CallBar = lazyView(() => import('./CallBar').then(({ CallBar }) => CallBar))
const Sheet = lazyView(() => import('./IncomingCallSheet').then(({ IncomingCallSheet }) => IncomingCallSheet))

/** All screens, and above them the way back to a call that runs. */
export function CallBarFrame({ children }: { children: ReactNode }) {
  const call = useActiveCall()
  const isInFront = usePathname().startsWith('/call/')
  return (
    <div className={css.frame}>
      {call && !isInFront && <CallBar call={call} />}
      {children}
    </div>
  )
}

const ringing = { get: incomingCall, subscribe: watchIncomingCall }

let hasRung = false

export function IncomingCallSheet() {
  const rings = useStore(ringing) !== null
  hasRung ||= rings
  return hasRung && <Sheet />
}
